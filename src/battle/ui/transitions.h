// The curtain that opens and closes a battle, and the game over screen, where night falls over the sleeping party.
// Their last frames end the battle. While they cover the stage, they take all presses.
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
  std::string moral;  // the text of the game over screen
  int skipped = 0;    // frames of the night that a press has skipped
  std::vector<anim::Figure> sleepers;
};
