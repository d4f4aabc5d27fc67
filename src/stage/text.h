// Words on the canvas, in one rounded typeface for all six languages. Each letter is drawn once and kept.
#pragma once
#include <string>
#include <vector>

#include "stage/canvas.h"

namespace stage {

struct TextStyle {
  double size = 16;
  Colour colour = rgb(0xf5e6bd);
  Colour outline{0, 0, 0, 0};  // transparent: no outline
  double outlineWidth = 0;     // how far it reaches beyond the letters
  enum Align : std::uint8_t { left, centre, right } align = left;
  double width = 0;         // 0: one line as long as it gets; else lines are broken here
  double lineHeight = 1.3;  // of the size
  double shrinkTo = 0;      // a box height: the size goes down until the text fits (0: never)
  bool operator==(const TextStyle&) const = default;
};

// Letters of another colour: from this byte of the text up to that one.
struct TextPart {
  std::size_t from, to;
  Colour colour;
  bool operator==(const TextPart&) const = default;
};

// The upper left corner of the first line's box stands at the present place; with `centre` and `right` and no width,
// the middle or the end of the line stands there.
void drawText(Canvas& canvas, const std::string& text, const TextStyle& style, const std::vector<TextPart>& parts = {});
// The box around the lines, from the same place, after shrinking.
Box measureText(const std::string& text, const TextStyle& style);
// The boxes that these bytes of the text cover, one for each line.
std::vector<Box> textBoxes(const std::string& text, const TextStyle& style, std::size_t from, std::size_t to);
// A part of a text that is written fainter than the rest: "Counters. " + aside("(once learnt)")
std::string aside(const std::string& words);
// Whether the typeface is there. If not, another one stands in, which may know no Chinese.
bool hasTypeface();

}  // namespace stage
