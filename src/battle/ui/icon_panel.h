// A panel of the battle menu that holds a grid of icons, 51 apart.
#pragma once
#include <string>

#include "battle/ui/popup.h"

class IconPanel : public Popup {
 public:
  static constexpr double cell = 51;
  // `rows` for grids of a fixed size, which show their empty cells; `foot` is room for buttons below.
  IconPanel(std::string name, int columns, int rows = 0, double foot = 0);
  const int columns;
  std::string title;
  // Fits the panel round this many icons, whose first row is at `top`.
  void stretch(int icons, double top = 0);
  double bottom() const { return hitBox.y + hitBox.height; }
  void draw(stage::Canvas& canvas) const override;

 private:
  int fixedRows;
  double foot;
};
