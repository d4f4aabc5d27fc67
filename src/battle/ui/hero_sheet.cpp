/*
 * Shows one hero's statistics on the left and his resistances on the right. The constructor makes
 * the rows and cells once, in the order of the id lists, and display() fills them by the same
 * indices. draw() paints the frame, the head and the headings; the rows and cells are children
 * that draw themselves. The values are those of the moment display() was called.
 */
#include "battle/ui/hero_sheet.h"

#include <cmath>

#include "anim/icon_art.h"
#include "battle/player.h"
#include "interface/gui.h"
#include "interface/panels.h"

namespace {

constexpr stage::Box page{50, 16, 600, 322};
// Rows start at 16 and are 308 wide, so they end at 324, 12 short of the resistances at `right`.
constexpr double rowHeight = 26, rowWidth = 308, right = 336;

}  // namespace

class HeroSheet::StatRow : public Symbol {
 public:
  explicit StatRow(Stats::Id id) : Symbol(value(id), {0, 0, rowWidth, rowHeight - 3}), caption(Stats::getString(id)) {
    explain(caption);
  }
  std::string number, formula;
  void draw(stage::Canvas& canvas) const override {
    kit::draw(canvas, "well", hitBox);
    canvas.picture(anim::mark(of), stage::Matrix::at(4, 2, 0.38, 0.38));
    // From the right: what it is made of, the number, and its name in what room is left.
    auto style = kit::caption(11);
    style.align = stage::TextStyle::right;
    kit::write(canvas, rowWidth - 7, 4, formula, style);
    // The number ends at 190 unless the formula is wider than 103. A formula 120 wide pushes it
    // left to 308 - 15 - 120 = 173.
    const double end = std::min(190.0, rowWidth - 15 - stage::measureText(formula, style).width);
    style = kit::body(14);
    style.align = stage::TextStyle::right;
    kit::write(canvas, end, 2, number, style);
    // With the number ending at 190 and 30 wide, the name gets 124 from x 28 and so stops 8 before
    // the number.
    kit::writeIn(canvas, {28, 2, end - 36 - stage::measureText(number, style).width, 19}, caption, kit::caption(12));
  }

 private:
  std::string caption;
};

HeroSheet::HeroSheet() : Popup("stats") {
  moveTo(page.x, page.y);
  hitBox = {0, 0, page.width, page.height};
  for (std::size_t i = 0; i < rows.size(); ++i) {
    rows[i] = &make<StatRow>(Stats::STATS[i]);
    rows[i]->moveTo(16, 98 + rowHeight * double(i));
  }
  // `id` is auto because elements and statuses have different types. Six cells go in a row: index
  // 7 lands in the second column of the second row, at 378 and top + 41.
  auto add = [this](auto id, std::size_t i, double top) {
    auto& cell = make<Resistance>(id);
    cell.moveTo(right + 42.0 * double(i % 6), top + 41.0 * double(i / 6));
    return &cell;
  };
  for (std::size_t i = 0; i < elements.size(); ++i) elements[i] = add(Element::ELEMENTS[i], i, 40);
  for (std::size_t i = 0; i < statuses.size(); ++i) statuses[i] = add(Status::RESISTANCE[i], i, 154);
  auto& cancel = make<kit::Button>(110, 40, text("word.close"), "red");
  cancel.name = "cancel";
  cancel.moveTo(page.width - 128, page.height - 60);
  cancel.onUse = [this] { close(); };
}

void HeroSheet::display(const Player& hero) {
  playerNo = hero.playerNo;
  name = nameOf(const_cast<Player*>(&hero));
  level = text("word.level") + " " + GUI::formatNumber(hero.level);
  for (std::size_t i = 0; i < rows.size(); ++i) {
    const Stats::Id id = Stats::STATS[i];
    const double stat = hero.getStat(id);
    const bool isGauge = id == Stats::HP || id == Stats::MP;  // their greatest values are cut off
    // The other statistics are rounded to the nearest, so 99.5 is shown as 100.
    rows[i]->number = GUI::formatSum(isGauge ? whole(stat) : std::lround(stat));
    // Base, equipment and buffs, in that order. Bonus and buffs are percentages: base 120 with
    // bonus 150 gives 180 as the first factor, and a buff of 200 gives 2 as the last.
    rows[i]->formula = GUI::formatSum(hero.base[id] * hero.bonus[id] / 100, 1) + " x " +
                       GUI::formatNumber(hero.getEquipsStat(id)) + " x " + GUI::formatNumber(hero.buffs[id] / 100);
  }
  for (std::size_t i = 0; i < elements.size(); ++i) elements[i]->set(hero.getResistance(Element::ELEMENTS[i]));
  for (std::size_t i = 0; i < statuses.size(); ++i) statuses[i]->set(hero.getResistance(Status::RESISTANCE[i]));
}

void HeroSheet::draw(stage::Canvas& canvas) const {
  kit::draw(canvas, "panel", hitBox);
  kit::draw(canvas, "portrait", {18, 20, 64, 64});
  drawHead(canvas, playerNo, 20, 21, 60);
  kit::write(canvas, 96, 24, name, kit::heading(22));
  auto style = kit::body(15);
  style.colour = kit::gold;
  kit::write(canvas, 96, 54, level, style);
  kit::write(canvas, right, 16, text("battle.elements"), kit::heading(14));
  kit::write(canvas, right, 130, text("battle.statuses"), kit::heading(14));
}
