// What heroes show besides fighting: gags while they wait; faces, bubbles and boards when they are hit, cheer, cast or
// fall. All of it is chosen by stage::looks, so the rules don't depend on it. The rows are in figures/gags.tsv and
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
    std::string_view hero, motion;  // `motion`: the label that the clip plays
    double progress = 0;            // through the motion, 0 to 1
    bool stands = false, darkDouble = false;
    int grave = 0, bubble = 0, circle = 0;  // frames that the clip has chosen for these signs; 0: none
    int item = 0;                           // number of the icon in the hero's hand; 0: none
    bool weary = false;                     // low on health
  };
  // The figure with its present face and, instead of the weapon, whatever it holds. Sets `pose` while a gag plays.
  const Figure& dress(const Figure& figure, const Now& now, Pose& pose);
  // Call this when the figure's clothes have changed.
  void undress() { changed = true; }
  // `mirrored`: -1 on a canvas that is, so that a board can be read.
  void drawBehind(stage::Canvas& canvas, double mirrored = 1) const;
  void drawBeside(stage::Canvas& canvas) const;

 private:
  void begin(const Now& now);
  void wait(const Now& now);

  Figure own;  // the dressed figure
  bool changed = true;
  std::string motion, face, hand, look;
  double progress = 0;
  Sign sign;
  int signFrame = -1;  // the frame that `sign` was made for; -1: none yet

  const struct Gag* gag = nullptr;
  long idleLoop = -1;           // the last one in which a gag could begin
  long since = 0, pass = -1;    // of the gag: the tick when it began, and how often it has been repeated
  std::array<int, 3> thrown{};  // icons of the things that are juggled
};

}  // namespace anim
