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

constexpr Stats::Id ORDER[] = {Stats::ATTACK,   Stats::MAGIC_ATTACK, Stats::DEFENCE, Stats::MAGIC_DEFENCE,
                               Stats::ACCURACY, Stats::EVADE,        Stats::HP,      Stats::MP};

}  // namespace

void drawPiece(Canvas& canvas, const Equip& piece, const stage::Box& box, bool next) {
  const auto now = piece.getResistance(), later = next ? piece.getResistance(1) : now;
  std::vector<Stats::Id> changed;  // others would take room from the text
  for (Stats::Id id : ORDER)
    if (piece.getStat(id, false) != 0 || piece.getStat(id, next) != 0) changed.push_back(id);
  const bool shares = piece.element != Element::NONE || !now.empty();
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
    const std::string share = (before > 0 ? "+" : "") + GUI::formatNumber(before) + "%";
    style.colour = before < 0 ? kit::bad : kit::text;
    if (next) {
      if (before != 0) kit::write(canvas, x + 27, y + 2, share, style);
      style.colour = kit::good;
      style.align = stage::TextStyle::right;
      if (after > before) kit::write(canvas, x + 112, y + 2, "+" + GUI::formatNumber(after - before), style);
      continue;
    }
    style.align = stage::TextStyle::right;
    kit::write(canvas, x + wide - 6, y + 2, share, style);
    if (columns == 3) continue;
    kit::writeIn(canvas, {x + 24, y + 2, 84 - stage::measureText(share, style).width, 19},
                 text("stat." + std::string(value(id)) + ".short"), kit::caption(11.5));
  }

  // The share of its element in attacks, and up to three resistances.
  const double foot = box.y + box.height - 36;
  double x = box.x;
  auto share = [&](std::string_view mark, const std::string& now, const std::string& more, stage::Colour colour) {
    kit::draw(canvas, "well", {x, foot, 57, 36});
    canvas.picture(anim::mark(mark), Matrix::at(x + 2, foot + 7, 0.42, 0.42));
    auto style = kit::body(11.5);
    style.colour = colour;
    kit::write(canvas, x + 24, foot + (more.empty() ? 10 : 2), now, style);
    style.colour = kit::good;
    if (!more.empty()) kit::write(canvas, x + 24, foot + 17, more, style);
    x += 61;
  };
  if (piece.element != Element::NONE)
    share(piece.element == Element::HEALING ? "regen" : value(piece.element),
          piece.elementDegree ? std::to_string(piece.elementDegree) + "%" : "", "", kit::gold);
  for (std::size_t i = 0; i < now.size() && i < 3; ++i) {
    const auto& one = now[i];
    std::string_view of = one.of == Equip::Resistance::element  ? value(Element::Id(one.id))
                          : one.of == Equip::Resistance::status ? value(Status::Id(one.id))
                                                                : value(Stats::Id(one.id));
    double after = one.value;  // found by kind, as the next level may have more resistances
    for (auto& other : later)
      if (other.of == one.of && other.id == one.id) after = other.value;
    share(of, GUI::formatNumber(one.value) + "%",
          after > one.value ? "+" + GUI::formatNumber(after - one.value) + "%" : "",
          one.value < 0 ? kit::bad : kit::text);
  }
}
