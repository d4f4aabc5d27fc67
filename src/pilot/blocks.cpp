/*
 * Runs a breadth-first search over block layouts, each paired with the cells that the hero can
 * walk to in it. A state is expanded by every push possible from a cell within reach, and states
 * queue up by their number of pushes, so the first one that `good` accepts has a shortest path.
 * Old entries stay in the queue, because `before` is an index into it that pushesTo follows back
 * to the start.
 */
#include "pilot/blocks.h"

#include <deque>
#include <unordered_set>

#include "world/map_thing.h"

namespace pilot {
namespace {

const std::string* const SIDES[] = {&LEFT, &RIGHT, &UP, &DOWN};
// Reaching this limit gives the same empty result as a puzzle without a solution.
constexpr std::size_t PATIENCE = 60000;  // states to try before giving up

bool holds(const Cells& cells, Cell cell) { return cell.inside() && cells[std::size_t(cell.index())]; }

struct State {
  Blocks blocks;
  Cells reached;
  int before;
  Push push;
};

// The push and `before` stay out of the key, so two routes to the same layout and reach count as
// one state.
std::string nameOf(const State& state) {
  return state.blocks.solid.to_string() + state.blocks.ice.to_string() + state.reached.to_string();
}

bool isFree(const Maps::Tiles& ground, const Blocks& blocks, Cell cell) {
  return cell.inside() && ground[std::size_t(cell.index())] == PUSH_SPACE && !holds(blocks.solid, cell);
}

// Where the blocks are after this one was pushed. An icy one slides until something stops it.
Blocks pushed(const Maps::Tiles& ground, Blocks blocks, Cell block, Cell way) {
  const std::size_t from = std::size_t(block.index());
  // The first step is taken unchecked: the caller must have made sure that this cell is free.
  Cell to = block + way;
  while (blocks.ice[from] && isFree(ground, blocks, to + way)) to = to + way;
  // An icy block has its bit in both sets, and both must move together.
  for (Cells* kind : {&blocks.solid, &blocks.ice}) {
    if (!(*kind)[from]) continue;
    kind->reset(from);
    kind->set(std::size_t(to.index()));
  }
  return blocks;
}

Maps::Tiles withBlocks(Maps::Tiles ground, const Blocks& blocks) {
  for (std::size_t i = 0; i < ground.size(); ++i)
    if (blocks.solid[i]) ground[i] = blocks.ice[i] ? ICE_BLOCK : PUSH_BLOCK;
  return ground;
}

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
      // Marked when queued, not when visited, so no cell enters the list twice.
      reached.set(std::size_t(next.index()));
      todo.push_back(next);
    }
  }
  return reached;
}

std::vector<Push> solveBlocks(const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Blocks&, const Cells&)>& good) {
  Maps::Tiles ground = grid;  // without its blocks; below each of them is a PUSH_SPACE
  State first{{}, reachable(grid, from), -1, {}};
  for (std::size_t i = 0; i < grid.size(); ++i) {
    if (grid[i] != PUSH_BLOCK && grid[i] != ICE_BLOCK) continue;
    first.blocks.solid.set(i);
    if (grid[i] == ICE_BLOCK) first.blocks.ice.set(i);
    ground[i] = PUSH_SPACE;
  }
  std::deque<State> states{first};
  std::unordered_set<std::string> known{nameOf(first)};
  for (std::size_t at = 0; at < states.size() && states.size() < PATIENCE; ++at) {
    const State now = states[at];
    for (std::size_t i = 0; i < grid.size(); ++i) {
      if (!now.blocks.solid[i]) continue;
      for (auto* side : SIDES) {
        // With a way of (1, 0), a block at (5, 3) is pushed from (4, 3) towards (6, 3).
        const Cell way = stepTo(*side), block = Cell::at(int(i)), stand{block.x - way.x, block.y - way.y};
        if (!holds(now.reached, stand) || !isFree(ground, now.blocks, block + way)) continue;
        State next{pushed(ground, now.blocks, block, way), {}, int(at), {stand, block, *side}};
        next.reached = reachable(withBlocks(ground, next.blocks), stand);
        if (!known.insert(nameOf(next)).second) continue;
        states.push_back(next);
        if (good(next.blocks, next.reached)) return pushesTo(states);
      }
    }
  }
  return {};
}

}  // namespace pilot
