#include "menus/piece_sheet.h"

#include "anim/icon_art.h"
#include "data/equips.h"
#include "interface/gui.h"
#include "interface/panels.h"

using stage::Canvas;
using stage::Matrix;

namespace {

constexpr Stats::Id ORDER[] = {Stats::ATTACK,   Stats::MAGIC_ATTACK, Stats::DEFENCE, Stats::MAGIC_DEFENCE,
                               Stats::ACCURACY, Stats::EVADE,        Stats::HP,      Stats::MP};

}  // namespace

void drawPiece(Canvas& canvas, const Equip& piece, double top, bool next) {
  for (int i = 0; i < 8; ++i) {
    const Stats::Id id = ORDER[i];
    const double now = piece.getStat(id, false), after = next ? piece.getStat(id, true) : now, x = i % 2 ? 144 : 22,
                 y = top + i / 2 * 25;
    kit::draw(canvas, "well", {x, y, 118, 23});
    canvas.picture(anim::mark(value(id)), Matrix::at(x + 2.5, y + 2, 0.38, 0.38),
                   {now != 0 || after != now ? 1.f : 0.3f});
    auto style = kit::body(13.5);
    if (now != 0) {
      style.colour = now > 0 ? kit::text : kit::bad;
      kit::write(canvas, x + 30, y + 2, (now > 0 ? "+" : "") + GUI::formatNumber(now) + "%", style);
    }
    if (after <= now) continue;
    style.colour = kit::good;
    style.align = stage::TextStyle::right;
    kit::write(canvas, x + 112, y + 2, "+" + GUI::formatNumber(after - now), style);
  }

  // What it lends to attacks, and up to three things that it keeps off.
  double x = 22;
  auto share = [&](std::string_view mark, const std::string& now, const std::string& more, stage::Colour colour) {
    kit::draw(canvas, "well", {x, top + 101, 57, 36});
    canvas.picture(anim::mark(mark), Matrix::at(x + 2, top + 108, 0.42, 0.42));
    auto style = kit::body(11.5);
    style.colour = colour;
    kit::write(canvas, x + 24, top + (more.empty() ? 111 : 103), now, style);
    style.colour = kit::good;
    if (!more.empty()) kit::write(canvas, x + 24, top + 118, more, style);
    x += 61;
  };
  if (piece.element != Element::NONE)
    share(piece.element == Element::HEALING ? "regen" : value(piece.element),
          piece.elementDegree ? std::to_string(piece.elementDegree) + "%" : "", "", kit::gold);
  const auto now = piece.getResistance(), later = next ? piece.getResistance(1) : now;
  for (std::size_t i = 0; i < now.size() && i < 3; ++i) {
    const auto& one = now[i];
    std::string_view of = one.of == Equip::Resistance::element  ? value(Element::Id(one.id))
                          : one.of == Equip::Resistance::status ? value(Status::Id(one.id))
                                                                : value(Stats::Id(one.id));
    double after = one.value;  // found by what it is: the next level may resist something new in front of it
    for (auto& other : later)
      if (other.of == one.of && other.id == one.id) after = other.value;
    share(of, GUI::formatNumber(one.value) + "%",
          after > one.value ? "+" + GUI::formatNumber(after - one.value) + "%" : "",
          one.value < 0 ? kit::bad : kit::text);
  }
}
