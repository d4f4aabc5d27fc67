// What moves in the air of a screen. Only looks: it knows nothing but the time.
#pragma once
#include "stage/clip.h"

class Maps;
class Theme;

// Leaves, snow, sparks and motes that drift over a screen, as its theme has them.
class Weather : public stage::Clip {
 public:
  explicit Weather(const Maps& maps) : Clip("weather"), maps(maps) { touchable = false; }
  void draw(stage::Canvas& canvas) const override;

 private:
  const Maps& maps;
};

// Three sparks that rise from a fire here.
void drawSparks(stage::Canvas& canvas, const Theme& theme, double x, double y);

// Small waves on water, bubbles on what is hot or foul, sparks over campfires, and the pulse of marks for blocks. smoke
// over chimneys, drops round fountains. All of it lies behind whoever walks here.
class Waves : public stage::Clip {
 public:
  explicit Waves(const Maps& maps) : Clip("waves"), maps(maps) { touchable = false; }
  void draw(stage::Canvas& canvas) const override;

 private:
  const Maps& maps;
};
