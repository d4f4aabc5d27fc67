// Leaves, snow, sparks and motes that drift over a screen, by its theme. Only looks: it knows nothing but the time.
#pragma once
#include "stage/clip.h"

class Maps;

class Weather : public stage::Clip {
 public:
  explicit Weather(const Maps& maps) : Clip("weather"), maps(maps) { touchable = false; }
  void draw(stage::Canvas& canvas) const override;

 private:
  const Maps& maps;
};
