// The statistics and resistances of a scanned foe. Open while the pointer rests on the foe's bubble.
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
  // The text and colour of a resistance: the percentage kept off, nothing for factor 1. Below 0 an element heals.
  static std::pair<std::string, stage::Colour> written(double factor, bool element);

 private:
  class Resistance;
  std::vector<Resistance*> elements, statuses, buffs;
  std::string name, level, description, HP, defence, magicDefence, evade;
  anim::Figure figure;
};
