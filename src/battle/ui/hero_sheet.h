// A hero's statistics, with what each is made of, and his resistances. Each symbol shows its name under the pointer.
#pragma once
#include <array>
#include <string>

#include "battle/ui/popup.h"
#include "interface/symbols.h"

class Player;

class HeroSheet : public Popup {
 public:
  HeroSheet();
  void display(const Player& hero);
  void draw(stage::Canvas& canvas) const override;

 private:
  class StatRow;
  std::array<StatRow*, Stats::COUNT> rows;
  std::array<Resistance*, Element::COUNT> elements;
  std::array<Resistance*, Status::RESISTANCE.size()> statuses;
  int playerNo = 0;
  std::string name, level;
};
