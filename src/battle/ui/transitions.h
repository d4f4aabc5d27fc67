// The way into a battle and out of it: the curtain that opens and closes, and the night that falls when nobody is left
// awake. A battle ends nowhere but here. What it covers doesn't answer.
#pragma once
#include <string>
#include <vector>

#include "anim/figure.h"
#include "stage/clip.h"

class BattleMenu;

class Transitions : public stage::Clip {
 public:
  explicit Transitions(BattleMenu& menu);
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  void endNight();
  void drawNight(stage::Canvas& canvas) const;
  BattleMenu& menu;
  std::string moral;  // what the night says
  int leapt = 0;      // frames of the night that nobody wanted to see
  std::vector<anim::Figure> sleepers;
};
