// The minigame on the language page: idols rise out of the ground, and the player smashes them. A hundred win a medal
// at the title. It has no end, and nobody can lose.
#pragma once
#include <array>

#include "stage/clip.h"

class Minigame : public stage::Clip {
 public:
  static inline bool win = false;  // until the program ends
  Minigame();

  static constexpr int rows = 15, most = 12;  // so that there is always a free one
  void life();                                // one more idol
  void addScore();
  void death(int row);

 private:
  void sortLayers();
  std::array<stage::Link<stage::Clip>, rows> foes;
  stage::Clip* counter = nullptr;
  int score = 0;
};
