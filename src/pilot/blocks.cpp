#include "pilot/blocks.h"

#include <deque>
#include <unordered_set>

#include "world/map_thing.h"

namespace pilot {
namespace {

const std::string* const SIDES[] = {&LEFT, &RIGHT, &UP, &DOWN};
constexpr std::size_t PATIENCE = 60000;  // states to try before giving up

bool holds(const Cells& cells, Cell cell) { return cell.inside() && cells[std::size_t(cell.index())]; }

}  // namespace

Cells reachable(const Maps::Tiles& grid, Cell from) {
  Cells reached;
  std::vector<Cell> todo{from};
  reached.set(std::size_t(from.index()));
  while (!todo.empty()) {
    const Cell here = todo.back();
    todo.pop_back();
    for (auto* side : SIDES) {
      const Cell next = here + stepTo(*side);
      if (!next.inside() || reached[std::size_t(next.index())] || !Maps::open(grid, here, *side)) continue;
      reached.set(std::size_t(next.index()));
      todo.push_back(next);
    }
  }
  return reached;
}

std::vector<Push> solveBlocks(const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Blocks&, const Cells&)>& good) {
  struct State {
    Blocks blocks;
    Cells reached;
    int before;
    Push push;
  };
  // The grid without its blocks; below each of them is a PUSH_SPACE.
  Maps::Tiles ground = grid;
  State first{{}, reachable(grid, from), -1, {}};
  for (std::size_t i = 0; i < grid.size(); ++i) {
    if (grid[i] != PUSH_BLOCK && grid[i] != ICE_BLOCK) continue;
    first.blocks.solid.set(i);
    if (grid[i] == ICE_BLOCK) first.blocks.ice.set(i);
    ground[i] = PUSH_SPACE;
  }
  std::deque<State> states{first};
  std::unordered_set<std::string> known;
  auto fresh = [&](const State& state) {
    return known.insert(state.blocks.solid.to_string() + state.blocks.ice.to_string() + state.reached.to_string())
        .second;
  };
  fresh(first);
  for (std::size_t at = 0; at < states.size() && states.size() < PATIENCE; ++at) {
    const State now = states[at];
    for (std::size_t i = 0; i < grid.size(); ++i) {
      if (!now.blocks.solid[i]) continue;
      for (auto* side : SIDES) {
        const Cell way = stepTo(*side), block = Cell::at(int(i)), stand{block.x - way.x, block.y - way.y};
        auto free = [&](Cell cell) {
          return cell.inside() && ground[std::size_t(cell.index())] == PUSH_SPACE && !holds(now.blocks.solid, cell);
        };
        if (!holds(now.reached, stand) || !free(block + way)) continue;
        Cell to = block + way;
        while (now.blocks.ice[i] && free(to + way)) to = to + way;
        State next{now.blocks, {}, int(at), {stand, block, *side}};
        next.blocks.solid.reset(i);
        next.blocks.solid.set(std::size_t(to.index()));
        if (now.blocks.ice[i]) {
          next.blocks.ice.reset(i);
          next.blocks.ice.set(std::size_t(to.index()));
        }
        Maps::Tiles then = ground;
        for (std::size_t b = 0; b < then.size(); ++b)
          if (next.blocks.solid[b]) then[b] = next.blocks.ice[b] ? ICE_BLOCK : PUSH_BLOCK;
        next.reached = reachable(then, stand);
        if (!fresh(next)) continue;
        states.push_back(next);
        if (good(next.blocks, next.reached)) return pushesTo(states);
      }
    }
  }
  return {};
}

}  // namespace pilot
