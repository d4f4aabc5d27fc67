// What is seen while the game loads: the valley of the title by night, good advice over a sleeping slime, and day that
// breaks behind the logo.
#pragma once
#include "anim/figure.h"
#include "stage/clip.h"

class NightValley : public stage::Clip {
 public:
  NightValley();
  void breakDay(double seconds);

 private:
  class Sky;
  Sky* sky;
};

// The health advice. Its four runes go out one by one, as a countdown.
class Advisory : public stage::Clip {
 public:
  explicit Advisory(double seconds);
  void draw(stage::Canvas& canvas) const override;

 private:
  const double length;  // ticks
  const long start;
};

class Awakening : public stage::Clip {
 public:
  Awakening();
  void draw(stage::Canvas& canvas) const override;

 private:
  const long start;
};

// The slime of all waiting screens.
void drawSlime(stage::Canvas& canvas, stage::Point foot, double size, const anim::Pose& pose = {});
