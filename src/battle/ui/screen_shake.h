// Shakes the battle stage up and down: go("small") or go("big").
#pragma once
#include "stage/clip.h"

class ScreenShake : public stage::Clip {
 public:
  ScreenShake();
  void script() override;
};
