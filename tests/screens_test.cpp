// The screens as they stand in content/maps: whoever edits one is told what no longer fits.
#include <gtest/gtest.h>

#include <set>

#include "data/foe_kinds.h"
#include "data/texts.h"
#include "world/screen.h"

namespace {

// Map characters in this list are solid and all others can be walked on. Both walking tests below
// rely on it, so a new solid character has to be added here too.
bool blocks(char cell) { return std::string_view("#RTb~AHDWCBPSGMfx123456789").find(cell) != std::string_view::npos; }

struct Side {
  const char* name;
  Cell step;
};
constexpr Side SIDES[] = {{"left", {-1, 0}}, {"right", {1, 0}}, {"up", {0, -1}}, {"down", {0, 1}}};

bool inside(Cell cell) { return cell.x >= 0 && cell.y >= 0 && cell.x < COLUMNS && cell.y < ROWS; }
Cell plus(Cell a, Cell b) { return {a.x + b.x, a.y + b.y}; }

std::string where(const MapScreen& screen, Cell cell) {
  return "maps/" + std::to_string(screen.frame) + ".txt (" + std::to_string(cell.x) + ", " + std::to_string(cell.y) +
         ")";
}

// Cells where something stands for good, so that nobody leaves the screen there.
std::set<Cell> taken(const MapScreen& screen) {
  std::set<Cell> cells;
  // Foes, spikes and doors are left out, so an open border cell under one of them must still lead
  // somewhere.
  for (auto& thing : screen.things)
    if (thing.kind != "foe" && thing.kind != "spikes" && thing.kind != "door") cells.insert(thing.cell);
  return cells;
}

TEST(Screens, WaysMeetOnBothSides) {
  for (auto& [frame, screen] : Screens::all()) {
    auto things = taken(screen);
    for (int y = 0; y < ROWS; ++y)
      for (int x = 0; x < COLUMNS; ++x)
        for (auto& side : SIDES) {
          Cell cell{x, y}, next = plus(cell, side.step);
          // Only steps off the grid matter here. A corner cell is tried twice, once for each side
          // it touches.
          if (inside(next) || blocks(screen.at(cell)) || things.count(cell)) continue;
          auto* other = Screens::find(Screens::at(plus(screen.place, side.step)));
          if (!other && screen.place == Cell{0, 0}) other = &screen;  // the maze: one comes out on the other side
          // This has to be an ASSERT because other is dereferenced below. The check for walls is
          // an EXPECT, so one run lists all blocked crossings up to that point.
          ASSERT_TRUE(other) << where(screen, cell) << " leads " << side.name << " to nowhere";
          // The step wraps to the opposite edge: x = -1 becomes COLUMNS - 1, and x = COLUMNS
          // becomes 0. Adding COLUMNS first matters, since % of a negative number stays negative
          // in C++.
          Cell arrival{(next.x + COLUMNS) % COLUMNS, (next.y + ROWS) % ROWS};
          EXPECT_FALSE(blocks(other->at(arrival)))
              << where(screen, cell) << " leads into a wall of screen " << other->frame;
        }
  }
}

// With every tool, key and torch in hand, and all foes beaten, one gets everywhere.
TEST(Screens, EverythingCanBeReached) {
  for (auto& [frame, screen] : Screens::all()) {
    std::set<Cell> closed;  // what stays where it is
    std::vector<Cell> todo;
    for (auto& thing : screen.things) {
      static const std::set<std::string_view> lasting{"npc",   "shop",  "ped",    "switch",
                                                      "torch", "bunny", "animal", "cat"};
      // Whatever its kind, a thing with "face" closes its cell. A chest does so unless it "falls".
      if (lasting.count(thing.kind) || thing.says("face") || (thing.kind == "chest" && !thing.says("falls")))
        closed.insert(thing.cell);
      // Words 1 and 2 of a cat name a further cell to start from, besides the open border cells.
      if (thing.kind == "cat") todo.push_back({thing.whole(1), thing.whole(2)});
    }
    for (int y = 0; y < ROWS; ++y)
      for (int x = 0; x < COLUMNS; ++x) {
        bool border = !x || !y || x == COLUMNS - 1 || y == ROWS - 1;
        if (border && !blocks(screen.at({x, y})) && !closed.count({x, y})) todo.push_back({x, y});
      }
    // A cell in stood can be walked on; touched also holds the cells next to those. A chest on a
    // closed cell therefore counts as reached once somebody can stand beside it.
    std::set<Cell> stood(todo.begin(), todo.end()), touched = stood;
    while (!todo.empty()) {
      Cell cell = todo.back();
      todo.pop_back();
      for (auto& side : SIDES) {
        Cell next = plus(cell, side.step);
        if (!inside(next)) continue;
        touched.insert(next);
        // The insertion comes last and its result decides, so a cell enters the list once and the
        // loop ends.
        if (!blocks(screen.at(next)) && !closed.count(next) && stood.insert(next).second) todo.push_back(next);
      }
    }
    for (auto& thing : screen.things)
      if (thing.kind != "shop" && !thing.words.empty() && thing.word(0).find("shop") != std::string_view::npos)
        continue;  // behind the counter
      else EXPECT_TRUE(touched.count(thing.cell)) << where(screen, thing.cell) << ": nobody gets to " << thing.name();
  }
}

TEST(Screens, FoesOnTheMapStandInTheirBattles) {
  for (auto& [frame, screen] : Screens::all())
    for (auto& thing : screen.things) {
      // Foes that carry the screen's endless number are not looked up among its battles.
      if (thing.kind != "foe" || thing.number == screen.endless) continue;
      auto battle = screen.battles.find(thing.number);
      ASSERT_NE(battle, screen.battles.end()) << where(screen, thing.cell) << ": " << thing.name() << " has no battle";
      // An "unseen" foe passes from the start. For the others, one foe of the same kind in any
      // wave is enough.
      bool there = thing.says("unseen");
      for (auto& wave : battle->second)
        for (auto& foe : wave.foes) there |= foe.kind == thing.word(0);
      EXPECT_TRUE(there) << where(screen, thing.cell) << ": " << thing.word(0) << " isn't in its own battle";
    }
}

}  // namespace
