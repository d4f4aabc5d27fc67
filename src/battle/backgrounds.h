// The pictures behind the battles, by number (content/places/backgrounds), and how one fades into the next.
#pragma once
#include "anim/scenery.h"
#include "stage/clip.h"

class Background : public stage::Clip {
 public:
  explicit Background(int number);
  int nextBG = 0;  // the number that the running fade changes to
  stage::Clip& fader;
  void draw(stage::Canvas& canvas) const override;
  void drawStill(stage::Canvas& canvas) const;      // nothing moves, and no spell is seen
  static void drawAhead(int number, double scale);  // for a battle that may begin soon

 private:
  mutable std::shared_ptr<const Scenery> scenery;
  void drawSpells(stage::Canvas& canvas) const;
};

namespace Backgrounds {

constexpr int COUNT = 43;
void createBackground(int number);  // at the back of the battle stage
void fadeTo(int number);            // in the middle of a battle

}  // namespace Backgrounds
