// The pace of whatever moves or fades: it starts slowly, is fastest in the middle, and ends slowly.
#pragma once
#include <algorithm>

namespace stage {

// On the way between two values. `part` runs from 0 to 1; before and after that, the value rests.
inline double ease(double from, double to, double part) {
  part = std::clamp(part, 0.0, 1.0);
  return from + (to - from) * part * part * (3 - 2 * part);
}
inline double ease(double part) { return ease(0, 1, part); }

}  // namespace stage
