// A part of the battle menu that can be opened and closed. It fades in within a few ticks, but can be pressed at once.
#pragma once
#include "stage/clip.h"

class Popup : public stage::Clip {
 public:
  explicit Popup(std::string name) : Clip(std::move(name)) {
    frames = 5;
    visible = false;
    stop();
  }
  void open() {
    visible = true;
    tint.alpha = 0.4f;
    go(1);
  }
  void close() { visible = false; }
  void script() override {
    tint.alpha = 0.4f + 0.15f * float(frame() - 1);
    if (frame() == frames) stop();
  }
};
