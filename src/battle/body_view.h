// Draws a combatant: its dressed figure, with the pose and the place that follow from its clip's frame (anim/motion.h).
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "anim/antics.h"
#include "anim/figure.h"

class TargetMC;
namespace anim {
class Motion;
}

class BodyView {
 public:
  void draw(stage::Canvas& canvas, const TargetMC& clip);
  // Where the foot is drawn on the battle stage. The clip's own x and y, which the rules use, may differ.
  stage::Point seenAt(const TargetMC& clip);
  double front(const TargetMC& clip);
  // The figure in its present clothes.
  const anim::Figure& dressed(const TargetMC& clip) {
    dress(clip);
    return figure;
  }
  static bool strikesFromAfar(const TargetMC& clip);  // in its present motion
  static constexpr double catches = 0.25;  // the part of "itemcatch" after which the thrown food is in the hand

 private:
  struct Stance {
    anim::Pose pose;
    stage::Point moved;  // offset from the clip's x and y
    double off = 0;      // how far beyond the stage, 0 to 1
    double sunk = 0;     // how deep in the ground, 0 to 1
    double grown = 1;
    double alpha = 1;
    bool turned = false;
  };
  Stance stance(const TargetMC& clip, const anim::Motion& motion, int frame, double side);
  void go(const TargetMC& clip, const anim::Motion& motion, int frame, double side, Stance& now);
  void enter(const TargetMC& clip, const anim::Motion& motion, int frame, double side, Stance& now) const;
  void stomp(const TargetMC& clip, const anim::Motion& motion, int frame, double side, Stance& now) const;
  double wayOff(const TargetMC& clip, double side) const;
  void smooth(const TargetMC& clip, const anim::Motion& motion, int frame, Stance& now);
  double fade(const TargetMC& clip, const anim::Motion& motion, int frame);
  stage::Point strikePlace(const TargetMC& clip, const anim::Motion& motion, double side);
  double sideOf(const TargetMC& clip) const;
  void dress(const TargetMC& clip);
  anim::Figure figure;
  anim::Antics antics;  // of heroes
  std::vector<std::pair<std::string, std::string>> worn;
  double start = 0;                     // offset in ticks, so that not all breathe together
  int variant = -1;                     // that the figure was made for; -1: none yet
  stage::Point aim;                     // where it strikes, on the battle stage
  const anim::Motion* began = nullptr;  // its present motion
  int shown = 0;                        // the frame that was drawn last
  stage::Point seen, left;              // where it was drawn last; the jump from there into the present motion
  anim::Pose posed, leftPose;           // the same for its pose
  long leftAt = 0, seenTick = -100;
  long asleepSince = -1, wholeAt = -100;  // wholeAt: the last tick before it fades
  bool away = true;                       // out of sight: only then the next ENTER motion plays
};
