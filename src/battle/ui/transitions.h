// The way into a battle and out of it: the curtain that opens and closes, and the night that falls when nobody is left
// awake. A battle ends nowhere but here.
#pragma once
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
  void drawNight(stage::Canvas& canvas) const;
  BattleMenu& menu;
  std::vector<anim::Figure> sleepers;
};
