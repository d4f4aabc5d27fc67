// The part of Maps that leads the hero over a screen: keys, presses, and the ways that he finds.
#include <algorithm>
#include <cmath>
#include <map>

#include "data/items.h"
#include "data/texts.h"
#include "interface/question.h"
#include "menus/options_page.h"
#include "stage/stage.h"
#include "state/options.h"
#include "world/field_pointer.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/screen_fader.h"

static bool usable(int tile) {
  static constexpr int codes[] = {CLOSED_CHEST, HELPER,    PUSH_BLOCK, KEY_BLOCK,  SWITCH,  TORCH,  ROCK, TREE,
                                  PEDESTAL,     ICE_BLOCK, LADDER,     FACED_SIGN, COUNTER, PERSON, FOE,  ANIMAL};
  return std::find(std::begin(codes), std::end(codes), tile) != std::end(codes);
}

// Whether the hero lacks the boots for this tile.
static bool lacksBoots(int tile) {
  return (tile == LILY && !Items::leafyboots->quantity) || (tile == LAVA && !Items::thermalboots->quantity) ||
         (tile == CLOUD && !Items::wingedboots->quantity);
}

bool Maps::tryNode(Cell from, const std::string& side) const {
  if (Options::walkThroughWalls) return true;
  if (!(from + stepTo(side)).inside()) return leads(side);
  return !from.inside() || open(grid, from, side);
}

bool Maps::open(const Tiles& grid, Cell from, const std::string& side) {
  const int to = grid[std::size_t((from + stepTo(side)).index())], out = grid[std::size_t(from.index())];
  if (to == WALL || usable(to) || lacksBoots(to)) return false;
  return !(to == LEDGE_SOUTH && side == UP) && !(out == LEDGE_SOUTH && side == DOWN) &&
         !(to == LEDGE_EAST && side == LEFT) && !(out == LEDGE_EAST && side == RIGHT);
}

bool Maps::isUnfelt(Cell cell) const {
  return tileAt(cell) == WALL && screen->at(cell) == 'x' && !mark(feltWalls, screenNo(), cell.index());
}

bool Maps::feelWall(Cell cell) {
  const bool found = isUnfelt(cell);
  if (found) feltWalls[screenNo()][cell.index()] = DONE;
  return found;
}

bool Maps::keyOf(std::string_view role) const {
  auto held = [](const char* one, const char* other) { return keyIsDown.count(one) || keyIsDown.count(other); };
  if (role == LEFT) return held("left", "a");
  if (role == RIGHT) return held("right", "d");
  if (role == UP) return held("up", "w");
  if (role == DOWN) return held("down", "s");
  if (role == "close") return held("escape", "backspace");
  return held("space", "return");
}

void Maps::handleKeys() {
  if (!player) return;
  if (++secondTimer >= stage::ticksPerSecond) {
    secondTimer = 0;
    player->passiveHeal();
  }
  if (keyOf("close") && !busy && !menu.isTalking()) menu.closeMenus();
  const bool action = keyOf("action"), boxes = menu.isTalking() || menu.showsTreasure();
  if (!action) space = true;
  if (action && space && boxes) {
    space = false;
    clearText();
  }
  if (!player || !player->cell.inside() || player->busy || busy) return;
  if (!Options::keyboard) {
    if (keyOf(UP) || keyOf(LEFT) || keyOf(RIGHT) || keyOf(DOWN)) offer(true);
    return;
  }
  if (action && space && !boxes) {
    space = false;
    menu.closeMenus();
    interact = player->facing;
    player->interact();
    return;
  }
  for (auto& side : {UP, LEFT, RIGHT, DOWN}) {
    if (!keyOf(side)) continue;
    if (tryNode(player->cell, side)) {
      clearText(true);
      menu.closeMenus();
      player->step(side);
    } else if (player->face(side)) {
      menu.closeMenus();
      player->move();
    }
    return;
  }
}

void Maps::offer(bool keyboard) {
  if (menu.isTalking() || !menu.currentMenu.empty() || std::exchange(offered[keyboard], true)) return;
  keyIsDown.clear();
  auto change = [keyboard] { OptionsPage::optionClick(keyboard ? "keyboard" : "mouse"); };
  // The enter key means the golden button, and whoever uses it wants to keep the keyboard.
  const std::vector<Question::Choice> choices{{"yes", text("word.yes"), keyboard ? "gold" : "blue", change},
                                              {"no", text("word.no"), keyboard ? "blue" : "gold", {}}};
  stage::root().make<Question>("", text(keyboard ? "field.keyboardAsk" : "field.mouseAsk"), choices);
}

