#include "world/splash.h"

#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"

namespace {

// Its words are the text splash.NAME.
struct Effect {
  const char* name;
  stage::Colour colour;
  const char* sound;
};
constexpr stage::Colour NO = stage::rgb(0xff8a7a);
constexpr Effect EFFECTS[] = {{"saved", stage::rgb(0x7de8e0), "saved"},
                              {"newskill", stage::rgb(0xffd667), "learn"},
                              {"skillup", stage::rgb(0xffd667), "improve"},
                              {"skilldown", stage::rgb(0xb9b9e0), "forget"},
                              {"equipup", stage::rgb(0xffb04a), "forge"},
                              {"statup", stage::rgb(0xb0ffb0), "boost"},
                              {"eat", stage::rgb(0xffb0c8), "eat"},
                              {"puke", stage::rgb(0xb8e070), "puke"},
                              {"buy", stage::rgb(0xffd667), "buy"},
                              {"sell", stage::rgb(0xffd667), "sell"},
                              {"noitems", NO, "refused"},
                              {"full", NO, "refused"},
                              {"refused", NO, "refused"}};
constexpr int LENGTH = 34;
constexpr double SENTENCE = 18;  // the size of its letters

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
  stop();
  rest();
}

void Splash::refuse(const std::string& words) {
  why = words;
  // Above the pointer, and not beyond the game area.
  const stage::Point at = parent()->fromCanvas(stage::pointer());
  const double half = stage::measureText(why, kit::heading(SENTENCE)).width / 2 + 8;
  const stage::Point left = parent()->fromCanvas({stage::areaX, stage::areaY});
  x = std::clamp(at.x, left.x + half, std::max(left.x + half, left.x + 700 - half));
  y = std::max(at.y - 26, left.y + 30);
  go("refused");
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
  const bool refusal = effect.colour == NO;
  // Sparks fly off in a ring, and fall a little.
  for (int i = 0; i < 12 && !refusal; ++i) {
    const double way = i * 0.5236 + 0.26, far = (46 + i % 3 * 12) * (1 - std::pow(1 - at, 3)),
                 size = (i % 2 ? 7 : 5) * (1 - at);
    canvas.push(
        stage::Matrix::at(std::cos(way) * far * 1.5, std::sin(way) * far * 0.6 + 26 * at * at, 1, 1, 45 + 200 * at),
        {float(fade)});
    canvas.fill({-size / 2, -size / 2, size, size}, effect.colour, 1.5);
    canvas.pop();
  }
  const double shake = refusal ? 7 * std::sin(at * 40) * std::max(0.0, 1 - at * 3) : 0;
  canvas.push(stage::Matrix::at(shake, -10 * at, grown, grown), {float(fade)});
  const bool sentence = effect.name == std::string_view("refused");
  auto style = kit::heading(sentence ? SENTENCE : 25);
  style.colour = effect.colour;
  style.align = stage::TextStyle::centre;
  kit::write(canvas, 0, -0.7 * style.size, sentence ? why : text("splash." + std::string(effect.name)), style);
  canvas.pop();
}
