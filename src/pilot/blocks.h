// Finds out how blocks have to be pushed, as somebody does who thinks before he leans on one.
#pragma once
#include <algorithm>
#include <bitset>
#include <functional>
#include <vector>

#include "world/maps.h"

namespace pilot {

using Cells = std::bitset<COLUMNS * ROWS>;

struct Push {
  Cell stand, block;  // from where, and which one
  std::string side;   // where to
};

struct Blocks {
  Cells solid, ice;
};

// Where one gets from a cell without pushing anything.
Cells within(const Maps::Tiles& grid, Cell from);

// The pushes that led to the last state of a search, whose states know the one before them.
template <class States>
std::vector<Push> pushesTo(const States& states) {
  std::vector<Push> pushes;
  for (int each = int(states.size()) - 1; each > 0; each = states[std::size_t(each)].before)
    pushes.push_back(states[std::size_t(each)].push);
  std::reverse(pushes.begin(), pushes.end());
  return pushes;
}

// The fewest pushes after which `good` holds for the blocks and for where one can walk then. Empty: there is no way.
std::vector<Push> solveBlocks(const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Blocks&, const Cells& reached)>& good);

}  // namespace pilot
