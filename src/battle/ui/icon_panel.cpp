/*
 * Draws a framed grid for icons, sized by stretch(), with empty slots for fixed rows and a ribbon
 * for a title.
 */
#include "battle/ui/icon_panel.h"

#include <algorithm>

#include "interface/panels.h"

IconPanel::IconPanel(std::string name, int columns, int rows, double foot)
    : Popup(std::move(name)), columns(columns), fixedRows(rows), foot(foot) {
  x = 386;
  stretch(columns * rows);
}

// Seven icons in five columns take two rows: 276 wide and 123 high, plus the foot.
void IconPanel::stretch(int icons, double top) {
  const int rows = (icons - 1) / columns + 1;
  hitBox = {-11, top - 11, std::min(columns, icons) * cell + 21, rows * cell + 21 + foot};
}

void IconPanel::draw(stage::Canvas& canvas) const {
  kit::draw(canvas, "panel", hitBox);
  for (int i = 0; i < fixedRows * columns; ++i)
    kit::draw(canvas, "slot-empty", {i % columns * cell, i / columns * cell, 50, 50});
  if (!title.empty()) kit::drawRibbon(canvas, hitBox.x + hitBox.width / 2, hitBox.y - 13, title, 13);
}
