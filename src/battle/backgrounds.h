// The pictures behind the battles, by number (content/places/backgrounds), and the life in them: clouds that drift
// behind the trees, light that wanders, leaves, snow, embers in the air.
//
// Their parts by name: "sky", "clouds" with "cloud1", "cloud2" ... in it, "land" in front of them, "front"; "moving", whose
// parts have a data-move each (see anim/idle.h); "rays"; and "air", one thing that flies about, with data-air="fall 20"
// (or rise, float) and how many there are.
#pragma once
#include "stage/clip.h"

class Background : public stage::Clip {
 public:
  explicit Background(int number);
  int nextBG = 0;  // what the running fade leads to
  stage::Clip& fader;
  void draw(stage::Canvas& canvas) const override;
  static void drawAhead(int number, double scale);  // for a battle that may begin soon

 private:
  struct Scenery;
  mutable std::shared_ptr<const Scenery> scenery;
  static std::shared_ptr<const Scenery> find(int number, double scale, bool onlyKnown = false);
  void drawSpells(stage::Canvas& canvas) const;
};

namespace Backgrounds {

constexpr int COUNT = 43;
void createBackground(int number);  // at the back of the battle stage
void fadeTo(int number);            // in the middle of a battle

}  // namespace Backgrounds
