/*
 * Searches breadth first over the settings of the levers and pedestals on one screen, to find the
 * fewest uses that reach a state accepted by `good`. Room reads the starting state from the game,
 * and for each later state works out which doors and spikes are open and what the hero can then
 * reach. Nothing in the game is changed: a setting lives only in the bits of a State.
 */
#include "pilot/levers.h"

#include <algorithm>
#include <array>
#include <deque>
#include <set>

#include "data/items.h"

namespace pilot {
namespace {

using Thing = MapScreen::Thing;

struct Lever {
  int id;
  Cell cell;
  const Item* item;  // the item that a pedestal takes; null for a lever
};

struct State {
  unsigned on = 0;  // one bit for each lever
  int spare = 0;    // such items that the party holds
  Cells reached;
  int before = -1;
  Push push;
};

// A screen whose levers are tried out.
class Room {
 public:
  // Keeps references, so the screen and the grid must outlive the room. A pedestal that says
  // "take" isn't counted as a lever.
  Room(const MapScreen& screen, const Maps::Tiles& grid) : screen(screen), grid(grid) {
    for (auto& thing : screen.things) {
      const bool pedestal = thing.kind == "ped" && !thing.says("take");
      if (pedestal || thing.kind == "switch")
        levers.push_back({thing.whole(0), thing.cell, pedestal ? Items::find(thing.word(1)) : nullptr});
    }
  }

  State now(Cell stand) const {
    State state;
    for (std::size_t i = 0; i < levers.size(); ++i) {
      if (levers[i].item) state.spare = levers[i].item->quantity;  // all pedestals of a screen take the same item
      // Bit i belongs to levers[i], which leaves room for 32 levers where unsigned has 32 bits.
      if (Maps::on(levers[i].id)) state.on |= 1u << i;
    }
    look(state, stand);
    return state;
  }

  // Notes which cells can be reached from here. True if a hidden chest would fall.
  bool look(State& state, Cell stand) const {
    Maps::Tiles then = grid;
    bool dropped = false;
    for (auto& thing : screen.things) {
      if (!byLevers(thing)) continue;
      if (thing.kind == "door" || thing.kind == "spikes")
        then[std::size_t(thing.cell.index())] = holds(state, thing.when) ? FREE : WALL;
      else if (thing.kind == "chest" && !Maps::mark(Maps::chestData, screen.frame, thing.number))
        dropped |= holds(state, thing.when);
    }
    state.reached = reachable(then, stand);
    return dropped;
  }

  std::vector<Lever> levers;

 private:
  using Term = Condition::Term;
  // Whether levers alone decide the condition of this thing, not torches or blocks.
  static bool byLevers(const Thing& thing) {
    // Things that also depend on torches or blocks stay as the grid shows them.
    return thing.when.given && !thing.when.asks(Term::lit) && !thing.when.asks(Term::solved);
  }
  bool isOn(const State& state, int id) const {
    for (std::size_t i = 0; i < levers.size(); ++i)
      if (levers[i].id == id) return (state.on >> i & 1) != 0;
    // An id without a lever on this screen keeps its value from the game throughout the search.
    return Maps::on(id);
  }
  bool holds(const State& state, const Condition& when) const {
    // Every term must hold. `either` wants exactly one of its two levers on, not both.
    return std::all_of(when.terms.begin(), when.terms.end(), [&](const Term& term) {
      if (term.kind == Term::either) return isOn(state, term.first) != isOn(state, term.second);
      return isOn(state, term.first) == (term.kind == Term::on);
    });
  }

  const MapScreen& screen;
  const Maps::Tiles& grid;
};

}  // namespace

std::vector<Push> solveLevers(const MapScreen& screen, const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Cells&, bool)>& good) {
  const Room room(screen, grid);
  const State first = room.now(from);
  std::deque<State> states{first};
  // The spare items needn't be in the key, as they follow from the bits: each pedestal filled
  // takes one and each one emptied gives one back.
  std::set<std::pair<unsigned, std::string>> known{{first.on, first.reached.to_string()}};
  for (std::size_t at = 0; at < states.size(); ++at)
    for (std::size_t i = 0; i < room.levers.size() * 4; ++i) {
      // One index covers lever and side: i = 6 is lever 1 with side 2, UP.
      State next = states[at];
      const Lever& lever = room.levers[i / 4];
      const std::string& side = *std::array{&LEFT, &RIGHT, &UP, &DOWN}[i % 4];
      const Cell way = stepTo(side), stand{lever.cell.x - way.x, lever.cell.y - way.y};
      const bool on = next.on >> i / 4 & 1;
      // Filling a pedestal needs a spare item; emptying it or moving a lever doesn't.
      if (!stand.inside() || !next.reached[std::size_t(stand.index())] || (lever.item && !on && !next.spare)) continue;
      next.on ^= 1u << i / 4;
      next.before = int(at);
      next.push = {stand, lever.cell, side};
      if (lever.item) next.spare += on ? 1 : -1;
      const bool dropped = room.look(next, stand);
      if (!known.emplace(next.on, next.reached.to_string()).second) continue;
      states.push_back(next);
      if (good(next.reached, dropped)) return pushesTo(states);
    }
  // Without a limit on states the loop still ends, since settings and reaches are finite and none
  // is queued twice.
  return {};
}

}  // namespace pilot
