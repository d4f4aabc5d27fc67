// Small switches for quality, sound, music and fullscreen, on the language page and in battle. Dim: switched off.
#pragma once
#include "stage/clip.h"

class MiniOptions : public stage::Clip {
 public:
  explicit MiniOptions(bool fullscreen = true);
  void script() override { update(); }
  void update();

 private:
  stage::Clip *iq, *iso, *im;  // the pictures on the switches for quality, sound and music
};
