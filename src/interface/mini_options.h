// Switches for who wants it quiet at once, or sharper: on the start screen and in battle. Their lamps show how things
// stand.
#pragma once
#include "stage/clip.h"

class MiniOptions : public stage::Clip {
 public:
  explicit MiniOptions(bool fullscreen = true);
  void script() override { update(); }
  void update();

 private:
  stage::Clip *iq, *iso, *im;
};
