// Battles of anybody against anybody: kinds, levels, skills, equipment, items, settings and commands are all drawn. Who
// looks for a rule that breaks, or a motion that never ends, fights some thousands of them.
#pragma once
#include <cstdint>
#include <string>

namespace pilot {

struct Drill {
  std::string fault;  // empty if the battle ended and all was well on the way
  std::string who;    // against whom, as the battle command takes it
  int rounds = 0;
  long ticks = 0;
};

// The same number always gives the same battle.
Drill drill(std::uint64_t seed);

}  // namespace pilot
