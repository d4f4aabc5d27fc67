// Idle motions: breathing, swaying, hovering, blinking. A drawing sets them with data-move="sway 4 60 10": strength,
// frames per cycle, and the frame of the cycle at which it begins.
#pragma once
#include <string_view>

#include "stage/matrix.h"

namespace anim {

struct Idle {
  enum Kind : std::uint8_t { none, breathe, squash, turn, hover, blink, spin } kind = none;
  double much = 0, period = 1, phase = 0;
  // `share`: less than 1 while the motion fades in or out.
  stage::Matrix at(double frame, stage::Point pivot, double share = 1) const;
};
Idle idleOf(std::string_view text);

// Scales and turns about a point, then shifts.
stage::Matrix about(stage::Point p, double turned, double wide = 1, double tall = 1, double dx = 0, double dy = 0);

}  // namespace anim
