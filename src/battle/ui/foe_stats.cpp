/*
 * Shows a foe's name, statistics and three rows of resistances in a panel that takes no input. The
 * constructor makes one cell for each id of three fixed lists, and display() goes through the same
 * lists by index, so cell i of a row must go on meaning id i of its list. display() copies what it
 * needs into strings, colours and a figure, and draw() paints just these copies. A change in the
 * foe therefore appears only after another call of display().
 */
#include "battle/ui/foe_stats.h"

#include <cmath>
#include <tuple>

#include "anim/icon_art.h"
#include "battle/foe.h"
#include "battle/target_mc.h"
#include "battle/ui/speech_box.h"
#include "battle/ui/status_display.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "interface/thing.h"
#include "state/options.h"

using stage::Canvas;
using stage::Matrix;

namespace {

// Beside the foes, so that the bubble stays under the pointer.
constexpr stage::Box page{-146, -14, 420, 352};
// Also a marker: Resistance::draw() compares with it to choose the light ground, so another
// meaning in the same red would get that ground too.
constexpr stage::Colour weak = stage::rgb(0xff0000);
// `cell` is the distance between cells, of which 2 are left as a gap. Twelve fit in a row, since
// 14.5 + 12 x 32.6 = 405.7 of the 420 of the page; a thirteenth would end beyond the edge.
constexpr double cell = 32.6, left = 14.5, elementsTop = 163, statusesTop = 228, buffsTop = 293;

}  // namespace

// One resistance: its symbol and percentage; dim for factor 1.
class FoeStats::Resistance : public stage::Clip {
 public:
  // Just a view of the mark is kept, so its characters must outlive the cell.
  Resistance(std::string name, std::string_view mark) : Clip(std::move(name)), mark(mark) {}
  std::string text;
  stage::Colour colour;
  void draw(Canvas& canvas) const override {
    // An empty text is how written() reports factor 1; the colour that comes with it is never
    // read.
    const bool lit = !text.empty();
    canvas.fill({0, 0, cell - 2, 43}, lit ? stage::rgb(0x6a70b8, 0.6) : stage::rgb(0x201e42, 0.45), 7);
    canvas.picture(anim::mark(mark), Matrix::at(2.5, 1, 0.52, 0.52), {lit ? 1.f : 0.3f});
    if (!lit) return;
    auto style = kit::number(12.5);
    style.colour = colour;
    style.align = stage::TextStyle::centre;
    if (colour == weak) {  // weaknesses: on a light ground, where red can be read
      canvas.fill({0, 27, cell - 2, 16}, stage::rgb(0xffedcf), 5);
      style.outlineWidth = 0;
    }
    // Text wider than 28.6 is shrunk in proportion: at a width of 35.75 the size falls from 12.5
    // to 10.
    if (double width = stage::measureText(text, style).width; width > cell - 4) style.size *= (cell - 4) / width;
    // The top moves down as the size shrinks, from 26.875 at 12.5 to 28.5 at 10, so that small
    // text stays centred about the same height.
    kit::write(canvas, cell / 2 - 1, 35 - style.size * 0.65, text, style);
  }

 private:
  std::string_view mark;
};

// Factor 0.5 gives 50%, 2 gives -100% in red, and -1 for an element gives 200% in green. Other
// resistances are rounded to whole percents, and below 0 they stay white. The test for 1 is exact:
// a status at 0.999 is still written, as 0%.
std::pair<std::string, stage::Colour> FoeStats::written(double factor, bool element) {
  if (factor == 1) return {};
  const double percent = element ? 100 - 100 * factor : 100 - std::round(100 * factor);
  stage::Colour colour = stage::rgb(0xffffff);
  if (factor > 1) colour = weak;
  if (factor < 0 && element) colour = stage::rgb(0x33ff00);
  return {GUI::formatNumber(percent, 1) + "%", colour};
}

