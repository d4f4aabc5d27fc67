#include "pilot/levers.h"

#include <algorithm>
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

}  // namespace

std::vector<Push> solveLevers(const MapScreen& screen, const Maps::Tiles& grid, Cell from,
                              const std::function<bool(const Cells&, bool)>& good) {
  std::vector<Lever> levers;
  State first;
  for (auto& thing : screen.things) {
    const bool pedestal = thing.kind == "ped" && !thing.says("take");
    if (!pedestal && thing.kind != "switch") continue;
    levers.push_back({thing.whole(0), thing.cell, pedestal ? Items::find(thing.word(1)) : nullptr});
    if (levers.back().item) first.spare = levers.back().item->quantity;  // all pedestals of a screen take the same item
    if (Maps::on(thing.whole(0))) first.on |= 1u << (levers.size() - 1);
  }
  auto isOn = [&](const State& state, int id) {
    for (std::size_t i = 0; i < levers.size(); ++i)
      if (levers[i].id == id) return (state.on >> i & 1) != 0;
    return Maps::on(id);
  };
  // Only for conditions that levers alone decide (see byLevers), not for those on torches or blocks.
  auto holds = [&](const State& state, const Condition& when) {
    using Term = Condition::Term;
    return std::all_of(when.terms.begin(), when.terms.end(), [&](const Term& term) {
      if (term.kind == Term::either) return isOn(state, term.first) != isOn(state, term.second);
      return isOn(state, term.first) == (term.kind == Term::on);
    });
  };
  auto byLevers = [](const Thing& thing) {
    using Term = Condition::Term;
    return thing.when.given && !thing.when.asks(Term::lit) && !thing.when.asks(Term::solved);
  };
  auto look = [&](State& state, Cell stand) {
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
  };

  look(first, from);
  std::deque<State> states{first};
  std::set<std::pair<unsigned, std::string>> known{{first.on, first.reached.to_string()}};
  for (std::size_t at = 0; at < states.size(); ++at)
    for (std::size_t i = 0; i < levers.size() * 4; ++i) {
      State next = states[at];
      const Lever& lever = levers[i / 4];
      const std::string& side = *std::array{&LEFT, &RIGHT, &UP, &DOWN}[i % 4];
      const Cell way = stepTo(side), stand{lever.cell.x - way.x, lever.cell.y - way.y};
      const bool on = next.on >> i / 4 & 1;
      if (!stand.inside() || !next.reached[std::size_t(stand.index())] || (lever.item && !on && !next.spare)) continue;
      next.on ^= 1u << i / 4;
      next.before = int(at);
      next.push = {stand, lever.cell, side};
      if (lever.item) next.spare += on ? 1 : -1;
      const bool dropped = look(next, stand);
      if (!known.emplace(next.on, next.reached.to_string()).second) continue;
      states.push_back(next);
      if (good(next.reached, dropped)) return pushesTo(states);
    }
  return {};
}

}  // namespace pilot
