// Turns the frames of a combatant's clip into the poses of its figure. The clip tells when it runs, when its blow lands
// and when it is over; from that the wind-up, the stroke, the way home, the entrance and the fall follow by themselves,
// so that a new body needs nothing but its drawing.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "anim/antics.h"
#include "anim/figure.h"

class TargetMC;

// A hero (1 to 4) in the clothes that he wears now, with his weapon.
anim::Figure heroAsDressed(int playerNo);

class BodyView {
 public:
  void draw(stage::Canvas& canvas, const TargetMC& clip);

 private:
  void dress(const TargetMC& clip);
  anim::Figure figure, rider;
  anim::Antics antics;  // of heroes
  std::vector<std::pair<std::string, std::string>> worn;
  double start = 0;  // so that not all breathe together
  bool known = false;
};
