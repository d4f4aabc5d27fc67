// Moves from screen to screen: the field slides when the hero walks off an edge, and the curtain closes before a warp
// or a battle. Plays from the labels "fadeIn", "fadeOut", "fadeOut2", "left", "right", "up", "down".
#pragma once
#include "stage/clip.h"

class Maps;

class ScreenFader : public stage::Clip {
 public:
  explicit ScreenFader(Maps& maps);
  static constexpr int SLID = 150;  // pixels that a screen has moved when the next one takes its place

 private:
  void slide(int first, const std::string& side);
  void home();
  Maps& maps;
};
