// Bubbles, boards and newspapers with a little picture on them: what figures think, say and hold up. Some pick what
// they show from a row of figures/signs.tsv.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "stage/canvas.h"

namespace anim {

struct Sign {
  // "think", "say" and "shout" are bubbles, their tip on the place; "board" stands there, "news" is held; "face" and
  // "circle" are a mood and a magic circle.
  std::string kind;
  // An icon's number, a shape ("glyph-moon"), or a text's key in figures/words.tsv.
  std::string what;
  explicit operator bool() const { return !what.empty() && what != "-"; }
};

// What the piece shows on this frame, or on one drawn from the chance for looks. A dark double may show something else,
// or nothing.
Sign signOf(std::string_view piece, int frame = 0, bool darkDouble = false);
void drawSign(stage::Canvas& canvas, const Sign& sign);

// What rises from a sleeper's head, that many ticks after he has dropped off.
void drawSnores(stage::Canvas& canvas, stage::Point head, double since, double size = 1);
// And how he breathes meanwhile: to be drawn within this.
stage::Matrix breath(double now);

}  // namespace anim
