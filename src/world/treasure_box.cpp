#include "world/treasure_box.h"

#include <algorithm>

#include "data/items.h"
#include "data/spells.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "stage/sound.h"

using stage::Canvas;
using stage::Matrix;

// Up to the strip's buttons: a narrower box would cover only the first digits of the money.
static constexpr double width = 271;

TreasureBox::TreasureBox(const Goods& goods, MapMenu::Treasure mode, const Goods& paid)
    : Panel({}), row(make<stage::Clip>()) {
  const double wide = addIcons(goods, mode, paid);
  std::vector<std::string> names;
  for (auto& good : goods) names.push_back(good.name());
  caption = listed(names);
  if (mode == MapMenu::WANTED) caption = text("word.quest") + ' ' + caption;
  style.width = width - 56;
  style.shrinkTo = 30;  // one line, or two of smaller letters
  const double high = stage::measureText(caption, style).height;
  row.moveTo(16, high + 12);
  row.scaleX = row.scaleY = std::min(1.0, (width - 32) / wide);
  hitBox = {0, 0, width, high + 76};
  frames = 2;  // runs its script in every tick
  auto& close = make<kit::Button>(22, 20, "x", "red");
  close.name = "close";
  close.textSize = 11;
  close.moveTo(hitBox.width - 28, 5);
  close.onPress = [this] {
    stage::playSound("press");
    remove();
  };
  onPress = [] {};  // presses don't reach the field
}

double TreasureBox::addIcons(const Goods& goods, MapMenu::Treasure mode, const Goods& paid) {
  Spells::heroActs = true;  // skills are explained with the party's own levels
  double wide = 0;
  auto add = [&](const Good& good, bool wanted, bool enabled) {
    Icon::text = wanted ? std::to_string(good.item->quantity) + '/' + good.label() : good.label();
    GUI::createIcon(row, good.thing(), {}, {.enabled = enabled, .mode = good.mode(), .x = wide});
    Icon::text.clear();
    wide += 57;
  };
  if (mode == MapMenu::EXCHANGE && !paid.empty()) {
    for (auto& good : paid) add(good, false, false);
    arrow = wide + 12;
    wide += 25;
  }
  for (auto& good : goods)
    add(good, mode == MapMenu::WANTED, mode != MapMenu::WANTED || good.item->quantity >= good.count);
  return wide - 7;
}

void TreasureBox::draw(Canvas& canvas) const {
  Panel::draw(canvas);
  kit::write(canvas, 16, 8, caption, style);
  if (!arrow) return;
  canvas.push(row.place() * Matrix::at(arrow, 25, 0.7, 0.7, -90));
  kit::draw(canvas, "arrow", 0, 0);
  canvas.pop();
}
