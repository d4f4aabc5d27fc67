// Solves block puzzles: finds the pushes that lead to a wanted state.
#pragma once
#include <algorithm>
#include <bitset>
#include <functional>
#include <vector>

#include "world/maps.h"

namespace pilot {

using Cells = std::bitset<COLUMNS * ROWS>;

struct Push {
  Cell stand, block;  // where the hero stands, and the block to push
  std::string side;   // in this direction
};

struct Blocks {
  Cells solid, ice;
};

// The cells that can be reached without pushing anything.
Cells reachable(const Maps::Tiles& grid, Cell from);

// The pushes that led to the last state of a search; `before` links each state to the one it came from.
template <class States>
std::vector<Push> pushesTo(const States& states) {
  std::vector<Push> pushes;
  for (int each = int(states.size()) - 1; each > 0; each = states[std::size_t(each)].before)
    pushes.push_back(states[std::size_t(each)].push);
  std::reverse(pushes.begin(), pushes.end());
  return pushes;
}

// The fewest pushes after which `good` accepts the blocks and the cells within reach; empty if there is no way.
std::vector<Push> solveBlocks(const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Blocks&, const Cells& reached)>& good);

}  // namespace pilot
