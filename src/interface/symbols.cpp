#include "interface/symbols.h"

#include <cmath>

#include "anim/icon_art.h"
#include "interface/gui.h"
#include "interface/panels.h"

using stage::Box;
using stage::Canvas;
using stage::Matrix;

Symbol::Symbol(std::string_view of, const Box& box) : Clip(std::string(of)), of(of) { hitBox = box; }

void Symbol::explain(std::string title, std::string sentence) {
  note = {std::move(title), std::move(sentence)};
  onLeave = [] { GUI::removeTooltip(); };
}

void Symbol::showTooltip() {
  if (note.name.empty()) return;
  GUI::showTooltip(*parent(), x + hitBox.width / 2, y + hitBox.height / 2, note,
                   note.description.empty() ? Tooltip::NAME : Tooltip::WORDS, true);
}

static constexpr Box CELL{0, 0, Resistance::WIDTH, Resistance::HEIGHT};

Resistance::Resistance(Element::Id id) : Symbol(value(id), CELL), heals(true) { explain(Element::getString(id)); }
Resistance::Resistance(Status::Id id) : Symbol(value(id), CELL) {
  explain(Status::getString(id), Status::getDescription(id));
}
Resistance::Resistance(Stats::Id id) : Symbol(value(id), CELL) { explain(Stats::getString(id)); }

void Resistance::set(double to) {
  factor = to;
  text = factor == 1 ? "" : std::to_string(std::lround(100 - 100 * factor)) + "%";
}

void Resistance::draw(Canvas& canvas) const {
  canvas.fill(hitBox, stage::rgb(0x201e42, 0.55), 7);
  const bool lit = factor != 1;
  if (lit)
    canvas.fill({1, 1, WIDTH - 2, HEIGHT - 2}, factor > 1 ? stage::rgb(0xf0403a, 0.35) : stage::rgb(0xffe0a0, 0.27), 6);
  canvas.picture(anim::mark(of), lit ? Matrix::at(8, 0.5, 0.42, 0.42) : Matrix::at(7, 6.5, 0.46, 0.46),
                 {lit ? 1.f : 0.3f});
  if (!lit) return;
  auto style = kit::number(11.5);
  style.align = stage::TextStyle::centre;
  if (factor > 1) style.colour = stage::rgb(0xff4a42);
  if (factor < 0 && heals) style.colour = stage::rgb(0x33ff00);
  if (double width = stage::measureText(text, style).width; width > WIDTH - 2) style.size *= (WIDTH - 2) / width;
  kit::write(canvas, WIDTH / 2, HEIGHT - 16, text, style);
}
