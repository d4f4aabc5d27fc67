#include "anim/story_picture.h"

#include <cstdlib>

#include "anim/figure.h"
#include "anim/svg.h"
#include "anim/theme.h"
#include "anim/wardrobe.h"
#include "stage/content.h"
#include "stage/log.h"

namespace anim {
namespace {

// An empty group of the picture that says what belongs in it: data-figure, data-look or data-tile.
struct Gap {
  std::string tag;
  std::string get(const std::string& name) const {
    const std::string mark = "data-" + name + "=\"";
    const std::size_t begin = tag.find(mark);
    if (begin == tag.npos) return {};
    return tag.substr(begin + mark.size(), tag.find('"', begin + mark.size()) - begin - mark.size());
  }
  // data-tint="sky 0.4": a colour, and its share in the mixture.
  std::pair<stage::Colour, double> tint() const {
    auto words = svg::words(get("tint"));
    words.resize(2);
    return {svg::parsed(svg::colour(words[0])), std::atof(words[1].c_str())};
  }
};

bool isDrawn(const std::string& kind, const std::string& who) {
  return stage::hasContent("figures/" + kind + "/" + who + ".svg");
}

// A picture of the field's themes: "snow pine-snow".
std::string tileArt(const std::string& theme, const std::string& name, const std::string& prefix) {
  svg::Sketch sketch;
  Theme::find(theme).add(sketch, name);
  return sketch.inner(prefix);
}

std::string pieceArt(const Gap& gap, const std::string& prefix) {
  const auto [dye, dyed] = gap.tint();
  const Wearer nobody{{}, "", true, dye, dyed};
  Wardrobe wardrobe(nobody);
  wardrobe.putOn(gap.get("look"));
  svg::Sketch sketch;
  for (auto& piece : wardrobe.all()) piece.draw(sketch);
  return sketch.inner(prefix);
}

std::string figureArt(const Gap& gap, const std::string& prefix) {
  const std::string who = gap.get("figure"), looks = gap.get("look");
  const int variant = std::max(1, std::atoi(gap.get("variant").c_str()));
  const bool hero = isDrawn("heroes", who);
  Figure figure = hero                      ? Figure::hero(who)
                  : isDrawn("foes", who)    ? Figure::foe(who, variant)
                  : isDrawn("animals", who) ? Figure::animal(who, variant)
                                            : Figure::person(who);
  if (const std::string view = gap.get("view"); !view.empty()) figure.seenFrom(view);
  int count = 0;
  for (std::size_t from = 0; from < looks.size();) {  // "hat-m 13, sword 4"
    const std::size_t comma = std::min(looks.find(',', from), looks.size());
    while (looks[from] == ' ') ++from;
    const std::string look = looks.substr(from, comma - from);
    // Townsfolk wear a look under its kind ("hat"), so that it replaces their own.
    figure.wear(hero ? "look" + std::to_string(++count) : look.substr(0, look.find('-')), look);
    from = comma + 1;
  }
  if (const std::string mood = gap.get("mood"); !mood.empty()) figure.wear("mood", mood);
  for (auto& part : svg::words(gap.get("hide"))) figure.hide(part);
  if (const auto [dye, dyed] = gap.tint(); dyed > 0) figure.dye(dye, dyed);
  const std::string pose = gap.get("pose");  // "strike:0.4"
  const std::size_t colon = pose.find(':');
  const double at = colon == pose.npos ? 0 : std::atof(pose.c_str() + colon + 1);
  return figure.svg({std::string_view(pose).substr(0, colon), at}, prefix);
}

std::string filled(std::string picture) {
  int count = 0;
  for (std::size_t at = 0; (at = picture.find("<g", at)) != picture.npos; ++at) {
    const std::size_t end = picture.find('>', at);
    const Gap gap{picture.substr(at, end + 1 - at)};
    const auto tile = svg::words(gap.get("tile"));
    const bool figure = !gap.get("figure").empty();
    if (!figure && tile.size() != 2 && gap.get("look").empty()) continue;
    const std::string prefix = "s" + std::to_string(++count) + '_';
    const std::string art = tile.size() == 2 ? tileArt(tile[0], tile[1], prefix)
                            : figure         ? figureArt(gap, prefix)
                                             : pieceArt(gap, prefix);
    if (gap.tag.ends_with("/>")) picture.replace(end - 1, 2, ">" + art + "</g>");
    else picture.insert(end + 1, art);
    at = end + art.size();
  }
  return picture;
}

}  // namespace

stage::Picture storyPicture(int number) {
  const std::string path = "figures/pictures/" + std::to_string(number) + ".svg";
  if (!stage::hasContent(path)) {
    stage::log("figures: no story picture ", number);
    return {};
  }
  return stage::Picture::made("story " + path, [&] { return filled(std::string(stage::content(path))); });
}

}  // namespace anim