void Maps::clearText(bool advance) {
  menu.hideTreasure();
  if (!menu.isTalking()) return;
  if (advance) menu.dropPages();
  menu.moreText();
  // The next press may hit the foe that the heroes have just warned of. Whoever walks on instead of paging has read
  // what he wanted.
  if (!advance && !menu.isTalking()) stage::ignoreHammering();
}

void Maps::measureWays(bool anywhere) {
  nodes.fill({});
  const int start = player->cell.index();
  nodes[std::size_t(start)].distance = 0;
  while (true) {
    // The nearest that isn't done; of equal ones the last.
    int best = -1;
    for (int i = 0; i < COLUMNS * ROWS; ++i)
      if (!nodes[std::size_t(i)].done &&
          (best < 0 || nodes[std::size_t(i)].distance <= nodes[std::size_t(best)].distance))
        best = i;
    if (best < 0) break;
    Node& node = nodes[std::size_t(best)];
    node.done = true;
    if (node.distance == UNREACHED) break;
    // No path leads through walls, but the hero may leave one that has risen under him.
    const Cell from = Cell::at(best);
    if (!anywhere && tileAt(from) == WALL && best != start && !isUnfelt(from)) continue;
    for (auto& side : {LEFT, RIGHT, UP, DOWN}) {
      const Cell next = from + stepTo(side);
      if (!next.inside()) continue;
      int cost = tileAt(next) == LAVA ? 5 : 1;
      if (!isUnfelt(next) && !tryNode(from, side)) {
        if (!anywhere) continue;
        cost = screen->blocks(next) && !usable(tileAt(next)) ? WALLED : BLOCKED;
      }
      Node& link = nodes[std::size_t(next.index())];
      const int distance = node.distance + cost;
      if (link.done || link.distance <= distance) continue;
      link.distance = distance;
      link.previous = best;
    }
  }
}

void Maps::layPath(Cell to) {
  path.clear();
  isPath = to == player->cell || nodes[std::size_t(to.index())].previous >= 0;
  if (!isPath) return;
  for (int at = to.index(); at >= 0 && at != player->cell.index(); at = nodes[std::size_t(at)].previous)
    path.push_back(at);
}

void Maps::findPath(Cell to) {
  measureWays();
  layPath(to);
}

// Finds the shortest path to a cell beside this one, and on which side the hero then acts. Of equal ways the one from
// below wins.
void Maps::findPathBeside(Cell cell) {
  const std::pair<Cell, std::string> places[] = {{{1, 0}, LEFT}, {{-1, 0}, RIGHT}, {{0, 1}, UP}, {{0, -1}, DOWN}};
  std::vector<int> best;
  interact.clear();
  measureWays();
  for (auto& [beside, side] : places) {
    const Cell place = cell + beside;
    if (!place.inside()) continue;
    layPath(place);
    const bool better = side == DOWN ? path.size() < best.size() : path.size() <= best.size();
    if (!isPath || (!interact.empty() && !better)) continue;
    best = path;
    interact = side;
  }
  path = best;
}

// Finds the way to a cell that can't be reached, up to the first thing that blocks it: the hero turns to that.
void Maps::findPathTowards(Cell cell) {
  measureWays(true);
  layPath(cell);
  while (path.size() > 1 && nodes[std::size_t(path[1])].distance >= BLOCKED) path.erase(path.begin());
}

void Maps::halt() {
  path.clear();
  interact.clear();
  forgetPress();
  if (player && player->cell.inside()) moveMap.clear();  // else he is on the way to the next screen
}

void Maps::forgetFight() {
  if (!player) return;
  const Cell end = path.empty() ? player->cell : Cell::at(path.front());
  if (tileAt(end + stepTo(interact)) == FOE) halt();
}

// Not while the screen itself comes or goes, and not on what the hero has just used: a hasty second press would shut
// the door that the first one opens.
void Maps::keepPress(stage::Point at) {
  if (Options::keyboard || fader->playing || player->isUsing(pressedCell(at))) return;
  waitingPress = at;
  delayed = true;
}

bool Maps::answerPress() {
  if (!waitingPress) return false;
  select(*std::exchange(waitingPress, {}));
  return true;
}

