// Pays the rewards of a won battle, all at once. AwardDisplay only shows them being counted up.
#pragma once
#include <array>
#include <utility>

namespace Rewards {

// Percent of the way to the next level, before and after, for three fighting heroes and the standby one. 0: no gain.
using Progress = std::array<std::pair<int, int>, 4>;
Progress pay();

}  // namespace Rewards
