// Shakes the battle stage up and down: "small" for a blow, "big" for what brings down walls.
#pragma once
#include "stage/clip.h"

class ScreenShake : public stage::Clip {
 public:
  ScreenShake();
  void script() override;
};
