// What moves in the air and on the ground of a screen. Purely visual: nothing else depends on it.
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

// Three sparks that rise from a fire at this place.
void drawSparks(stage::Canvas& canvas, const Theme& theme, double x, double y);

// Small waves on water, bubbles on lava and sewage, clouds below floating land, swings and fans, sparks over camp
// fires, smoke over chimneys, the pulse of goals for blocks. All of it is drawn behind people and things.
class Waves : public stage::Clip {
 public:
  explicit Waves(const Maps& maps) : Clip("waves"), maps(maps) { touchable = false; }
  void draw(stage::Canvas& canvas) const override;

 private:
  const Maps& maps;
};