void Maps::endDelay() {
  if (busy || !player || player->busy || !std::exchange(delayed, false)) return;
  if (!Options::keyboard && (waitingPress || isSent())) player->move();
}

bool Maps::isUnderRoof(Cell cell) const {
  auto covers = [&](const MapScreen::Roof& one) { return one.covers(cell); };
  if (roof < 1 || std::none_of(screen->roofs.begin(), screen->roofs.end(), covers)) return false;
  // Its door can be seen, also a closed one. The way out adjoins it.
  auto leadsOutside = [&](const std::string& side) { return tileAt(cell + stepTo(side)) == CAVE_EXIT; };
  return !leadsOutside(LEFT) && !leadsOutside(RIGHT) && !leadsOutside(DOWN);
}

int Maps::seenAt(Cell cell) const {
  if (isUnderRoof(cell)) return WALL;
  return isUnfelt(cell) ? FREE : tileAt(cell);
}

// What a press on a building selects. A shop's walls, shelves, the ends of its counter and the sign on its roof stand
// for the nearest counter, a door for the cell before it. Also a wall above a scene or a sign is a door.
Cell Maps::entranceOf(Cell cell) const {
  const MapThing* counter = nullptr;
  auto far = [&](const MapThing& thing) { return std::abs(thing.cell.x - cell.x); };
  for (auto& thing : objectData)
    if (thing && thing->plan.kind == "shop" && (!counter || far(*thing) < far(*counter))) counter = thing.get();
  const char shown = screen->at(cell);
  if (counter && std::string_view("AHBC").find(shown) != std::string_view::npos) return counter->cell;
  const Cell before = cell + stepTo(DOWN);
  const bool isDoor = shown == 'D' || (screen->blocks(cell) && tileAt(cell) == WALL &&
                                       (tileAt(before) == SCENE_SPOT || tileAt(before) == SIGN_SPOT));
  return isDoor && before.inside() ? before : cell;
}

// The cell that a press at this point selects: that of the frontmost usable thing drawn there, since pictures are
// taller than their cells; else the cell below the point.
Cell Maps::pressedCell(stage::Point at) const {
  const Cell cell{int(at.x) / CELL_WIDTH, int(at.y) / CELL_HEIGHT};
  if (!cell.inside()) return cell;
  const MapThing* beside = nullptr;
  for (auto clip = things->children().rbegin(); clip != things->children().rend(); ++clip) {
    auto* thing = dynamic_cast<const MapThing*>(clip->get());
    if (!thing || !thing->visible || !thing->covers({at.x - thing->x, at.y - thing->y})) continue;
    const int tile = seenAt(thing->cell);
    const Cell before = thing->cell + stepTo(DOWN);
    if (tile == PERSON && tileAt(before) == COUNTER) return before;  // a shopkeeper stands for the counter
    if (!usable(tile) && tile != SIGN_SPOT) continue;
    if ((tile != PERSON && tile != SIGN_SPOT) || thing->cell.x == cell.x) return thing->cell;
    // Hats, rods and wide landmarks reach into the next column: what belongs there comes first.
    if (!beside) beside = thing;
  }
  if (beside) return beside->cell;
  Cell before = cell;  // so does the floor beside him
  while (before.inside() && (seenAt(before) == PERSON || seenAt(before) == FREE)) before = before + stepTo(DOWN);
  if (before.inside() && tileAt(before) == COUNTER) return before;
  return usable(seenAt(cell)) ? cell : entranceOf(cell);  // a chest may be hidden among a shop's shelves
}

// The side by which the hero leaves the screen from a cell; empty for inner cells. Each corner belongs to one side.
static std::string exitAt(Cell cell) {
  if (cell.y == ROWS - 1 && cell.x > 0) return DOWN;
  if (cell.y == 0 && cell.x < COLUMNS - 1) return UP;
  if (cell.x == COLUMNS - 1) return RIGHT;
  return cell.x == 0 ? LEFT : "";
}

// Whether a way leads from the hero's cell out of the screen.
bool Maps::canLeave() {
  measureWays();
  for (int i = 0; i < COLUMNS * ROWS; ++i) {
    const std::string side = exitAt(Cell::at(i));
    if (nodes[std::size_t(i)].distance < UNREACHED && !side.empty() && leads(side)) return true;
  }
  return false;
}

