// Finds out how the levers of a screen have to stand, and where batteries and orbs have to lie, so that one gets on.
#pragma once
#include "pilot/blocks.h"
#include "world/screen.h"

namespace pilot {

// The levers and pedestals to push, one after the other, until `good` holds for where one can walk then. `dropped`: a
// hidden chest would fall. Empty: it leads nowhere.
std::vector<Push> solveLevers(const MapScreen& screen, const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Cells& reached, bool dropped)>& good);

}  // namespace pilot
