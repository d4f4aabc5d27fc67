// How a part of the world looks: its colours, and the pictures that its screens are made of. Themes stand in
// content/places/tiles/themes.json, the pictures, a line each, in the SVG files beside it.
#pragma once
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "anim/idle.h"
#include "stage/chance.h"
#include "stage/picture.h"

namespace svg {
class Sketch;
struct Dress;
}  // namespace svg

// A part of a picture that moves by itself: sails, swings, fans.
struct MovingPart {
  stage::Picture picture;
  anim::Idle idle;
  stage::Point pivot;
};

class Theme {
 public:
  static const Theme& find(std::string_view name);
  static const std::vector<std::string>& names();

  // A tone of one of its colours, from light to dark: colour("ground", 1).
  const std::string& colour(std::string_view key, std::size_t tone = 0) const;
  // The entries of a list of the theme ("ripples", "stands T low"), or the first of them. Empty if it has none.
  const std::vector<std::string>& list(std::string_view key) const;
  const std::string& first(std::string_view key) const;
  double number(std::string_view key, double otherwise = 0) const;
  bool has(std::string_view key) const { return !list(key).empty(); }
  const std::vector<std::vector<std::string>>& patches() const { return groundPatches; }
  const std::vector<std::vector<std::string>>& roofs() const { return roofColours; }
  // A random small thing for open ground, by the weights in `marks`.
  const std::string& mark(stage::Chance& chance) const;

  // A picture in the theme's colours, its foot on (0, 0). An unknown one is logged, and a boulder takes its place.
  stage::Picture picture(std::string_view name) const;
  // The parts that move in a picture: the children of its "NAME-moves", with their data-move and data-pivot. May be
  // none.
  const std::vector<MovingPart>& moving(std::string_view name) const;
  // The data-lives of a picture ("hops"), which makes it a critter on the map; empty for pictures that never move.
  static std::string_view lifeOf(std::string_view name);
  // Adds a picture to a larger drawing.
  void add(svg::Sketch& sketch, std::string_view name, const std::string& attributes = {}) const;
  // Its name in themes.json.
  std::string id;

 private:
  friend struct Themes;
  const svg::Dress& dressFor(const std::string& file) const;
  std::map<std::string, std::vector<std::string>, std::less<>> lists;
  std::map<std::string, double, std::less<>> numbers;
  std::vector<std::vector<std::string>> groundPatches, roofColours;
  std::vector<std::pair<std::string, int>> marks;
  int markWeight = 0;
};
