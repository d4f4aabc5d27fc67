/*
 * Edits and draws one line of UTF-8 text. write() and erase() change the text by whole letters,
 * never by single bytes, and draw() shows its end, as dots if secret, with a blinking cursor while
 * chosen.
 */
#include "interface/field.h"

#include <algorithm>

#include "interface/panels.h"
#include "stage/stage.h"

namespace {

bool goesOn(char c) { return (c & 0xC0) == 0x80; }  // a further byte of a UTF-8 letter

// "0-9a-f"; an empty text holds all letters.
bool isIn(const std::string& ranges, char letter) {
  for (std::size_t i = 0; i < ranges.size(); ++i) {
    const char first = ranges[i];
    // 0-9 moves i to the 9, so the next round begins behind it. A - at either end of the text
    // stands for itself.
    if (i + 2 < ranges.size() && ranges[i + 1] == '-') i += 2;
    if (letter >= first && letter <= ranges[i]) return true;
  }
  return ranges.empty();
}

}  // namespace

Field::Field(std::string name, double width, double height, bool secret) : Clip(std::move(name)), secret(secret) {
  hitBox = {0, 0, width, height};
}

std::size_t Field::length() const {
  return std::size_t(std::count_if(text.begin(), text.end(), [](char c) { return !goesOn(c); }));
}

void Field::write(const std::string& letters) {
  for (std::size_t i = 0; i < letters.size();) {
    std::size_t end = i + 1;
    while (end < letters.size() && goesOn(letters[end])) ++end;
    // `most` counts letters, 200 counts bytes. Letters that aren't allowed are dropped one by one:
    // with 0-9, 12x4 becomes 124.
    const bool fits = (!most || length() < most) && text.size() < 200;
    if (fits && static_cast<unsigned char>(letters[i]) >= ' ' && isIn(allowed, letters[i]))
      text += letters.substr(i, end - i);
    i = end;
  }
}

// The further bytes go first, then the one that begins the letter, so no half letter is left.
void Field::erase() {
  while (!text.empty() && goesOn(text.back())) text.pop_back();
  if (!text.empty()) text.pop_back();
}

void Field::draw(stage::Canvas& canvas) const {
  kit::draw(canvas, chosen ? "field-chosen" : "field", hitBox);
  auto style = kit::paper(16);
  // At a width of 200 the room is 172: a text 192 wide starts at -6 and ends at 186, 14 before the
  // edge.
  const double room = hitBox.width - 28, middle = hitBox.height / 2;
  const double end = secret ? 15 * double(length()) : stage::measureText(text, style).width;
  const double start = 14 - std::max(0.0, end - room);  // the end of a long text is seen
  canvas.pushClip({8, 0, hitBox.width - 16, hitBox.height});
  if (secret) {
    for (std::size_t i = 0; i < length(); ++i)
      canvas.fill({start + 15 * double(i), middle - 4.4, 8.8, 8.8}, kit::onPaper, 4.4);
  } else {
    kit::write(canvas, start, middle - style.size * style.lineHeight / 2, text, style);
  }
  canvas.pop();
  if (chosen && stage::ticks() / 15 % 2 == 0)
    canvas.fill({start + end + 2, middle - 10, 2.4, 20}, stage::rgb(0xc2743a), 1.2);
}
