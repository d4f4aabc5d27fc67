#include "pilot/wanderer.h"

#include <algorithm>
#include <queue>
#include <sstream>

#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "pilot/auto_player.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/goods.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/npcs.h"

namespace pilot {
namespace {

constexpr int CELLS = COLUMNS * ROWS;
constexpr int CROSSING = 119;  // where the slime cats meet
constexpr int UNKNOWN = 30;    // extra steps that it walks for a known goal before it enters an unseen screen
constexpr int FIGHT = 1000;    // extra steps that it walks to avoid a foe while it goes straight on
// Screens without paw prints that the story needs: the candle, batteries, the leafy boots, an orb, and the end.
constexpr int NEEDED[] = {39, 59, 62, 65, 67, 69, 88, 118, 97};
const std::string* const SIDES[] = {&LEFT, &RIGHT, &UP, &DOWN};

int placeOf(int screen, Cell cell) { return screen * CELLS + cell.index(); }
int screenOf(int place) { return place / CELLS; }
Cell cellOf(int place) { return Cell::at(place % CELLS); }

bool have(const char* item) { return Items::find(item)->quantity > 0; }

bool inMaze(const MapScreen& screen) { return screen.place == Cell{0, 0}; }

// The place to which this slime cat leads.
int byCat(int screen, int number) {
  for (auto& [frame, there] : Screens::all())
    if ((frame == CROSSING) != (screen == CROSSING))
      for (auto& thing : there.things)
        if (thing.kind == "cat" && thing.number == number) return placeOf(frame, {thing.whole(1), thing.whole(2)});
  return 0;
}

bool leadsOut(const Cells& reached) {
  for (int i = 0; i < CELLS; ++i)
    if (const Cell cell = Cell::at(i); reached[std::size_t(i)])
      if (!cell.x || !cell.y || cell.x == COLUMNS - 1 || cell.y == ROWS - 1) return true;
  return false;
}

std::string sideTo(Cell from, Cell to) {
  for (auto* side : SIDES)
    if (from + stepTo(*side) == to) return *side;
  return {};
}

int steps(Cell from, Cell to) { return std::abs(from.x - to.x) + std::abs(from.y - to.y); }

// False if one enters the screen here against the direction of its paw prints.
bool followsPrints(const MapScreen& screen, Cell entry) {
  return screen.trail.empty() || steps(screen.trail.front(), entry) <= 5;
}

// Whether a thing is worth a fight while the party goes straight on: it opens ways, or the story needs it.
bool isNeeded(const MapScreen& screen, const MapScreen::Thing& thing) {
  if (thing.kind == "torch" || thing.kind == "ped" || thing.kind == "rock" || screen.catGods) return true;
  if (thing.kind != "chest") return false;
  const std::string chest = std::to_string(screen.frame) + '.' + thing.name();
  const Goods& goods = contentsOf(chest);
  return std::any_of(goods.begin(), goods.end(), [](const Good& good) {
    return good.item && std::count(Items::KEY_LIST.begin(), Items::KEY_LIST.end(), good.item);
  });
}

int partyLevel() {
  double sum = 0;
  for (const Player* hero : Game::party) sum += hero->level;
  return int(sum / double(std::max<std::size_t>(1, Game::party.size())));
}

bool isHurt() {
  return std::any_of(Game::party.begin(), Game::party.end(),
                     [](const Player* hero) { return hero->getHpPercent() < 50; });
}

}  // namespace

void Wanderer::news(const std::string& what, const std::string& about) {
  if (onNews) onNews(what, about);
}

bool Wanderer::goesStraight() const { return straight && partyLevel() >= wantedLevel; }

// ---------------------------------------------------------------- what it knows

// The screen beyond this side, or 0 if there is no way.
int Wanderer::beside(int screen, const std::string& side) const {
  const MapScreen* here = Screens::find(screen);
  if (!here || (inMaze(*here) && side != DOWN && (side != RIGHT || !have("bluescroll")))) return 0;
  const int next = Screens::at(here->place + stepTo(side));
  const MapScreen* there = Screens::find(next);
  const bool aside = there && there->trail.empty() && !std::count(std::begin(NEEDED), std::end(NEEDED), next);
  return goesStraight() && aside && !seen.count(next) ? 0 : next;
}

void Wanderer::look() {
  Maps& field = *Game::maps;
  const bool first = !seen.count(field.screenNo());
  Sight& sight = seen[field.screenNo()];
  sight.grid = field.grid;
  sight.things.clear();
  for (auto& link : field.objectData)
    if (link) sight.things.emplace_back(&link->plan, link->cell);
  if (first) news("enters", field.screen->name);
}

int Wanderer::strength(int screen, int foe) const {
  int most = 0;
  const MapScreen& there = *Screens::find(screen);
  if (foe == there.endless) return 99;
  if (auto battle = there.battles.find(foe); battle != there.battles.end())
    for (auto& wave : battle->second)
      for (auto& one : wave.foes) most = std::max(most, int(one.level));
  if (!there.arena.empty()) most += partyLevel() + 4;  // foes in arenas are as strong as the party
  auto lost = beatenBy.find({screen, foe});
  return most + (lost == beatenBy.end() ? 0 : 12 * lost->second);
}

// Whether `then` reaches something worth doing that `now` doesn't reach.
bool Wanderer::worthIt(int screen, const Cells& now, const Cells& then, int daring) const {
  const Sight& sight = seen.at(screen);
  auto near = [](const Cells& reached, Cell cell) {
    return std::any_of(std::begin(SIDES), std::end(SIDES), [&](auto* side) {
      const Cell stand = cell + stepTo(*side);
      return stand.inside() && reached[std::size_t(stand.index())];
    });
  };
  for (auto& [thing, cell] : sight.things) {
    if (thing->kind == "push" || thing->kind == "switch" || (thing->kind == "ped" && !thing->says("take"))) continue;
    if (goesStraight() && !isNeeded(*Screens::find(screen), *thing)) continue;
    if (!near(now, cell) && near(then, cell) && detour(sight, screen, *thing, cell, cell, daring)) return true;
  }
  for (int i = 0; i < CELLS; ++i)
    for (auto* side : SIDES) {
      const Cell next = Cell::at(i) + stepTo(*side);
      if (!then[std::size_t(i)] || now[std::size_t(i)] || next.inside()) continue;
      const int other = beside(screen, *side);
      auto there = trodden.find(other);
      const Cell arrival{(next.x + COLUMNS) % COLUMNS, (next.y + ROWS) % ROWS};
      if (other && (there == trodden.end() || !there->second[std::size_t(arrival.index())])) return true;
    }
  return false;
}

// The levers and pedestals to use on a screen, if that opens a way to anything new.
std::vector<Push> Wanderer::leversFrom(int screen, Cell stand, int daring) const {
  const Sight& sight = seen.at(screen);
  const Cells now = reachable(sight.grid, stand);
  return solveLevers(*Screens::find(screen), sight.grid, stand, [&](const Cells& then, bool dropped) {
    // A door that opens isn't worth another one that closes on something as good: that would go on for ever.
    return dropped || (worthIt(screen, now, then, daring) && !worthIt(screen, then, now, daring)) ||
           (!leadsOut(now) && leadsOut(then));
  });
}

// Whether the item on this pedestal can be taken: no door that closes then leads to anything still needed.
bool Wanderer::canTakeFrom(int screen, const Thing& pedestal, Cell stand, int daring) const {
  const Sight& sight = seen.at(screen);
  Maps::Tiles without = sight.grid;
  for (auto& barrier : Screens::find(screen)->things)
    for (auto& term : barrier.when.terms)
      if ((barrier.kind == "door" || barrier.kind == "spikes") && term.kind == Condition::Term::on &&
          term.first == pedestal.whole(0))
        without[std::size_t(barrier.cell.index())] = WALL;
  const Cells now = reachable(sight.grid, stand), then = reachable(without, stand);
  return !leadsOut(now & ~then) && !worthIt(screen, then, now, daring);
}

// Extra steps that make a thing less attractive than others. Nothing if it isn't worth going there at all.
std::optional<int> Wanderer::detour(const Sight& sight, int screen, const Thing& thing, Cell stand, Cell cell,
                                    int daring) const {
  const int tile = sight.grid[std::size_t(cell.index())];
  const bool fresh = !done.count({screen, thing.name()});
  if (hopeless.count(std::to_string(screen) + ' ' + thing.name())) return {};
  auto when = [](bool wanted, int steps = 0) { return wanted ? std::optional(steps) : std::nullopt; };
  switch (tile) {
    case CLOSED_CHEST:
      return when(!thing.says("secret"));
    case PERSON: {
      NPC* npc = NPCs::find(thing.word(0));
      return when(fresh || (npc && npc->sign() == "!"));
    }
    case FACED_SIGN:
    case SIGN_SPOT:
    case SCENE_SPOT:
    case ANIMAL:
      return when(fresh);
    case COUNTER: {
      auto after = moneyAfter.find(std::string(thing.word(0)));
      if (hungry && thing.word(0) == "FOOD_SHOP") return when(SaveData::money > 500);
      return when(after == moneyAfter.end() || SaveData::money > after->second * 2 + 200, 10);
    }
    case HELPER:
      return thing.kind == "cat" ? when(fresh && !goesStraight(), 20) : when(fresh || isHurt());
    case PEDESTAL:
      if (thing.says("take")) return when(Maps::on(thing.whole(0)));
      return when(!leversFrom(screen, stand, daring).empty() ||
                      (Maps::on(thing.whole(0)) && canTakeFrom(screen, thing, stand, daring)),
                  3);
    case SWITCH:
      return when(fresh || !leversFrom(screen, stand, daring).empty(), 3);
    case TORCH:
      return when(have("candle"));
    case TREE:
      return when(have("axe"));
    case ROCK:
      return when(have("hammer"));
    case LADDER:
      return when(have("stepladder"));
    case KEY_BLOCK:
      return when(have(std::string(thing.word(0)).c_str()));
    case FOE:
      if (goesStraight()) return when(fresh && Screens::find(screen)->catGods && !thing.says("returns"));
      return when(fresh && strength(screen, thing.number) <= partyLevel() + daring, 5);
    case PUSH_BLOCK:
    case ICE_BLOCK:
      return when(!Maps::blockData.count(screen), 3);
    default:
      return {};
  }
}

// Searches all screens seen so far. An edge that leads to an unseen one is a goal, too.
Wanderer::Goal Wanderer::nearest(int daring, std::vector<int>& way) const {
  Maps& field = *Game::maps;
  std::map<int, std::pair<int, int>> reached;  // place: distance, from where
  std::priority_queue<std::pair<int, int>, std::vector<std::pair<int, int>>, std::greater<>> todo;
  const int start = placeOf(field.screenNo(), field.player->cell);
  auto reach = [&](int place, int distance, int from) {
    auto [there, fresh] = reached.try_emplace(place, distance, from);
    if (!fresh && there->second.first <= distance) return;
    there->second = {distance, from};
    todo.emplace(distance, place);
  };
  reach(start, 0, -1);
  Goal best;
  while (!todo.empty() && todo.top().first < best.distance) {
    auto [distance, place] = todo.top();
    todo.pop();
    if (distance > reached[place].first) continue;
    const int screen = screenOf(place);
    const Cell cell = cellOf(place);
    trodden[screen].set(std::size_t(cell.index()));
    const Sight& sight = seen.at(screen);
    auto consider = [&](const Thing& thing, Cell there) {
      if (goesStraight() && distance >= FIGHT && !isNeeded(*Screens::find(screen), thing)) return;
      auto more = detour(sight, screen, thing, cell, there, daring);
      if (more && distance + *more < best.distance)
        best = {screen, cell, there, &thing, thing.name(), distance + *more};
    };
    for (auto& [thing, there] : sight.things) {
      const int tile = sight.grid[std::size_t(there.index())];
      const bool stoodOn = tile == SIGN_SPOT || tile == SCENE_SPOT;
      if (stoodOn ? there != cell : sideTo(cell, there).empty()) continue;
      consider(*thing, there);
      if (tile == HELPER && thing->kind == "cat")
        if (int to = byCat(screen, thing->number); to && seen.count(screenOf(to))) reach(to, distance + 30, place);
      // A foe that was beaten before and is back, in the way.
      if (tile == FOE && done.count({screen, thing->name()})) reach(placeOf(screen, there), distance + 40, place);
      else if (tile == FOE && goesStraight()) reach(placeOf(screen, there), distance + FIGHT, place);
    }
    for (auto* side : SIDES) {
      const Cell next = cell + stepTo(*side);
      if (next.inside()) {
        if (Maps::open(sight.grid, cell, *side)) reach(placeOf(screen, next), distance + 1, place);
        continue;
      }
      const int other = beside(screen, *side);
      if (!other) continue;
      const Cell arrival{(next.x + COLUMNS) % COLUMNS, (next.y + ROWS) % ROWS};
      if (seen.count(other)) reach(placeOf(other, arrival), distance + 2, place);
      else {
        const int more = UNKNOWN + (goesStraight() && !followsPrints(*Screens::find(other), arrival) ? 10 * FIGHT : 0);
        if (distance + more < best.distance) best = {screen, cell, next, nullptr, *side, distance + more};
      }
    }
  }
  way.clear();
  if (best.screen)
    for (int place = placeOf(best.screen, best.stand); place >= 0; place = reached[place].second)
      way.insert(way.begin(), place);
  return best;
}

// ---------------------------------------------------------------- what it does

bool Wanderer::goOn() {
  settle();
  if (!Game::maps) return false;
  prepare();
  look();
  if (goesStraight()) trodden.clear();  // while it practised, it may have closed doors behind which the story goes on
  if (partyLevel() > triedAt) {         // a stronger party may succeed
    tried.clear();
    hopeless.clear();
    triedAt = partyLevel();
  }
  std::vector<int> way;
  for (int daring = 2; daring < 30; ++daring) {
    Goal goal = nearest(daring, way);
    if (!goal.screen) continue;
    const std::string what = std::to_string(goal.screen) + ' ' + goal.what;
    news("wants", what);
    if (++tried[what] == 60) {
      puzzled.push_back("nothing came of " + what);
      hopeless.insert(what);
    }
    walk(way, goal, daring);
    return true;
  }
  if (goesStraight() || !straight) return false;
  wantedLevel = 0;  // no foe is left to practise on: tries again what beat it
  return goOn();
}

// Follows the way as far as this screen goes, or up to a foe.
void Wanderer::walk(const std::vector<int>& way, const Goal& goal, int daring) {
  const int here = Game::maps->screenNo();
  const Sight& sight = seen.at(here);
  std::size_t last = 0;
  while (last + 1 < way.size() && screenOf(way[last + 1]) == here &&
         !sideTo(cellOf(way[last]), cellOf(way[last + 1])).empty() &&
         sight.grid[std::size_t(cellOf(way[last + 1]).index())] != FOE)
    ++last;
  if (goesStraight() && !goal.thing && !Screens::find(here)->trail.empty() && fightBeside(way, last)) return;
  const Cell stand = cellOf(way[last]);
  if (last + 1 < way.size()) {
    goTo(way, last);
    return goOver(here, stand, way[last + 1]);
  }
  if (goal.thing) return actOn(goal, way, daring);
  goTo(way, last);
  if (inMaze(*Screens::find(here)) && goal.what != DOWN) return crossMaze();
  leave(stand, goal.what);
}

// Fights a foe that stands within two steps of the way, unless it was fought before. False if there is none.
bool Wanderer::fightBeside(const std::vector<int>& way, std::size_t last) {
  const int here = Game::maps->screenNo();
  const Sight& sight = seen.at(here);
  const Cells within = reachable(sight.grid, Game::maps->player->cell);
  auto isNear = [&](Cell cell) {
    return std::any_of(way.begin(), way.begin() + long(last) + 1,
                       [&](int place) { return steps(cellOf(place), cell) <= 2; });
  };
  for (auto& [thing, cell] : sight.things) {
    const bool fought = done.count({here, thing->name()}) || beatenBy.count({here, thing->number});
    if (sight.grid[std::size_t(cell.index())] != FOE || fought || !isNear(cell)) continue;
    for (auto* side : SIDES) {
      const Cell stand = cell + stepTo(*side);
      if (!stand.inside() || !within[std::size_t(stand.index())]) continue;
      const int before = wantedLevel;
      goTo(stand);
      use(cell, sideTo(stand, cell));
      if (Maps::mark(Maps::foeData, here, thing->number)) done.insert({here, thing->name()});
      wantedLevel = before;  // a foe that it can pass is no reason to practise
      return true;
    }
  }
  return false;
}

// To the next place of the way, which isn't simply beside the hero: by a slime cat, past a foe, or over the edge.
void Wanderer::goOver(int screen, Cell stand, int next) {
  for (auto& [thing, cell] : seen.at(screen).things)
    if (thing->kind == "cat" && !sideTo(stand, cell).empty() && byCat(screen, thing->number) == next)
      return use(cell, sideTo(stand, cell));
  if (screenOf(next) == screen) return use(cellOf(next), sideTo(stand, cellOf(next)));
  for (auto* side : SIDES)
    if (!(stand + stepTo(*side)).inside() && beside(screen, *side) == screenOf(next)) return leave(stand, *side);
}

// Goes to the thing at the end of the way and does what it is there for.
void Wanderer::actOn(const Goal& goal, const std::vector<int>& way, int daring) {
  const int here = Game::maps->screenNo();
  const int tile = seen.at(here).grid[std::size_t(goal.cell.index())];
  if (tile == PUSH_BLOCK || tile == ICE_BLOCK) {
    if (!pushBlocks()) hopeless.insert(std::to_string(here) + ' ' + goal.what);
    return;
  }
  // People are pressed from afar: the cell beside them may be hidden behind somebody else.
  const bool fromAfar = tile == PERSON && !Options::keyboard && Game::maps->seenAt(goal.cell) == PERSON;
  if (!fromAfar) goTo(way, way.size() - 1);
  const Maps* field = Game::maps.get();
  const bool arrived = field && field->screenNo() == here && (fromAfar || field->player->cell == goal.stand);
  if (!arrived) return;
  if (tile == SWITCH || tile == PEDESTAL)
    if (auto pushes = leversFrom(here, goal.stand, daring); !pushes.empty()) {
      push(pushes);
      done.insert({here, goal.what});
      return;
    }
  if (tile == SIGN_SPOT) use(goal.cell, UP);
  else if (tile != SCENE_SPOT) use(goal.cell, sideTo(goal.stand, goal.cell));
  if (fromAfar && (!Game::maps || Game::maps->player->facedCell() != goal.cell)) return;
  if (tile == KEY_BLOCK) tick(30);  // what it blocked appears only after a moment
  if (tile == FOE && !Maps::mark(Maps::foeData, here, goal.thing->number)) return;
  done.insert({here, goal.what});
  if (tile == COUNTER) shop(std::string(goal.thing->word(0)));
}

void Wanderer::key(const std::string& key, int ticks) { pilot.run("key " + key + ' ' + std::to_string(ticks)); }

// With pointer or keys, whichever the options say.
void Wanderer::goTo(const std::vector<int>& way, std::size_t last) {
  Maps& field = *Game::maps;
  const int here = field.screenNo();
  if (!Options::keyboard) {
    const Cell to = cellOf(way[last]);
    const bool border = !to.x || !to.y || to.x == COLUMNS - 1 || to.y == ROWS - 1;
    // What lies under a roof can be pressed only from inside.
    for (std::size_t i = 1; i < last; ++i)
      if (const Cell door = cellOf(way[i]); field.tileAt(door) == CAVE_ENTRANCE) {
        pilot.run("walk " + std::to_string(door.x) + ' ' + std::to_string(door.y));
        settle();
        if (Game::maps.get() != &field) return;
      }
    // A press on the border would lead out of the screen.
    if (last && !border) {
      pilot.run("walk " + std::to_string(to.x) + ' ' + std::to_string(to.y));
      settle();
    }
    return;
  }
  for (std::size_t i = 1; i <= last; ++i) {
    if (!Game::maps || Game::maps->screenNo() != here || Game::maps->player->cell != cellOf(way[i - 1])) return;
    key(sideTo(cellOf(way[i - 1]), cellOf(way[i])), 2);
    settle();
  }
}

// To any cell on this screen that can be reached.
void Wanderer::goTo(Cell to) {
  const Maps::Tiles grid = Game::maps->grid;
  std::map<int, int> from;
  std::queue<int> todo;
  todo.push(Game::maps->player->cell.index());
  from[todo.front()] = -1;
  while (!todo.empty() && !from.count(to.index())) {
    const int at = todo.front();
    todo.pop();
    for (auto* side : SIDES)
      if (Cell next = Cell::at(at) + stepTo(*side);
          next.inside() && Maps::open(grid, Cell::at(at), *side) && from.try_emplace(next.index(), at).second)
        todo.push(next.index());
  }
  if (!from.count(to.index())) return;
  std::vector<int> way;
  for (int at = to.index(); at >= 0; at = from[at])
    way.insert(way.begin(), placeOf(Game::maps->screenNo(), Cell::at(at)));
  goTo(way, way.size() - 1);
}

// Through the maze, as the blue scroll tells.
void Wanderer::crossMaze() {
  for (auto* side : {&UP, &LEFT, &UP, &RIGHT, &RIGHT}) {
    if (!Game::maps) return;
    const Cells reached = reachable(Game::maps->grid, Game::maps->player->cell);
    for (int i = 0; i < CELLS; ++i)
      if (reached[std::size_t(i)] && !(Cell::at(i) + stepTo(*side)).inside()) {
        goTo(Cell::at(i));
        leave(Cell::at(i), *side);
        break;
      }
  }
}

void Wanderer::leave(Cell cell, const std::string& side) {
  if (!Game::maps) return;
  if (Options::keyboard) key(side, 2);
  else pilot.run("walk " + std::to_string(cell.x) + ' ' + std::to_string(cell.y));
  settle();
}

void Wanderer::use(Cell cell, const std::string& side) {
  if (!Game::maps) return;
  if (Options::keyboard) {
    key(side, 2);
    settle();
    key("space", 2);
  } else {
    pilot.run("walk " + std::to_string(cell.x) + ' ' + std::to_string(cell.y));
  }
  settle();
}

// Pushes blocks until all have reached their goals, or until there is a way to something new.
bool Wanderer::pushBlocks() {
  Maps& field = *Game::maps;
  const int here = field.screenNo();
  const Cells now = reachable(field.grid, field.player->cell);
  const auto pushes = solveBlocks(field.grid, field.player->cell, [&](const Blocks& blocks, const Cells& reached) {
    return (!field.blockPuzzle.empty() &&
            std::all_of(field.blockPuzzle.begin(), field.blockPuzzle.end(),
                        [&](Cell goal) { return blocks.solid[std::size_t(goal.index())]; })) ||
           worthIt(here, now, reached, 2);
  });
  push(pushes);
  return !pushes.empty();
}

// Pushes blocks and uses levers, in this order.
void Wanderer::push(const std::vector<Push>& pushes) {
  const int here = Game::maps->screenNo();
  for (auto& push : pushes) {
    if (!Game::maps || Game::maps->screenNo() != here) return;
    goTo(push.stand);
    use(push.block, push.side);
  }
}

// ---------------------------------------------------------------- menus and shops

// Presses things on the open page, in this order. False if one isn't there.
bool Wanderer::press(std::initializer_list<std::string> things) {
  for (auto& thing : things) {
    if (Game::maps && Game::maps->menu.shows(thing)) continue;  // another press would close it
    if (pilot.run("press " + thing)) continue;
    puzzled.push_back(pilot.error.substr(0, 300));
    return false;
  }
  return true;
}

// Puts on the best equipment, forges it, learns skills, and eats boosters.
void Wanderer::prepare() {
  for (Player* hero : Game::party) {
    const std::string number = std::to_string(hero->playerNo), who = "playerSelect.p" + number;
    for (int slot = 1; slot <= 6; ++slot) {
      const std::string place = std::to_string(slot), list = slot > 3 ? "equipList2." : "equipList.";
      if (Equip* piece = betterPiece(*hero, slot, isFree);
          piece && !press({"equips", who, "slot" + place, list + std::string(piece->key)}))
        return;
      Equip* worn = hero->slot(slot);
      while (worn && worn->improvable()) {
        const int level = worn->level;
        if (!press({"equips", who, "f" + place, "upgrade"}) || worn->level == level) return;
      }
    }
    for (Wish wish = nextSkill(*hero); wish.skill; wish = nextSkill(*hero)) {
      const int level = wish.skill->level;
      const std::string page = wish.shared ? "page.p2" : "page.p1", skill = "skills." + std::string(wish.skill->key);
      if (!press({"skills", who, page, skill, "learn"}) || wish.skill->level == level) return;
    }
    for (Item* food : Items::STAT_LIST)
      if (food && food->quantity &&
          !press({"items", "itemsSelect.p1", "content." + std::string(food->key), "content.p" + number}))
        return;
  }
  if (!Game::maps->menu.currentMenu.empty()) key("escape", 1);
}

// Buys equipment first, then food.
void Wanderer::shop(const std::string& wares) {
  const std::vector<Equip*>* racks[] = {&Equips::EQUIP_SHOP_1, &Equips::EQUIP_SHOP_2, &Equips::EQUIP_SHOP_3};
  news("shops", wares);
  if (wares.starts_with("EQUIP") && press({"page.buy"})) {
    auto& rack = *racks[std::size_t(wares.back() - '1')];
    auto there = [&](const Equip& piece) {
      return !piece.owned && piece.cost <= SaveData::money && std::count(rack.begin(), rack.end(), &piece);
    };
    for (Player* hero : Game::party)
      for (int slot = 1; slot <= 6; ++slot)
        if (Equip* piece = betterPiece(*hero, slot, there);
            piece && !press({"shelf." + std::string(piece->key), "buyItem"}))
          return;
  } else if (wares == "FOOD_SHOP" && press({"page.buy"})) {
    for (Item* food : Items::FOOD_SHOP)
      while (food->quantity < 3 && food->cost * 3 < SaveData::money)
        if (!press({"shelf." + std::string(food->key), "buyItem"})) return;
    hungry = false;
  }
  moneyAfter[wares] = SaveData::money;
  if (stage::root().find("back")) press({"back"});  // from the list to the counter
  press({"exit"});
}

void Wanderer::choose(const std::string& option) {
  press({"options", "optionsPage." + option});
  news("chooses", option);
  key("escape", 1);
}

bool Wanderer::save(int slot) {
  const std::string place = "slot" + std::to_string(slot);
  if (!press({"save", place})) return false;
  if (stage::root().find("question")) press({"question.yes"});
  tick(2);
  news("saves");
  return true;
}

// ---------------------------------------------------------------- notes

std::string Wanderer::notes() const {
  std::ostringstream out;
  for (auto& [screen, sight] : seen) {
    out << "screen " << screen;
    for (int tile : sight.grid) out << ' ' << tile;
    for (auto& [thing, cell] : sight.things) out << ' ' << thing->name() << ' ' << cell.index();
    out << '\n';
  }
  for (auto& [screen, what] : done) out << "done " << screen << ' ' << what << '\n';
  for (auto& [shop, money] : moneyAfter) out << "shop " << money << ' ' << shop << '\n';
  return out.str();
}

void Wanderer::remember(const std::string& notes) {
  seen.clear();
  done.clear();
  moneyAfter.clear();
  trodden.clear();
  tried.clear();
  std::istringstream lines(notes);
  for (std::string line; std::getline(lines, line);) {
    std::istringstream in(line);
    std::string what, name;
    int number = 0, cell = 0;
    in >> what >> number;
    if (what == "screen") {
      Sight& sight = seen[number];
      for (int& tile : sight.grid) in >> tile;
      while (in >> name >> cell)
        for (auto& thing : Screens::find(number)->things)
          if (thing.name() == name &&
              (thing.kind != "scene" || thing.cell == Cell::at(cell)))  // a scene has many cells
            sight.things.emplace_back(&thing, Cell::at(cell));
    } else if (in >> name) {
      if (what == "done") done.insert({number, name});
      else moneyAfter[name] = number;
    }
  }
}

// ---------------------------------------------------------------- what happens meanwhile

void Wanderer::settle() {
  for (int calm = 0, most = 30 * 3600; calm < 3 && most; --most) {
    if (Game::mode == Game::BATTLE) {
      const BattleMenu* menu = Battle::menu.get();
      if (!fighting && menu && menu->turnStarted) {
        fighting = true;
        ++fights;
        level = partyLevel();
        news("fights", std::to_string(Game::mapNo) + " foe" + std::to_string(Game::battleNo) + " at level " +
                           std::to_string(level));
      }
      if (hasWon()) news("wins");
      calm = 0;
      tick();
      continue;
    }
    if (std::exchange(fighting, false) && !Game::win) {
      ++lost;
      ++beatenBy[{Game::mapNo, Game::battleNo}];
      hungry = true;
      wantedLevel = level + 1;
    }
    if (Game::mode == Game::MAIN_MENU) return;
    Maps* field = Game::maps.get();
    const bool free = field && field->player && !field->busy && !field->player->busy && field->player->cell.inside();
    if (field && field->menu.isTalking()) {
      read();
      calm = 0;
    } else {
      calm = free ? calm + 1 : 0;
      tick();
    }
  }
  if (Maps* field = Game::maps.get(); field && field->menu.showsTreasure()) {
    tick(10);
    news("finds");
    tick(45);
    pilot.run("press treasurebox.close");
  }
}

// Closes speech after the time that it takes to read it.
void Wanderer::read() {
  const std::string words = Game::maps->menu.said();
  tick(12);
  news("says", words);
  tick(int(words.size() * 1.4));
  if (Options::keyboard) key("space", 1);
  else pilot.run("press mapMenu.textbox");
}

}  // namespace pilot
