#include "world/screen.h"

#include <algorithm>
#include <deque>

#include "data/items.h"
#include "stage/content.h"
#include "stage/picture.h"
#include "state/events.h"
#include "world/screen_reader.h"

using data::Piece;

bool Condition::asks(Term::Kind kind) const {
  return std::any_of(terms.begin(), terms.end(), [&](const Term& term) { return term.kind == kind; });
}

bool Gate::opens() const {
  if (name.empty()) return true;
  if (Events::isKnown(name)) return Events::happened(name) != until;
  const Item* item = Items::find(name);
  return (item && item->quantity > 0) != until;
}

Texts MapScreen::title() const {
  Texts all = texts(name);
  for (std::string& one : all) one += "  " + std::to_string(place.x) + ", " + std::to_string(place.y);
  return all;
}

bool MapScreen::Thing::says(std::string_view word) const {
  return std::any_of(words.begin(), words.end(), [&](const Piece& one) { return one == word; });
}

int MapScreen::count(std::string_view kind) const {
  return int(std::count_if(things.begin(), things.end(), [&](const Thing& thing) { return thing.kind == kind; }));
}

char MapScreen::at(Cell cell) const { return cell.inside() ? rows[std::size_t(cell.y)][std::size_t(cell.x)] : ' '; }

std::vector<Cell> MapScreen::landmark(Cell cell) const {
  std::vector<Cell> cells{cell};
  for (std::size_t i = 0; i < cells.size(); ++i)
    for (auto& side : {LEFT, RIGHT, UP, DOWN}) {
      const Cell near = cells[i] + stepTo(side);
      const bool known = std::find(cells.begin(), cells.end(), near) != cells.end();
      if (at(near) == at(cell) && !known) cells.push_back(near);
    }
  return cells;
}

stage::Point footOf(const std::vector<Cell>& cells) {
  int from = COLUMNS, to = 0, foot = 0;
  for (Cell c : cells) {
    from = std::min(from, c.x);
    to = std::max(to, c.x);
    foot = std::max(foot, c.y);
  }
  return {(from + to + 1) * CELL_WIDTH / 2.0, double(foot * CELL_HEIGHT + FOOT)};
}

MapScreen::MapScreen(int number, std::string_view text, std::string_view file) : frame(number) {
  for (auto& row : rows) row.assign(COLUMNS, '.');
  readScreen(*this, text, file);
}

namespace Screens {
namespace {

struct World {
  std::map<int, MapScreen> screens;
  std::map<Cell, int> places;
  void add(MapScreen&& screen) {
    places[screen.place] = screen.frame;
    screens.insert_or_assign(screen.frame, std::move(screen));
  }
};

const World& game() {
  static const World* world = [] {
    auto* made = new World;
    static std::deque<std::string> names;  // pieces point into them
    for (auto& name : stage::contentIn("maps")) {
      if (!name.ends_with(".txt")) continue;
      made->add(MapScreen(std::atoi(name.c_str()), stage::content("maps/" + name), names.emplace_back("maps/" + name)));
    }
    return made;
  }();
  return *world;
}

World tests;

const World& world() { return tests.screens.empty() ? game() : tests; }

}  // namespace

const std::map<int, MapScreen>& all() { return world().screens; }

const MapScreen* find(int frame) {
  auto found = world().screens.find(frame);
  return found == world().screens.end() ? nullptr : &found->second;
}

int at(Cell place) {
  auto found = world().places.find(place);
  return found == world().places.end() ? 0 : found->second;
}

void put(int frame, const std::string& text) {
  static std::deque<std::string> texts;
  stage::finishDrawing();  // worker threads may still be painting the old ones
  tests.add(MapScreen(frame, texts.emplace_back(text), "a test"));
}
void clear() {
  stage::finishDrawing();
  tests = World();
}

}  // namespace Screens
