// Random battles: foes, levels, skills, equipment, items, settings and commands are all drawn. A few thousand of them
// find broken rules and motions that never end.
#pragma once
#include <cstdint>
#include <string>

namespace pilot {

struct Drill {
  std::string fault;  // what went wrong; empty if nothing did
  std::string who;    // the foes, as the pilot's battle command takes them
  int rounds = 0;
  long ticks = 0;
};

// The same number always gives the same battle.
Drill drill(std::uint64_t seed);

}  // namespace pilot
