// Bubbles, boards and newspapers with a little picture on them: what figures think, say and hold up. Some pick what
// they show from a row of figures/signs.tsv.
#pragma once
#include <string>
#include <string_view>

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

// The sign that a row of figures/signs.tsv shows on this frame; 0 picks one at random. A dark double may show another
// one, or none.
Sign signOf(std::string_view piece, int frame = 0, bool darkDouble = false);
void drawSign(stage::Canvas& canvas, const Sign& sign);

// The letters that rise from a sleeper's head, `since` ticks after the sleeper dozed off. `mirrored`: -1 on a canvas
// that is, so that they can be read.
void drawSnores(stage::Canvas& canvas, stage::Point head, double since, double size = 1, double mirrored = 1);
// A sleeper's breathing: draw the figure within this matrix.
stage::Matrix breath(double now);

}  // namespace anim
