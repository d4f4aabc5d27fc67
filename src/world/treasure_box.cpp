#include "world/treasure_box.h"

#include <algorithm>

#include "data/items.h"
#include "data/spells.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "stage/sound.h"

using stage::Canvas;
using stage::Matrix;

TreasureBox::TreasureBox(const Goods& goods, MapMenu::Treasure mode, const Goods& paid)
    : Panel({0, 0, 200, 94}), arrow(mode == MapMenu::EXCHANGE && !paid.empty()) {
  if (arrow) hitBox.width = 392;
  for (auto& good : goods) caption += (caption.empty() ? "" : language() ? ", " : "、") + good.name();
  if (mode == MapMenu::WANTED) caption = text("word.quest") + ' ' + caption;
  const double needs = stage::measureText(caption, kit::heading(14)).width + 56;
  hitBox.width = std::clamp(needs, hitBox.width, 392.0);
  double x = 16;
  Spells::heroActs = true;  // skills are explained with the party's own levels
  auto add = [&](const Good& good, bool wanted, bool enabled) {
    Icon::text = wanted ? std::to_string(good.item->quantity) + '/' + good.label() : good.label();
    GUI::createIcon(*this, good.thing(), {}, {.enabled = enabled, .mode = good.mode(), .x = x, .y = 30});
    Icon::text.clear();
    x += 57;
  };
  if (arrow) {
    for (auto& good : paid) add(good, false, false);
    x = 208;
  }
  for (auto& good : goods)
    add(good, mode == MapMenu::WANTED, mode != MapMenu::WANTED || good.item->quantity >= good.count);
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

void TreasureBox::draw(Canvas& canvas) const {
  Panel::draw(canvas);
  auto style = kit::heading(14);
  if (!caption.empty()) kit::writeIn(canvas, {16, 8, hitBox.width - 50, 18}, caption, style);
  if (!arrow) return;
  canvas.push(Matrix::at(196, 55, 0.7, 0.7, -90));
  kit::draw(canvas, "arrow", 0, 0);
  canvas.pop();
}
