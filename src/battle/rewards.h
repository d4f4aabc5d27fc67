// What a won battle brings. It is paid at once; the counting up is only shown.
#pragma once
#include <array>
#include <utility>

namespace Rewards {

// Percent of the way to the next level, before and after, for the three who fight and the one who waits.
using Progress = std::array<std::pair<int, int>, 4>;
Progress pay();

}  // namespace Rewards
