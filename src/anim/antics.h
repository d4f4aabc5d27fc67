// What heroes do besides fighting: the gags of those who wait, and the faces, bubbles and boards of those who are hit,
// cheer, cast or fall. They differ each time, and only looks depend on them. The rows stand in figures/gags.tsv and
// figures/reactions.tsv.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "anim/figure.h"
#include "anim/signs.h"

namespace anim {

class Antics {
 public:
  struct Now {
    std::string_view hero, motion;  // the label that it plays
    double progress = 0;            // through it, 0 to 1
    bool stands = false, darkDouble = false;
    int grave = 0, bubble = 0, circle = 0;  // what its clip has chosen
    int item = 0;                           // the icon in its hand
    bool weary = false;                     // hardly on its feet any more
  };
  // The figure as it looks now: with a face, and something else in its hand than its weapon.
  const Figure& dress(const Figure& figure, const Now& now, Pose& pose);
  // After new clothes.
  void undress() { changed = true; }
  void drawBehind(stage::Canvas& canvas) const;
  void drawBeside(stage::Canvas& canvas) const;

 private:
  void wait(const Now& now);
  Figure own;
  bool changed = true;
  std::string motion, face, hand, look;
  Sign sign;
  int chosen = -1;  // the frame that the clip chose for its sign
  double progress = 0;
  const struct Gag* gag = nullptr;
  long since = 0, round = -1;  // the tick when the gag began; how often it was played
  std::array<int, 3> thrown{};
};

}  // namespace anim
