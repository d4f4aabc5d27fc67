#include "world/splash.h"

#include <algorithm>
#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"

namespace {

struct Effect {
  const char* name;  // its words are the text splash.NAME
  stage::Colour colour;
  const char* sound;
};
constexpr Effect EFFECTS[] = {
    {"saved", stage::rgb(0x7de8e0), "saved"},     {"newskill", stage::rgb(0xffd667), "learn"},
    {"skillup", stage::rgb(0xffd667), "improve"}, {"skilldown", stage::rgb(0xb9b9e0), "forget"},
    {"equipup", stage::rgb(0xffb04a), "forge"},   {"statup", stage::rgb(0xb0ffb0), "boost"},
    {"eat", stage::rgb(0xffb0c8), "eat"},         {"puke", stage::rgb(0xb8e070), "puke"},
    {"buy", stage::rgb(0xffd667), "buy"},         {"sell", stage::rgb(0xffd667), "sell"}};
constexpr int LENGTH = 34, REFUSED = 2 + LENGTH * int(std::size(EFFECTS)), REFUSAL = 54;

stage::TextStyle reason() {
  auto style = kit::body(14);
  style.width = 230;
  style.align = stage::TextStyle::centre;
  return style;
}

}  // namespace

Splash::Splash() : Clip("splash") {
  touchable = touchableChildren = false;
  frames = 1;
  for (auto& effect : EFFECTS) {
    label(effect.name, frames + 1);
    at(frames + 1, [&effect] { stage::playSound(effect.sound); });
    frames += LENGTH;
    at(frames, [this] { go(1, false); });
  }
  at(REFUSED, [] { stage::playSound("refused"); });
  frames += REFUSAL;
  at(frames, [this] { go(1, false); });
  stop();
  rest();
}

void Splash::rest() {
  moveTo(433, -225);
  go(1, false);
}

void Splash::refuse(const std::string& words, bool below) {
  why = words;
  // Not beyond the game area.
  const stage::Point at = parent()->fromCanvas(stage::pointer());
  const stage::Point corner = parent()->fromCanvas({stage::areaX, stage::areaY});
  const stage::Box size = stage::measureText(why, reason());
  const double half = size.width / 2 + 20, high = size.height + 14;
  constexpr double hand = 38;  // the pointer's picture reaches down that far
  bubble = {std::clamp(at.x, corner.x + half, corner.x + 700 - half) - x,
            std::max(below ? at.y + hand + high : at.y - 18, corner.y + high + 10) - y};
  go(REFUSED);
}

void Splash::draw(stage::Canvas& canvas) const {
  if (frame() == 1) return;
  if (frame() >= REFUSED) return drawRefusal(canvas, double(frame() - REFUSED) / REFUSAL);
  const Effect& effect = EFFECTS[(frame() - 2) / LENGTH];
  const double at = double((frame() - 2) % LENGTH) / LENGTH;
  const double fade = std::min(1.0, (1 - at) / 0.25);
  double grown = 1;
  if (at < 0.15) grown = 0.5 + at / 0.15 * 0.65;
  else if (at < 0.25) grown = 1.15 - (at - 0.15) * 1.5;
  // Sparks fly off in a ring, and fall a little.
  for (int i = 0; i < 12; ++i) {
    const double way = i * 0.5236 + 0.26, far = (46 + i % 3 * 12) * (1 - std::pow(1 - at, 3));
    const double size = (i % 2 ? 7 : 5) * (1 - at);
    canvas.push(
        stage::Matrix::at(std::cos(way) * far * 1.5, std::sin(way) * far * 0.6 + 26 * at * at, 1, 1, 45 + 200 * at),
        {float(fade)});
    canvas.fill({-size / 2, -size / 2, size, size}, effect.colour, 1.5);
    canvas.pop();
  }
  canvas.push(stage::Matrix::at(0, -10 * at, grown, grown), {float(fade)});
  auto style = kit::heading(25);
  style.colour = effect.colour;
  style.align = stage::TextStyle::centre;
  kit::write(canvas, 0, -17, text("splash." + std::string(effect.name)), style);
  canvas.pop();
}

// A bubble with the reason; it shakes at first.
void Splash::drawRefusal(stage::Canvas& canvas, double at) const {
  const auto style = reason();
  const stage::Box size = stage::measureText(why, style);
  const double shake = 6 * std::sin(at * 60) * std::max(0.0, 1 - at * 4), fade = std::min(1.0, (1 - at) / 0.12);
  canvas.push(stage::Matrix::at(bubble.x + shake, bubble.y), {float(fade)});
  kit::draw(canvas, "tip", {-size.width / 2 - 12, -size.height - 14, size.width + 24, size.height + 14});
  kit::write(canvas, -style.width / 2, -size.height - 7, why, style);
  canvas.pop();
}
