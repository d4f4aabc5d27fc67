// How things move while nothing happens: they breathe, sway, hover, blink. Drawings say it themselves, as
// data-move="sway 4 60 10": how much, how many frames a round takes, and where in it the thing begins.
#pragma once
#include <string_view>

#include "stage/matrix.h"

namespace anim {

struct Idle {
  enum Kind : std::uint8_t { none, breathe, squash, turn, hover, blink, spin } kind = none;
  double much = 0, period = 1, phase = 0;
  // `share`: a part of the motion, while it begins or dies down.
  stage::Matrix at(double frame, stage::Point pivot, double share = 1) const;
};
Idle idleOf(std::string_view text);

// Scales and turns about a point, then shifts.
stage::Matrix about(stage::Point p, double turned, double wide = 1, double tall = 1, double dx = 0, double dy = 0);

}  // namespace anim
