// Solves the levers and pedestals of a screen: finds out which have to be switched on or filled to get on.
#pragma once
#include "pilot/blocks.h"
#include "world/screen.h"

namespace pilot {

// The levers and pedestals to use, in this order, until `good` accepts the cells that can then be reached. `dropped`: a
// hidden chest would fall. Empty if nothing helps.
std::vector<Push> solveLevers(const MapScreen& screen, const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Cells& reached, bool dropped)>& good);

}  // namespace pilot