// Screens change from one version to the next, but a save keeps the hero's cell. A wall may stand there now, or blocks
// that start anew may shut him in. He wakes up on the nearest cell from which he can go on.
void Maps::leaveWall() {
  const Cell here = player->cell;
  auto isFree = [this](Cell cell) {
    const int tile = tileAt(cell);
    return tile != WALL && !usable(tile) && !lacksBoots(tile);
  };
  const bool closedDoor = tileAt(here) == WALL && !screen->blocks(here);  // he can step out of that
  if (closedDoor || (isFree(here) && (!blocksStartAnew || canLeave()))) return;
  measureWays(true);  // through blocks rather than walls: behind a wall he might skip a locked door
  std::multimap<int, Cell> near;
  for (int i = 0; i < COLUMNS * ROWS; ++i)
    if (const Cell cell = Cell::at(i); isFree(cell)) near.emplace(nodes[std::size_t(i)].distance, cell);
  for (auto& [far, cell] : near) {
    player->cell = cell;
    if (canLeave()) return;
  }
  player->cell = here;
}

// A press walks the hero to that cell, or beside the thing on it to act on that.
void Maps::select(stage::Point at) {
  keyIsDown.clear();
  if (!player || !player->cell.inside()) return;
  if (busy || player->isGesturing()) return keepPress(at);
  if (Options::keyboard) {
    // Battles are fought with the mouse: one press too many on "Done" lands here and doesn't ask for it.
    if (stage::ticks() - begun > 45) offer(false);
    return;
  }
  const Cell cell = pressedCell(at);
  if (at.x < 0 || at.y < 0 || !cell.inside()) return;
  forgetPress();
  // Turns the page. Behind the last one, a press on the speaker only closes the box: the talk doesn't begin anew.
  if (menu.isTalking() && (menu.hasMore() || (speaker && speaker->cell == cell))) return clearText();
  moveMap = exitAt(cell);
  menu.closeMenus();
  interact.clear();
  path.clear();
  const int seen = seenAt(cell);
  if (usable(seen)) findPathBeside(cell);
  else if (seen != WALL) findPath(cell);
  if (usable(seen) || (path.empty() && cell != player->cell)) moveMap.clear();
  if (path.empty() && interact.empty() && moveMap.empty()) {
    if (cell != player->cell) {
      static_cast<CellMarker*>(find("cursor2"))->blocked = true;
      find("cursor")->visible = false;
      if (usable(seen) || !(screen->blocks(cell) || isUnderRoof(cell))) findPathTowards(cell);
    } else if (seen == SIGN_SPOT && !menu.isTalking() && !player->busy) {
      player->face(UP);
      return player->interact();  // reads the sign on whose cell he stands
    }
    if (path.empty()) return clearText();  // nowhere to go: the press only turns the page
  }
  if (menu.isTalking()) clearText(true);
  find("cursor")->visible = false;  // until the pointer moves again: it would hide the hero
  player->move();
}

void Maps::highlight() {
  auto* marker = static_cast<CellMarker*>(find("cursor2"));
  auto* pointer = static_cast<Pointer*>(find("cursor"));
  stage::Point at = fromCanvas(stage::pointer());
  Cell cell = pressedCell(at);
  bool shown = !Options::keyboard && !busy && at.x >= 0 && at.y >= 0 && cell.inside() &&
               stage::touchedAt(stage::pointer()) == this;
  marker->visible = pointer->visible = shown;
  if (!shown) return;
  marker->moveTo(cell.x * CELL_WIDTH, cell.y * CELL_HEIGHT);
  pointer->moveTo(at.x, at.y - 6);
  const int tile = seenAt(cell);
  marker->blocked = tile == WALL || lacksBoots(tile);
  if (marker->blocked) pointer->look = Pointer::BLOCKED;
  else if (tile == SIGN_SPOT || tile == FACED_SIGN || tile == PERSON) pointer->look = Pointer::TALK;
  else if (usable(tile)) pointer->look = Pointer::ACT;
  else if (const std::string out = exitAt(cell); !out.empty() && leads(out)) pointer->look = Pointer::arrowTo(out);
  else pointer->look = Pointer::WALK;
}

bool Maps::pointsAt(Cell cell) const {
  if (Options::keyboard) return player && !player->busy && player->facedCell() == cell;
  const Clip* marker = find("cursor2");
  return marker->visible && marker->x == cell.x * CELL_WIDTH && marker->y == cell.y * CELL_HEIGHT;
}
