// Checks the screens of the world for tools/check.cpp: ways that end at a wall, things out of reach, unknown names.
#pragma once
#include <algorithm>
#include <set>
#include <string>

#include "data/items.h"
#include "data/lists.h"
#include "data/texts.h"
#include "world/dialogue.h"
#include "world/goods.h"
#include "world/map_data.h"
#include "world/npcs.h"
#include "world/screen.h"

// Checks one map screen while it is being constructed, so a temporary is enough; it keeps nothing
// but a reference to the screen. Problems are pinned to the row or line of data they come from.
// The checks don't depend on each other, but they look up neighbours, switches and landings
// through Screens and MapData, so the whole world has to be loaded before the first screen is
// checked.
class ScreenCheck {
 public:
  explicit ScreenCheck(const MapScreen& screen) : screen(screen) {
    // When two screens share a place, at() can give only one of them, so the other finds a frame
    // that isn't its own.
    if (int other = Screens::at(screen.place); other != screen.frame)
      screen.row(0).wrong("screen " + std::to_string(other) + " has the same place in the world");
    for (auto& side : {LEFT, RIGHT, UP, DOWN}) way(side);
    reach();
    sight();
    for (auto& thing : screen.things) {
      names(thing);
      switches(thing.when, thing.line);
    }
    for (auto* deeds : {&screen.solved, &screen.lit, &screen.switched}) switches(deeds->when, deeds->line);
    for (auto& scene : screen.scenes)
      if (!Dialogue::has(scene.dialogue)) scene.line.wrong("there is no scene " + scene.dialogue + " in scenes.txt");
  }

 private:
  const MapScreen& screen;

  // Open cells at the edge lead to open ones of the neighbour, and the header says where: "left: 90 row 6".
  void way(const std::string& side) const {
    auto* next = Screens::find(Screens::at(screen.place + stepTo(side)));
    if (!next && screen.place == Cell{0, 0}) next = &screen;  // the maze leads back to its other side
    const bool upright = side == LEFT || side == RIGHT;
    const int length = upright ? ROWS : COLUMNS;
    auto edge = [&](const std::string& of, int i) {
      return upright ? Cell{of == LEFT ? 0 : COLUMNS - 1, i} : Cell{i, of == UP ? 0 : ROWS - 1};
    };
    std::string cells;  // "3-4, 7"
    // Gathers runs of open cells. The inner loop moves i past a run, and the outer one then skips
    // the closed cell that ended it. With 3, 4 and 7 open, first is 3 and i stops at 5, which
    // gives "3-4"; the next run adds ", 7". A closed cell leaves i at first and adds nothing.
    for (int i = 0; i < length; ++i) {
      const int first = i;
      for (; i < length && !screen.blocks(edge(side, i)); ++i)
        if (Cell cell = edge(side, i); !next || next->blocks(edge(opposite(side), i)))
          screen.row(cell.y).wrong(
              "column " + std::to_string(cell.x) + " leads " + side + " " +
              (next ? "into a wall of screen " + std::to_string(next->frame) : "out of the world"));
      if (i > first) cells += (cells.empty() ? "" : ", ") + std::to_string(first);
      if (i > first + 1) cells += "-" + std::to_string(i - 1);
    }
    // Each open cell has already been reported as leading out of the world, so the header isn't
    // compared too.
    if (!next && !cells.empty()) return;
    auto said = std::find_if(screen.ways.begin(), screen.ways.end(),
                             [&](auto& line) { return line.text.starts_with(side + ":"); });
    const bool one = cells.find_first_of("-,") == cells.npos;
    // With screen 90 on the left, a single open cell gives "left: 90 row 6", several give "left:
    // 90 rows 3-4, 7".
    const std::string is =
        side + ": " + std::to_string(next ? next->frame : 0) + (upright ? " row" : " col") + (one ? " " : "s ") + cells;
    // A header line that is missing altogether is reported on the first row, as it has no line of
    // its own to point to.
    if (said == screen.ways.end() ? !cells.empty() : !said->text.starts_with(is))
      (said == screen.ways.end() ? screen.row(0) : *said)
          .wrong(cells.empty() ? "the layout is closed on that side" : "the layout says \"" + is + "\"");
  }

