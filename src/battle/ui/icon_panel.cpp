#include "battle/ui/icon_panel.h"

#include <algorithm>

#include "interface/panels.h"

IconPanel::IconPanel(std::string name, int columns, int rows, double foot)
    : Popup(std::move(name)), columns(columns), fixedRows(rows), foot(foot) {
  x = 386;
  stretch(columns * rows);
}

void IconPanel::stretch(int icons, double top) {
  const int rows = (icons - 1) / columns + 1;
  hitBox = {-11, top - 11, std::min(columns, icons) * cell + 21, rows * cell + 21 + foot};
}

void IconPanel::draw(stage::Canvas& canvas) const {
  kit::draw(canvas, "panel", hitBox);
  for (int i = 0; i < fixedRows * columns; ++i)
    kit::draw(canvas, "slot-empty", {i % columns * cell, i / columns * cell, 50, 50});
  if (title.empty()) return;
  stage::TextStyle style{.size = 13, .colour = stage::rgb(0x5a2c14), .align = stage::TextStyle::centre};
  const double width = std::ceil(stage::measureText(title, style).width) + 26, middle = hitBox.x + hitBox.width / 2;
  kit::draw(canvas, "ribbon", {std::round(middle - width / 2), hitBox.y - 13, width, 23});
  kit::write(canvas, middle, hitBox.y - 11, title, style);
}
