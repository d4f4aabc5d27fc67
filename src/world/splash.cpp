#include "world/splash.h"

#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"

namespace {

struct Effect {
  const char* name;
  stage::Colour colour;
};
constexpr Effect EFFECTS[] = {
    {"saved", stage::rgb(0x7de8e0)},     {"newskill", stage::rgb(0xffd667)}, {"skillup", stage::rgb(0xffd667)},
    {"skilldown", stage::rgb(0xb9b9e0)}, {"equipup", stage::rgb(0xffb04a)},  {"noitems", stage::rgb(0xff8a7a)},
    {"statup", stage::rgb(0xb0ffb0)},    {"eat", stage::rgb(0xffb0c8)},      {"puke", stage::rgb(0xb8e070)},
    {"buy", stage::rgb(0xffd667)},       {"sell", stage::rgb(0xffd667)}};
constexpr int LENGTH = 34;

}  // namespace

Splash::Splash() : Clip("splash") {
  touchable = touchableChildren = false;
  frames = 1;
  for (auto& effect : EFFECTS) {
    label(effect.name, frames + 1);
    frames += LENGTH;
    at(frames, [this] { go(1, false); });
  }
  stop();
  rest();
}

void Splash::rest() { x = 433, y = -225; }

void Splash::draw(stage::Canvas& canvas) const {
  if (frame() == 1) return;
  const Effect& effect = EFFECTS[(frame() - 2) / LENGTH];
  const double at = double((frame() - 2) % LENGTH) / LENGTH;
  const double grown = at < 0.15   ? 0.5 + at / 0.15 * 0.65
                       : at < 0.25 ? 1.15 - (at - 0.15) * 1.5
                                   : 1,
               fade = std::min(1.0, (1 - at) / 0.25);
  // Sparks fly off in a ring, and fall a little.
  for (int i = 0; i < 12; ++i) {
    const double way = i * 0.5236 + 0.26, far = (46 + i % 3 * 12) * (1 - std::pow(1 - at, 3)),
                 size = (i % 2 ? 7 : 5) * (1 - at);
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
