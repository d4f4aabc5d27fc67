#include "menus/piece_sheet.h"

#include <cmath>

#include "anim/icon_art.h"
#include "data/equips.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "interface/panels.h"

using stage::Canvas;
using stage::Matrix;

namespace {

std::string_view markOf(const Equip::Resistance& resistance) {
  if (resistance.of == Equip::Resistance::element) return value(Element::Id(resistance.id));
  if (resistance.of == Equip::Resistance::status) return value(Status::Id(resistance.id));
  return value(Stats::Id(resistance.id));
}

// In a row of cells: after a sword, the share of its element in attacks; after a shield, up to three resistances.
void drawShares(Canvas& canvas, const Equip& piece, double x, double y, bool next) {
  auto begin = [&](std::string_view mark) {
    canvas.picture(anim::mark(mark), Matrix::at(x, y + 10, 0.32, 0.32));
    x += 17;
  };
  auto cell = [&](std::string_view mark, const std::string& now, const std::string& more, stage::Colour colour) {
    kit::draw(canvas, "well", {x, y, 50, 36});
    canvas.picture(anim::mark(mark), Matrix::at(x + 1, y + 9, 0.36, 0.36));
    auto style = kit::body(11);
    style.colour = colour;
    kit::write(canvas, x + 18.5, y + (more.empty() ? 10 : 2), now, style);
    style.colour = kit::good;
    if (!more.empty()) kit::write(canvas, x + 18.5, y + 17, more, style);
    x += 51;
  };
  if (piece.element != Element::NONE) {
    begin("attack");
    cell(piece.element == Element::HEALING ? "regen" : value(piece.element),
         piece.elementDegree ? std::to_string(piece.elementDegree) + "%" : "", "", kit::gold);
    x += 2;
  }
  const auto now = piece.getResistance(), later = next ? piece.getResistance(1) : now;
  if (!now.empty()) begin("defence");
  for (std::size_t i = 0; i < now.size() && i < 3; ++i) {
    const auto& one = now[i];
    double after = one.value;  // found by kind, as the next level may have more resistances
    for (auto& other : later)
      if (other.of == one.of && other.id == one.id) after = other.value;
    cell(markOf(one), GUI::formatNumber(one.value) + "%",
         after > one.value ? "+" + GUI::formatNumber(after - one.value) + "%" : "",
         one.value < 0 ? kit::bad : kit::text);
  }
}

}  // namespace

void drawPiece(Canvas& canvas, const Equip& piece, const stage::Box& box, bool next) {
  std::vector<Stats::Id> changed;  // others would take room from the text
  for (Stats::Id id : Stats::STATS)
    if (piece.getStat(id, false) != 0 || piece.getStat(id, next) != 0) changed.push_back(id);
  const bool shares = piece.element != Element::NONE || !piece.getResistance().empty();
  const std::size_t columns = !next && changed.size() > 4 ? 3 : 2;
  const double wide = columns == 3 ? 77 : 118,
               high = 25 * std::ceil(double(changed.size()) / double(columns)) + (shares ? 37 : 0),
               top = box.y + box.height - high;
  auto words = kit::body(13);
  words.width = box.width - 4;
  words.shrinkTo = box.height - high - 4;
  kit::write(canvas, box.x + 2, box.y, piece.description(language()), words);
  for (std::size_t i = 0; i < changed.size(); ++i) {
    const Stats::Id id = changed[i];
    const double before = piece.getStat(id, false), after = piece.getStat(id, next),
                 x = box.x + (wide + 4) * double(i % columns), y = top + 25 * double(i / columns);
    kit::draw(canvas, "well", {x, y, wide, 23});
    canvas.picture(anim::mark(value(id)), Matrix::at(x + 2.5, y + 2, 0.38, 0.38));
    auto style = kit::body(13.5);
    const std::string now = (before > 0 ? "+" : "") + GUI::formatNumber(before) + "%";
    style.colour = before < 0 ? kit::bad : kit::text;
    if (next) {
      if (before != 0) kit::write(canvas, x + 27, y + 2, now, style);
      style.colour = kit::good;
      style.align = stage::TextStyle::right;
      if (after > before) kit::write(canvas, x + 112, y + 2, "+" + GUI::formatNumber(after - before) + "%", style);
      continue;
    }
    style.align = stage::TextStyle::right;
    kit::write(canvas, x + wide - 6, y + 2, now, style);
    if (columns == 3) continue;
    kit::writeIn(canvas, {x + 24, y + 2, 84 - stage::measureText(now, style).width, 19},
                 text("stat." + std::string(value(id)) + ".short"), kit::caption(11.5));
  }
  drawShares(canvas, piece, box.x, box.y + box.height - 36, next);
}
