// A hero's statistics, with what each is made of, and his resistances. Each symbol shows its name under the pointer.
#pragma once
#include <string>

#include "battle/ui/popup.h"

class Player;

class HeroSheet : public Popup {
 public:
  HeroSheet();
  void display(const Player& hero);
  void draw(stage::Canvas& canvas) const override;

 private:
  int playerNo = 0;
  std::string name, level;
};
