// What the party knows of a foe that was scanned: its numbers, and what it resists. Open as long as the pointer rests
// on the foe's bubble.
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
  // How a factor is written: what it keeps off in percent, nothing for 1. Only elements can be absorbed.
  static std::pair<std::string, stage::Colour> written(double factor, bool element);

 private:
  class Resistance;
  std::vector<Resistance*> elements, statuses, buffs;
  std::string name, level, body, HP, defence, magicDefence, evade;
  anim::Figure figure;
};
