// What moves in the air of a screen. Only looks: it knows nothing but the time.
#pragma once
#include "stage/clip.h"

class Maps;
class Theme;

// Leaves, snow, sand and gusts that go over a screen, as its theme has them; in the dark, the shine of the trail.
class Weather : public stage::Clip {
 public:
  explicit Weather(const Maps& maps) : Clip("weather"), maps(maps) { touchable = false; }
  void draw(stage::Canvas& canvas) const override;

 private:
  const Maps& maps;
};

// Three sparks that rise from a fire here.
void drawSparks(stage::Canvas& canvas, const Theme& theme, double x, double y);

// Small waves on water, bubbles on what is hot or foul, clouds below land that floats, swings and fans, sparks over
// camp fires, smoke over chimneys, the pulse of marks for blocks. All of it lies behind whoever walks here.
class Waves : public stage::Clip {
 public:
  explicit Waves(const Maps& maps) : Clip("waves"), maps(maps) { touchable = false; }
  void draw(stage::Canvas& canvas) const override;

 private:
  const Maps& maps;
};