  // With all tools, keys and torches, and all foes beaten, everything has to be reachable.
  void reach() const {
    // Kinds that go on filling their cell. A thing that says "face" does so too, and a chest
    // unless it says "falls".
    static const std::set<std::string_view> lasting{"npc", "shop", "ped", "switch", "torch", "bunny", "animal", "cat"};
    std::set<Cell> closed;  // cells that never open
    std::vector<Cell> todo;
    for (auto& thing : screen.things) {
      if (lasting.count(thing.kind) || thing.says("face") || (thing.kind == "chest" && !thing.says("falls")))
        closed.insert(thing.cell);
      if (thing.kind == "cat") todo.push_back({thing.whole(1), thing.whole(2)});
    }
    auto free = [&](Cell cell) { return !screen.blocks(cell) && !closed.count(cell); };
    // The search starts from every free cell on the rim, since the way in may be on any side; a
    // cat's words 1 and 2 have added another start cell.
    for (int i = 0; i < COLUMNS * ROWS; ++i)
      if (Cell cell = Cell::at(i); free(cell))
        for (auto& side : {LEFT, RIGHT, UP, DOWN})
          if (!(cell + stepTo(side)).inside()) todo.push_back(cell);
    // stood holds the cells one can stand on, touched also their neighbours. A closed chest is
    // never stood on, so it counts as reached when a cell beside it is.
    std::set<Cell> stood(todo.begin(), todo.end()), touched = stood;
    while (!todo.empty()) {
      const Cell cell = todo.back();
      todo.pop_back();
      for (auto& side : {LEFT, RIGHT, UP, DOWN}) {
        const Cell next = cell + stepTo(side);
        touched.insert(next);
        // inside() has to come first, so that blocks() isn't asked about cells beyond the rim.
        // insert() tells whether the cell is new, which keeps the search from going round for
        // ever.
        if (next.inside() && free(next) && stood.insert(next).second) todo.push_back(next);
      }
    }
    for (auto& thing : screen.things) {
      const bool behindCounter = thing.kind == "npc" && thing.word(0).find("shop") != std::string_view::npos;
      if (!touched.count(thing.cell) && !behindCounter) thing.line.wrong("nobody gets to " + thing.name());
    }
  }

  // People must not hide what has to be found, and a trail must lie on cells that can be walked on.
  void sight() const {
    static const std::set<std::string_view> sought{"torch", "chest", "ped", "switch"};
    for (auto& person : screen.things)
      for (auto& thing : screen.things)
        if (person.kind == "npc" && sought.count(thing.kind) && thing.cell + stepTo(DOWN) == person.cell)
          person.line.wrong(std::string(person.word(0)) + " hides " + thing.name());
    // A cell outside the screen has no row to report on, so the nearest row takes the message.
    for (Cell cell : screen.trail)
      if (!cell.inside() || screen.blocks(cell))
        screen.row(std::clamp(cell.y, 0, ROWS - 1))
            .wrong("the trail leads into a wall at " + std::to_string(cell.x) + ' ' + std::to_string(cell.y));
    for (auto& [foe, cell] : screen.asleep)
      if (!screen.battles.count(foe)) screen.row(0).wrong("no foe " + std::to_string(foe) + " could sleep here");
  }

  // A condition may ask only for switches that something in the world turns.
  static void switches(const Condition& when, const data::Piece& line) {
    // Built once, at the first call, from all screens, because a condition here may wait for a
    // switch on another screen. Besides switches and peds, the solved, lit and switched deeds of a
    // screen turn them.
    static const std::set<int> turned = [] {
      std::set<int> all;
      for (auto& [number, screen] : Screens::all()) {
        for (auto& thing : screen.things)
          if (thing.kind == "switch" || thing.kind == "ped") all.insert(thing.whole(0));
        for (auto* deeds : {&screen.solved, &screen.lit, &screen.switched})
          all.insert(deeds->switches.begin(), deeds->switches.end());
      }
      return all;
    }();
    // A term holds two ids; 0 stands for none and is passed over.
    for (auto& term : when.terms)
      for (int id : {term.first, term.second})
        if (id && !turned.count(id)) line.wrong("nothing ever turns switch " + std::to_string(id));
  }

  // Every name in the line of a thing has to exist.
  void names(const MapScreen::Thing& thing) const {
    const std::string key(thing.word(0));
    auto needs = [&](bool there, const std::string& what) {
      if (!there) thing.line.wrong(what);
    };
    if (thing.kind == "npc") needs(NPCs::isKnown(key), "townsfolk.txt has nobody called " + key);
    if (thing.kind == "sign" && !hasText("sign." + key + ".1")) reportMissing("sign." + key + ".1", thing.line);
    if (thing.kind == "shop") needs(data::hasList(key), "lists.txt doesn't say what " + key + " sells");
    if (thing.kind == "key") Items::find(thing.words.at(0));
    // A ped's word 0 is the number of its switch, so the item comes after it.
    if (thing.kind == "ped") Items::find(thing.words.at(1));
    if (thing.kind == "cat")
      needs(MapData::landingOf(screen, thing.number).screen, "no other screen has a " + thing.name());
    if (thing.kind == "chest") {
      auto chest = std::to_string(screen.frame) + "." + thing.name();
      needs(!contentsOf(chest).empty(), "sources.tsv doesn't say what lies in " + chest);
    }
    if (thing.kind != "foe") return;
    auto& waves = MapData::battleOf(screen, thing.number);
    if (waves.empty())
      return thing.line.wrong("it has no battle: \"battle " + std::to_string(thing.number) + ": " + key + ":LEVEL\"");
    // Unseen foes and the endless one may have a battle without their own kind; for the others one
    // wave with that kind is enough.
    if (thing.says("unseen") || thing.number == screen.endless) return;
    needs(std::any_of(waves.begin(), waves.end(),
                      [&](auto& wave) {
                        return std::any_of(wave.foes.begin(), wave.foes.end(),
                                           [&](auto& foe) { return foe.kind == key; });
                      }),
          key + " isn't among the foes of its battle");
  }
};
