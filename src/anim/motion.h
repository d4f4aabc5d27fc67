// Works out from a clip's frames how its figure moves: wind-up, stroke, the way there and back, shots, spells. A clip
// tells only when it runs and when its blows land; a new one needs nothing else.
#pragma once
#include <string_view>
#include <vector>

#include "anim/figure.h"
#include "data/clips.h"

namespace anim {

class Motion {
 public:
  enum Kind { STAND, MOVE, ENTER, LEAVE, JUMP, DRAGGED, FALL };
  // That of the block which a clip is in at this frame. Kept for good.
  static const Motion& of(const Timeline& timeline, int frame);

  Kind kind = STAND;
  std::string_view label;
  int first = 0, last = 0;
  int seenFrom = 0;  // ENTER: nobody is there before
  // Some motions end beyond the stage, and an entrance follows: whoever charged runs on, whoever was hit hard is
  // thrown off it. -1: it stays.
  enum Exit { NONE, ONWARD, THROWN } exit = NONE;
  int outFrom = -1;
  // One that charges without a run of its own in the clip is with its target on this frame.
  int meets = -1;
  int casts = -1;                                       // the frame on which a spell leaves its caster
  bool gathers() const { return casts - first >= 10; }  // strength, until then
  Pose at(int frame) const;
  double progress(int frame) const { return last > first ? double(frame - first) / (last - first) : 0; }
  // How many ticks ago it set out to run, or landed; -1 if it was long ago. Dust rises there.
  int sinceStep(int frame) const;

 private:
  // From one to the next the figure goes through the pose, or from one pose into the other.
  struct Key {
    int frame;
    std::string_view pose;
    double at;
  };
  struct Run {
    int first, last;
    bool back;
  };
  std::vector<Key> keys;
  std::vector<Run> ways;
  void key(int frame, std::string_view pose, double at);
  void through(std::string_view pose);
  void fight(const Timeline& timeline, bool hero);
  bool comesAnew(const Timeline& timeline) const;
};

}  // namespace anim
