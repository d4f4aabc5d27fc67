/*
 * Draws the pictures of the waiting time from the age of each clip in ticks: a constructor or
 * breakDay() notes the start, and draw() derives the whole state from it. Nothing is advanced
 * between frames, so a skipped frame does no harm. Advisory and Awakening share one slime and fit
 * together in its pose.
 */
#include "services/start_scenes.h"

#include <algorithm>
#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"
#include "interface/title_picture.h"
#include "stage/stage.h"

using stage::Canvas;
using stage::Clip;
using stage::Matrix;

static constexpr stage::Box whole{0, 0, stage::canvasWidth, stage::canvasHeight};

class NightValley::Sky : public Clip {
 public:
  // Negative until day breaks; the night then stays as it is.
  long dawn = -1;
  double length = 1;
  void draw(Canvas& canvas) const override {
    static const stage::Picture stars("places/title/stars.svg");
    // Runs from 0 to 1 over the dawn. The stars are gone at 0.2. Darkness starts at 0.34 + 0.46 =
    // 0.8, the value of full night, so nothing jumps; it is 0.272 at 0.2 and 0 at 1.
    const double at = dawn < 0 ? 0 : double(stage::ticks() - dawn) / length;
    const double night = dawn < 0 ? 1 : std::max(0.0, 1 - at * 5);
    const double dark = dawn < 0 ? 0.8 : 0.34 * std::max(0.0, 1 - at) + 0.46 * night;
    if (dark > 0) canvas.fill(whole, stage::rgb(0x181a48, dark));
    if (night > 0) canvas.picture(stars, {}, {float(night)});
  }
};

NightValley::NightValley() : Clip("ground") {
  hitBox = whole;
  hand = false;
  onPress = [] {};
  auto& land = make<Clip>();
  land.moveTo(stage::areaX, stage::areaY);
  title::valley(land);
  sky = &make<Sky>();
}

void NightValley::breakDay(double seconds) {
  sky->dawn = stage::ticks();
  // At least one tick, as Sky divides by it.
  sky->length = std::max(1.0, seconds * stage::ticksPerSecond);
}

Advisory::Advisory(double seconds) : length(seconds * stage::ticksPerSecond), start(stage::ticks()) {
  touchable = false;
}

void Advisory::draw(Canvas& canvas) const {
  const double age = double(stage::ticks() - start);
  auto style = kit::heading(34);
  style.align = stage::TextStyle::centre;
  kit::write(canvas, 500, 69, text("service.health"), style);
  style.size = 23;
  style.outlineWidth = 2.5;
  style.colour = kit::text;
  for (int i = 1; i <= 4; ++i)
    kit::write(canvas, 500, 102 + 40 * i, text("service.health." + std::to_string(i)), style);
  drawSlime(canvas, {500, 484}, 0.95, {"doze", std::min(0.45, 0.2 + age / 200)});
  for (int z = 0; z < 3; ++z) {
    // Three letters rise a third of a round apart, each round taking 75 ticks. They fade at both
    // ends: opacity is 0.4 at a rise of 0.1 and full from 0.25 to 0.75.
    const double rise = std::fmod(age / 75 + z / 3.0, 1);
    style.size = 14 + 12 * rise;
    canvas.push(Matrix::at(560 + 40 * rise, 372 - 50 * rise), {float(std::min(1.0, 4 * std::min(rise, 1 - rise)))});
    stage::drawText(canvas, "z", style);
    canvas.pop();
  }
  for (int i = 0; i < 4; ++i) {
    // The right one dims after a quarter of the time, the left one at the end.
    canvas.push({}, {age < (4 - i) * length / 4 ? 1 : 0.28f});
    kit::draw(canvas, "stud", 452 + 32 * i - 9.2, 526 - 9.2, 1.15);
    canvas.pop();
  }
}

Awakening::Awakening() : start(stage::ticks()) { touchable = false; }

void Awakening::draw(Canvas& canvas) const {
  const double age = double(stage::ticks() - start);
  // One hop between ticks 12 and 24, highest at 18 with 26 units. Before it, the pose goes on from
  // 0.45, where Advisory's doze stops.
  const double hop = age > 12 && age < 24 ? 26 * std::sin((age - 12) / 12 * 3.14159) : 0;
  drawSlime(canvas, {500, 484 - hop}, 0.95, age < 12 ? anim::Pose{"doze", 0.45 + age / 22} : anim::Pose{});
}

void drawSlime(Canvas& canvas, stage::Point foot, double size, const anim::Pose& pose) {
  static const auto slime = anim::Figure::foe("Slime", 1);
  canvas.push(Matrix::at(foot.x, foot.y, size, size));
  slime.draw(canvas, double(stage::ticks()), pose);
  canvas.pop();
}
