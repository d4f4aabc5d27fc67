// The marks that are pressed to name a target, or to let another hero act first.
#pragma once
#include "battle/target.h"
#include "stage/clip.h"

class Player;

class Crosshair : public stage::Clip {
 public:
  // Without a target it stands for a whole group.
  explicit Crosshair(Target* target);
  Target* const target;
  enum Looks { FIRST = 1, OUT = 2, OVER = 3, PRESSED = 4 };
  void draw(stage::Canvas& canvas) const override;
};

class SwapMarker : public stage::Clip {
 public:
  explicit SwapMarker(Player& target);
  Player& target;
  void draw(stage::Canvas& canvas) const override;
};
