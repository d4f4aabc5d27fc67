// The bodies of heroes, foes, townsfolk and animals. A figure is a rig: one drawing whose parts move about their
// pivots, with colours for each variant and places for what it wears. Parts are drawn once and then only moved, so
// figures are cheap to draw and to copy.
//
//   Figure bat = Figure::foe("Bat", 2);
//   bat.draw(canvas, frame, {"strike", 0.42});
//   Figure hero = Figure::hero("Zari").wear("hat", "hat-m 13").wear("weapon", "sword 4");
//   Figure::person("ellie").seenFrom("down").draw(canvas, frame, {"walk", step / 7.0});
//
// The foot is drawn at the canvas's origin, in the drawing's own size: battles scale it to 72 %, the map to 54 %.
#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "stage/canvas.h"

namespace anim {

// A row of figures/poses.tsv and the progress through it, 0 to 1. From 1 to 2 the pose is repeated with the legs
// exchanged: the second step of "walk". Without a name the figure stands and plays its idle motions.
struct Pose {
  std::string_view name;
  double at = 0;
  // While it changes into another pose: that pose, its progress, and its share, 0 to 1.
  std::string_view next{};
  double nextAt = 0, part = 0;
};

class Figure {
 public:
  Figure() = default;
  // A hero's name gives his dark double.
  static Figure foe(const std::string& name, int variant = 1);
  // Zari, Duzeror, Zeviz or Vuza; a dark double has other colours and wears what is called "Dark ...".
  static Figure hero(const std::string& name, bool darkDouble = false);
  static Figure animal(const std::string& name, int variant = 1);
  // A creature that only a spell shows, by the name of the spell's clip ("NarwhalSummon"). It looks to the right.
  static Figure summon(const std::string& name, int variant = 1);
  // Somebody from figures/people/people.tsv.
  static Figure person(const std::string& key);

  // Puts a look on under this name, in place of the one before; an empty look takes it off. A look is a row of
  // figures/pieces/pieces.tsv ("sword 4", "flair 12", "flower 3"), or shapes and their colours ("item-toy sky ice
  // sun").
  Figure& wear(const std::string& name, const std::string& look);
  // A face from figures/people/moods.tsv; 0: the figure's own.
  Figure& mood(int number);
  // The map's drawing of the figure, looking "right", "left", "down" or "up".
  Figure& seenFrom(const std::string& side);
  // Only the head and what sits on it.
  Figure& headOnly();
  // Leaves a part out, by its name in the drawing.
  Figure& hide(const std::string& part);
  // Every part's colours mixed with another one, for good (canvas tints do the same for a moment).
  Figure& dye(stage::Colour to, double share);

  // `frame`: the ticks of the battle or map, plus an offset for each figure, so that they don't all breathe in step.
  void draw(stage::Canvas& canvas, double frame, const Pose& pose = {}, const stage::Tint& tint = {}) const;
  // The head in a square frame of this size, whose upper left corner is the present place. Hats may rise above it.
  void drawPortrait(stage::Canvas& canvas, double size, double frame = 0) const;
  // Draws the parts ahead, for this size on a canvas of this scale. For worker threads.
  void prepare(double canvasScale, double size) const;

  // "point1" is the foot, "point2" the body's middle, "point3" where a marker hangs, "point4" a little above the head.
  stage::Point anchor(std::string_view name) const;
  // The same point while the figure is in this pose.
  stage::Point anchor(std::string_view name, const Pose& pose) const;
  double headHeight() const { return -anchor("point4").y; }
  // What it covers, without its shadow: where the pointer meets it.
  stage::Box box() const;
  // 1 if it looks to the right, -1 to the left, 0 to the player.
  double facing() const;
  // Whether it travels underground: it comes up out of the ground and dives back into it.
  bool burrows() const;
  // Whether it enters a battle by growing out of the ground.
  bool sprouts() const;
  // False if there is no such drawing.
  explicit operator bool() const;

  // The figure as SVG shapes, to be inserted into another drawing; its ids get the prefix.
  std::string svg(const Pose& pose, const std::string& idPrefix) const;

 private:
  struct Body;
  struct Joint;
  class Builder;
  struct Looks {
    std::string file, view, person;
    int variant = 1;
    bool head = false;
    std::vector<std::pair<std::string, std::string>> worn;
    std::vector<std::string> hidden;
    stage::Colour dye;
    double dyed = 0;
    std::string key() const;
  };
  static Figure drawnIn(const std::string& file, int variant);
  static std::shared_ptr<const Body> build(const Looks& looks);
  const Body& body() const;
  Looks looks;
  mutable std::shared_ptr<const Body> made;
};

}  // namespace anim
