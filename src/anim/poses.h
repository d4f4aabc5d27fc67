// The poses of figures/poses.tsv: each is a list of moments, and a figure is blended from the two nearest.
#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "anim/figure.h"

namespace anim {

struct Moment {  // a row: lengths in percent, angles in degrees
  double at, forward, up, lean, roll, drop, wide, tall, arm, glow, leg;
  int face;
};
constexpr Moment resting{0, 0, 0, 0, 0, 0, 100, 100, 0, 0, 0, 0};

// The faces that poses.tsv names. A figure without parts for "aim" shows those for "act"; without closed eyes, it shows
// "asleep" as "hurt".
constexpr std::array<std::string_view, 6> faces{"-", "hurt", "shut", "act", "aim", "asleep"};

const std::vector<std::string>& poseNames();
// The rows of a pose; null if there is none of this name.
const std::vector<Moment>* rowsOf(std::string_view pose);
Moment momentOf(const std::vector<Moment>& rows, double at);
Moment mixed(const Moment& a, const Moment& b, double share);

}  // namespace anim
