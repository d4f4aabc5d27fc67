#include "battle/ui/hero_sheet.h"

#include <cmath>

#include "anim/icon_art.h"
#include "anim/panels.h"
#include "battle/player.h"
#include "shell/gui.h"

namespace {

constexpr stage::Box page{68, 16, 564, 322};
constexpr double rowHeight = 26, cellWidth = 42, cellHeight = 44, right = 300;

// A number with one decimal at most.
std::string plain(double value) {
  std::string text = std::to_string(std::round(value * 10) / 10);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}
// Factors are shown as they are.
std::string factor(double value) {
  std::string text = std::to_string(std::round(value * 100) / 100);
  text.erase(text.find_last_not_of('0') + 1);
  if (text.back() == '.') text.pop_back();
  return text;
}

// A symbol that tells its name, and what there is to say of it.
class Symbol : public stage::Clip {
 public:
  Symbol(std::string_view of, Note note, int kind) : Clip(std::string(of)), of(of) {
    onEnter = [this, note = std::move(note), kind] {
      GUI::showTooltip(*parent(), x + hitBox.width / 2, y + hitBox.height / 2, note, kind);
    };
    onLeave = [] { GUI::removeTooltip(); };
  }

 protected:
  std::string of;
};

class StatRow : public Symbol {
 public:
  StatRow(Stats::Id id) : Symbol(value(id), {Stats::getString(id), ""}, Tooltip::NAME), caption(Stats::getString(id)) {
    hitBox = {0, 0, 272, rowHeight - 3};
  }
  std::string number, formula;
  void draw(stage::Canvas& canvas) const override {
    kit::draw(canvas, "well", hitBox);
    canvas.picture(anim::mark(of), stage::Matrix::at(4, 2, 0.38, 0.38));
    kit::writeIn(canvas, {28, 2, 98, 19}, caption, kit::caption(12));
    auto style = kit::body(14);
    style.align = stage::TextStyle::right;
    kit::write(canvas, 162, 2, number, style);
    style = kit::caption(11);
    style.align = stage::TextStyle::right;
    kit::write(canvas, 265, 4, formula, style);
  }

 private:
  std::string caption;
};

class Resistance : public Symbol {
 public:
  using Symbol::Symbol;
  double multiplier = 1;  // 1 is normal
  bool absorbs = false;   // below 0 it heals
  void draw(stage::Canvas& canvas) const override {
    const bool special = multiplier != 1;
    canvas.fill({0, 0, cellWidth - 3, cellHeight - 3}, special ? stage::rgb(0x6a70b8, 0.6) : stage::rgb(0x201e42, 0.5),
                7);
    canvas.picture(anim::mark(of), stage::Matrix::at(6, 2, 0.54, 0.54), {special ? 1.f : 0.3f});
    if (!special) return;
    auto style = kit::number(12);
    style.align = stage::TextStyle::centre;
    if (multiplier > 1) style.colour = stage::rgb(0xff0000);
    if (multiplier < 0 && absorbs) style.colour = stage::rgb(0x33ff00);
    kit::write(canvas, (cellWidth - 3) / 2, cellHeight - 20,
               std::to_string(int(std::lround(100 - 100 * multiplier))) + "%", style);
  }
};

}  // namespace

HeroSheet::HeroSheet() : Popup("stats") {
  x = page.x;
  y = page.y;
  hitBox = {0, 0, page.width, page.height};
  double down = 98;
  for (Stats::Id id : Stats::STATS) {
    auto& row = make<StatRow>(id);
    row.x = 16;
    row.y = down;
    down += rowHeight;
  }
  auto cell = [&](int i, double top, std::string_view of, Note note, int kind) -> Resistance& {
    auto& symbol = make<Resistance>(of, std::move(note), kind);
    symbol.hitBox = {0, 0, cellWidth - 3, cellHeight - 3};
    symbol.x = right + i % 6 * cellWidth;
    symbol.y = top + i / 6 * cellHeight;
    return symbol;
  };
  for (int i = 0; i < Element::COUNT; ++i) {
    const Element::Id id = Element::ELEMENTS[i];
    cell(i, 38, value(id), {Element::getString(id), ""}, Tooltip::NAME).absorbs = true;
  }
  for (int i = 0; i < int(Status::RESISTANCE.size()); ++i) {
    const Status::Id id = Status::RESISTANCE[i];
    cell(i, 152, value(id), {Status::getString(id), Status::getDescription(id)}, Tooltip::WORDS);
  }
  auto& cancel = make<kit::Button>(110, 40, text("word.close"), "red");
  cancel.name = "cancel";
  cancel.x = page.width - 128;
  cancel.y = page.height - 60;
  cancel.onUse = [this] { close(); };
}

void HeroSheet::display(const Player& hero) {
  playerNo = hero.playerNo;
  name = nameOf(const_cast<Player*>(&hero));
  level = text("word.level") + " " + plain(hero.level);
  for (auto& child : children()) {
    if (auto* row = dynamic_cast<StatRow*>(child.get())) {
      Stats::Id id{};
      ::find(row->name, id);
      row->number = std::to_string(std::lround(hero.getStat(id)));
      row->formula = plain(hero.base[id] * hero.bonus[id] / 100) + " x " + factor(hero.getEquipsStat(id)) + " x " +
                     factor(hero.buffs[id] / 100);
    } else if (auto* cell = dynamic_cast<Resistance*>(child.get())) {
      Element::Id element{};
      Status::Id status{};
      if (cell->absorbs && ::find(cell->name, element)) cell->multiplier = hero.getResistance(element);
      else if (::find(cell->name, status)) cell->multiplier = hero.getResistance(status);
    }
  }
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
