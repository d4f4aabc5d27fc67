/*
 * Turns the text of a look into the pieces that a figure wears, and draws them slot by slot.
 * putOn() splits the text into shapes and colours with lookOf(), picks the drawing for the
 * wearer's view with seen(), colours it through dressFor() and appends it to `worn`, from which
 * draw() takes the pieces of one slot. The wearer is held by reference and read in putOn(), so it
 * must outlive the wardrobe, and its view and colours must be set before anything is put on.
 */
#include "anim/wardrobe.h"

#include <algorithm>
#include <cstdlib>

#include "anim/icon_art.h"
#include "stage/content.h"
#include "stage/log.h"

namespace anim {

using svg::Element;

namespace {

struct Shape {
  const Element* file;
  const Element* art;
};

// By name; those of the icons serve as things in hand: "icon-muffin".
const std::map<std::string, Shape, std::less<>>& shapes() {
  static const auto* all = [] {
    auto* shapes = new std::map<std::string, Shape, std::less<>>;
    auto collect = [&](const std::string& path, const std::string& prefix) {
      const Element& file = svg::file(path);
      for (const Element* group : file.namedGroups()) (*shapes)[prefix + std::string((*group)["id"])] = {&file, group};
    };
    const std::string folder = "figures/pieces/";
    for (auto& name : stage::contentIn(folder))
      if (name.ends_with(".svg")) collect(folder + name, "");
    collect("icons/shapes.svg", "icon-");
    return shapes;
  }();
  return *all;
}

// The drawing for a view of the map: from behind "hat-cap-up"; from the front, or without an -up, "hat-cap-down"; else
// "hat-cap".
const Shape* seen(const std::string& name, const std::string& view) {
  auto find = [&](const std::string& full) -> const Shape* {
    auto found = shapes().find(full);
    return found == shapes().end() ? nullptr : &found->second;
  };
  const Shape* shape = view == "up" ? find(name + "-up") : nullptr;
  if (!shape && (view == "up" || view == "down")) shape = find(name + "-down");
  return shape ? shape : find(name);
}

struct Look {
  std::vector<std::string> shapes, colours;
};

Look lookOf(const std::string& text) {
  static const auto* pieces = new Index(indexed("figures/pieces/pieces.tsv", 2));
  Look look;
  if (auto row = pieces->find(text); row != pieces->end()) {
    for (auto& word : (*row->second)["pieces"].words()) look.shapes.emplace_back(word.text);
    // An empty cell is kept as an empty colour, so that those after it keep their letters: with a
    // blank "a", the colour of "b" still comes second. dressFor() skips the empty ones.
    for (auto role : {"a", "b", "c", "d", "e"}) look.colours.emplace_back((*row->second)[role].text);
    return look;
  }
  for (auto& word : svg::words(text)) {
    const std::string colour = svg::colour(word);
    if (colour.starts_with('#')) look.colours.push_back(colour);
    else look.shapes.push_back(word);
  }
  // Hair brings what lies behind and on top of the head.
  const std::size_t own = look.shapes.size();
  // Runs only over the shapes counted beforehand, since the loop itself appends.
  for (std::size_t i = 0; i < own; ++i) {
    if (!look.shapes[i].starts_with("hair-")) continue;
    // Keeps the dash: "hair-long" gives "-long", hence "hairback-long" and "hairtop-long".
    const std::string kind = look.shapes[i].substr(4);
    look.shapes.push_back("hairback" + kind);
    look.shapes.push_back("hairtop" + kind);
  }
  return look;
}

// Colours come from the look, else from the shape's file; those of skin and hair from the wearer.
std::shared_ptr<const svg::Dress> dressFor(const Element& file, const Look& look, const Wearer& wearer) {
  auto dress = std::make_shared<svg::Dress>();
  dress->file = &file;
  for (const Element& child : file.children)
    if (child.tag == "style") svg::addRules(dress->colours, child.text);
  for (std::size_t i = 0; i < look.colours.size() && i < 5; ++i)
    if (!look.colours[i].empty()) svg::addTones(dress->colours, char('a' + i), look.colours[i]);
  // The order matters: the dye goes over the colours of file and look, and the wearer's own are
  // set afterwards, so this dye doesn't touch them.
  if (wearer.dyed > 0) svg::mix(dress->colours, wearer.dye, wearer.dyed);
  const std::string_view wearers = file.has("data-own") ? file["data-own"] : "sh";  // the roles that the wearer colours
  // A role goes by its first letter: without data-own, those that begin with s or h take the
  // wearer's colours.
  for (auto& [role, rule] : wearer.colours)
    if (wearers.find(role[0]) != wearers.npos) dress->colours[role] = rule;
  if (wearer.view == "up") dress->without.insert("data-front");
  if (!wearer.lashes) dress->without.insert("data-lashes");
  return dress;
}

}  // namespace

void Wardrobe::putOn(const std::string& text, const std::string& flairPlace) {
  if (text.starts_with("icon ")) {
    // "icon 181" gives the number 181 and neither art nor dress, which is why Worn::draw() tests
    // the number first. It must not be 0, the mark of all other pieces.
    worn.push_back({text, "hold", nullptr, nullptr, std::atoi(text.c_str() + 5)});
    return;
  }
  const Look look = lookOf(text);
  std::map<const Element*, std::shared_ptr<const svg::Dress>> dresses;  // by file
  for (auto& name : look.shapes) {
    const Shape* shape = seen(name, wearer.view);
    if (!shape) {
      // Hair needn't have a back or a top.
      if (!name.starts_with("hairback") && !name.starts_with("hairtop")) stage::log("figures: no shape ", name);
      continue;
    }
    auto& dress = dresses[shape->file];
    if (!dress) dress = dressFor(*shape->file, look, wearer);
    // "hat-straw" goes to the slot "hat"; a name without a dash is its own slot.
    std::string slot = name.substr(0, name.find('-'));
    if (slot == "flair") slot = flairPlace;
    if (slot == "icon" || slot == "item") slot = "hold";
    // On the map weapons hang on the back, but for staves.
    if (slot == "staff" || (wearer.view.empty() && (slot == "sword" || slot == "gun" || slot == "bow")))
      slot = "weapon";
    worn.push_back({name, slot, shape->art, dress, 0});
    for (auto& part : svg::words((*shape->art)["data-hides"])) hidden.insert(part);
  }
}

void Wardrobe::Worn::draw(svg::Sketch& sketch) const {
  if (icon) {
    sketch.write("<g transform=\"translate(-25 -32)\">" + emblemShapes(icon, "icon" + std::to_string(icon)) + "</g>");
    return;
  }
  if (!shape.starts_with("icon-")) {
    sketch.add(*art, *dress);
    return;
  }
  sketch.write("<g stroke-linejoin=\"round\" stroke-linecap=\"round\">");
  sketch.add(*art, *dress, "transform=\"translate(-25 -32)\"");
  sketch.write("</g>");
}

bool Wardrobe::fills(std::string_view slot) const {
  return std::any_of(worn.begin(), worn.end(), [&](const Worn& one) { return one.slot == slot; });
}

void Wardrobe::draw(svg::Sketch& sketch, std::string_view slot) const {
  for (const Worn& one : worn)
    if (one.slot == slot) one.draw(sketch);
}

// From behind, seen() tries "-up", then "-down", then the plain name, so this view finds a shape
// that has any of them.
bool isShape(const std::string& name) { return seen(name, "up"); }

stage::Picture pieceAlone(const std::string& look) {
  return stage::Picture::made("piece " + look, [&] {
    // Must stand before the wardrobe, which only keeps a reference to it. The empty view picks the
    // plain drawings.
    const Wearer nobody{{}, "", true};
    Wardrobe wardrobe(nobody);
    wardrobe.putOn(look);
    svg::Sketch sketch;
    for (auto& piece : wardrobe.all()) piece.draw(sketch);
    return sketch.text();
  });
}

Index indexed(const std::string& file, int cells) {
  Index index;
  auto* table = new data::Table(file);
  for (auto& row : *table) {
    std::string key(row.key().text);
    for (int i = 1; i < cells; ++i) key += ' ' + std::string(row.at(std::size_t(i)).text);
    // Of rows with the same key the first is kept. The pointers lead into the table, so it has to
    // live as long as the index.
    index.emplace(key, &row);
  }
  return index;
}

}  // namespace anim
