// What a chest held, what somebody wants: up to three things, and what they were given for.
#pragma once
#include <string>

#include "interface/icon.h"
#include "interface/panels.h"
#include "world/map_menu.h"

class TreasureBox : public kit::Panel {
 public:
  TreasureBox(const Goods& goods, MapMenu::Treasure mode, const Goods& paid);
  void script() override { pointer.watch(*this); }
  void draw(stage::Canvas& canvas) const override;

 private:
  // Returns the width of the row.
  double addIcons(const Goods& goods, MapMenu::Treasure mode, const Goods& paid);
  std::string caption;
  stage::TextStyle style = kit::heading(14);
  stage::Clip& row;  // of icons
  double arrow = 0;  // where it stands in the row, between what was paid and what it was given for; 0: none
  RestingPointer pointer;
};
