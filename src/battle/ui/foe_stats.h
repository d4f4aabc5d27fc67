// What the party knows of a foe that was scanned: its numbers, and what it resists. Open as long as the pointer rests on
// the foe's bubble.
#pragma once
#include <string>
#include <vector>

#include "anim/figure.h"
#include "battle/ui/popup.h"

class Foe;

class FoeStats : public Popup {
 public:
  FoeStats();
  void display(const Foe& foe);
  void draw(stage::Canvas& canvas) const override;

 private:
  class Resistance;
  std::vector<Resistance*> elements, statuses, buffs;
  std::string name, level, body, HP, defence, magicDefence, evade;
  anim::Figure figure;
};