FoeStats::FoeStats() : Popup("foeStats") {
  moveTo(page.x, page.y);
  touchable = touchableChildren = false;
  // The place of a cell follows from how many are in the row already, so it must be worked out
  // before the push: the third stands at 14.5 + 2 x 32.6 = 79.7.
  auto row = [this](std::vector<Resistance*>& all, double top, std::string name, std::string_view mark) {
    auto& one = make<Resistance>(std::move(name), mark);
    one.moveTo(left + cell * double(all.size()), top);
    all.push_back(&one);
  };
  for (Element::Id id : Element::ELEMENTS) row(elements, elementsTop, std::string(value(id)), value(id));
  for (Status::Id id : Status::RESISTANCE) row(statuses, statusesTop, std::string(value(id)), markOf(id));
  for (Stats::Id id : Buff::BUFFS_SHORT) row(buffs, buffsTop, std::string(value(id)) + "2", value(id));
}

void FoeStats::display(const Foe& foe) {
  const Thing shown = const_cast<Foe*>(&foe);
  name = nameOf(shown);
  level = text("word.levelShort") + " " + GUI::formatNumber(foe.level, 1);
  description = descriptionOf(shown);
  auto stat = [&](Stats::Id id) { return GUI::formatSum(std::lround(foe.getStat(id))); };
  defence = stat(Stats::DEFENCE);
  magicDefence = stat(Stats::MAGIC_DEFENCE);
  evade = stat(Stats::EVADE);
  // With noFoeHPbars set, only the maximum is shown, so the panel doesn't give away what the
  // option hides.
  HP = Options::noFoeHPbars ? GUI::formatSum(foe.maxHP) : GUI::formatSum(foe.realHP) + "/" + GUI::formatSum(foe.maxHP);
  // The loop is bounded by the row and not by `ids`, so each row must be filled from the list it
  // was built from; a shorter one would be read past its end.
  auto fill = [&](std::vector<Resistance*>& row, const auto& ids, bool element) {
    for (std::size_t i = 0; i < row.size(); ++i)
      std::tie(row[i]->text, row[i]->colour) = written(foe.getResistance(ids[i]), element);
  };
  fill(elements, Element::ELEMENTS, true);
  fill(statuses, Status::RESISTANCE, false);
  fill(buffs, Buff::BUFFS_SHORT, false);
  // As it is now: the hydra may have lost a head.
  figure = foe.graphic ? foe.graphic->body(false).figure : anim::Figure::foe(foe.graphicType, foe.monster);
}

void FoeStats::draw(Canvas& canvas) const {
  kit::draw(canvas, "panel", {0, 0, page.width, page.height});
  kit::draw(canvas, "portrait", {17, 18, 92, 92});
  if (figure) drawWhole(canvas, figure, {21, 22, 84, 84});
  kit::writeIn(canvas, {122, 14, 222, 28}, name, kit::heading(20));
  auto style = kit::body(15);
  style.colour = kit::gold;
  style.align = stage::TextStyle::right;
  kit::write(canvas, page.width - 18, 19, level, style);
  kit::writeIn(canvas, {122, 44, page.width - 140, 66}, description, kit::body(13));

  const std::pair<const char*, const std::string&> numbers[] = {
      {"HP", HP}, {"defence", defence}, {"magicDefence", magicDefence}, {"evade", evade}};
  double x = 17;
  for (auto& [mark, number] : numbers) {
    // The first well, for HP, is wider because it may hold two numbers. The wells start at 17,
    // 177, 252.5 and 328. The first is known by its x, so a new starting value has to be changed
    // here too.
    const double width = x == 17 ? 159 : 74.5;
    kit::draw(canvas, "well", {x, 117, width - 4, 27});
    canvas.picture(anim::mark(mark), Matrix::at(x + 4, 120, 0.42, 0.42));
    kit::writeIn(canvas, {x + 28, 119, width - 34, 22}, number, kit::number(13));
    x += width + 1;
  }
  auto caption = kit::caption(11);
  kit::write(canvas, left + 2, elementsTop - 16, text("battle.elements"), caption);
  kit::write(canvas, left + 2, statusesTop - 16, text("battle.statuses"), caption);
  kit::write(canvas, left + 2, buffsTop - 16, text("battle.debuffs"), caption);
}
