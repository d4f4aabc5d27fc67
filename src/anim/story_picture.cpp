/*
 * Fills the marked groups of an SVG text with generated drawings and makes a picture of the
 * result. The text is searched for group tags, not parsed, so what lies between them stays as it
 * was. The data attributes of a tag choose between a tile, a figure and a look on its own. Each
 * drawing comes back as text with its own id prefix, which keeps the gradients of several drawings
 * in one picture apart.
 */
#include "anim/story_picture.h"

#include <cstdlib>

#include "anim/figure.h"
#include "anim/svg.h"
#include "anim/theme.h"
#include "anim/wardrobe.h"
#include "data/reader.h"
#include "stage/content.h"
#include "stage/log.h"

namespace anim {
namespace {

// The tag of a group. Its data-figure, data-look or data-tile says what is to be drawn into it.
struct Gap {
  std::string tag;
  // A missing attribute and an empty one both give an empty text. The mark includes the equals
  // sign, so asking for "look" does not hit a longer name.
  std::string get(const std::string& name) const {
    const std::string mark = "data-" + name + "=\"";
    const std::size_t begin = tag.find(mark);
    if (begin == tag.npos) return {};
    return tag.substr(begin + mark.size(), tag.find('"', begin + mark.size()) - begin - mark.size());
  }
  // data-tint="sky 0.4": a colour, and its share in the mixture.
  std::pair<stage::Colour, double> tint() const {
    auto words = svg::words(get("tint"));
    // Without the attribute both words are empty, which gives black with a share of 0.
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

// The first folder that has the name wins; a name in none of them is taken for a person.
Figure figureOf(const std::string& name, int variant) {
  if (isDrawn("heroes", name)) return Figure::hero(name);
  if (isDrawn("foes", name)) return Figure::foe(name, variant);
  if (isDrawn("animals", name)) return Figure::animal(name, variant);
  return Figure::person(name);
}

std::string figureArt(const Gap& gap, const std::string& prefix) {
  const std::string name = gap.get("figure"), looks = gap.get("look");
  Figure figure = figureOf(name, std::max(1, std::atoi(gap.get("variant").c_str())));
  if (const std::string view = gap.get("view"); !view.empty()) figure.seenFrom(view);
  int count = 0;
  for (auto& part : data::Piece{looks, {}, 0}.split(',')) {  // "hat-m 13, sword 4"
    // A part that is all blanks has no first letter; the bound makes it an empty look where substr
    // would throw.
    const std::string look(part.text.substr(std::min(part.text.find_first_not_of(' '), part.text.size())));
    ++count;
    // Townsfolk wear a look under its kind ("hat"), so that it replaces their own.
    figure.wear(isDrawn("heroes", name) ? "look" + std::to_string(count) : look.substr(0, look.find('-')), look);
  }
  if (const std::string mood = gap.get("mood"); !mood.empty()) figure.wear("mood", mood);
  for (auto& part : svg::words(gap.get("hide"))) figure.hide(part);
  if (const auto [dye, dyed] = gap.tint(); dyed > 0) figure.dye(dye, dyed);
  const std::string pose = gap.get("pose");  // "strike:0.4"
  const std::size_t colon = pose.find(':');
  // "strike:0.4" is the pose strike at 0.4; without a colon the whole text is the pose, at 0.
  const double at = colon == pose.npos ? 0 : std::atof(pose.c_str() + colon + 1);
  return figure.svg({std::string_view(pose).substr(0, colon), at}, prefix);
}

// Empty for an ordinary group.
std::string artFor(const Gap& gap, const std::string& prefix) {
  // The look is asked last, because the group of a figure names what it wears in the same
  // attribute.
  if (const auto tile = svg::words(gap.get("tile")); tile.size() == 2) return tileArt(tile[0], tile[1], prefix);
  if (!gap.get("figure").empty()) return figureArt(gap, prefix);
  return gap.get("look").empty() ? "" : pieceArt(gap, prefix);
}

// Draws into each gap what belongs there.
std::string filled(std::string picture) {
  int count = 0;
  std::size_t end = 0;
  for (std::size_t at = picture.find("<g"); at != picture.npos; at = picture.find("<g", end)) {
    end = picture.find('>', at);
    if (end == picture.npos) break;  // the file was cut off
    const Gap gap{picture.substr(at, end + 1 - at)};
    const std::string art = artFor(gap, "s" + std::to_string(count) + '_');
    if (art.empty()) continue;
    ++count;
    // A self-closing group is opened up and closed again behind the art. In an open group the art
    // goes first, so it lies beneath what the group already holds.
    if (gap.tag.ends_with("/>")) picture.replace(end - 1, 2, ">" + art + "</g>");
    else picture.insert(end + 1, art);
    // Moves on to the end of the new art, whose own groups would otherwise be searched too.
    end += art.size();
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
