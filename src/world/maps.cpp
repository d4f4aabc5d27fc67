#include "world/maps.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "battle/backgrounds.h"
#include "data/constants.h"
#include "data/items.h"
#include "data/texts.h"
#include "interface/panels.h"
#include "interface/question.h"
#include "menus/options_page.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/events.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/critters.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/screen_fader.h"
#include "world/things.h"
#include "world/weather.h"

using stage::Canvas;
using stage::Clip;

namespace {

// What lies over people: crowns, light and darkness, and a cave's roof.
class Overhead : public Clip {
 public:
  explicit Overhead(std::function<void(Canvas&)> paint) : Clip("overhead"), paint(std::move(paint)) {
    touchable = false;
  }
  void draw(Canvas& canvas) const override { paint(canvas); }

 private:
  std::function<void(Canvas&)> paint;
};

// Four corners that mark a cell.
stage::Picture cellCorners(const std::string& colour) {
  return stage::Picture::made("cell marker " + colour, [&] {
    std::string path = "M4 13V5Q4 3 6 3H15M35 3H44Q46 3 46 5V13M46 27V35Q46 37 44 37H35M15 37H6Q4 37 4 35V27";
    auto stroke = [&](const std::string& c, const char* width) {
      return "<path d=\"" + path + "\" fill=\"none\" stroke-linecap=\"round\" stroke=\"" + c + "\" stroke-width=\"" +
             width + "\"/>";
    };
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 50 40\">" + stroke("#1c1a38", "6") +
           stroke(colour, "3") + "</svg>";
  });
}

// Marks the cell under the pointer.
class CellMarker : public Clip {
 public:
  CellMarker() : Clip("cursor2") {
    touchable = false;
    visible = false;
  }
  bool blocked = false;
  void draw(Canvas& canvas) const override {
    static const stage::Picture open = cellCorners("#fff3c4"), shut = cellCorners("#ff8a7a");
    canvas.picture(blocked ? shut : open, {}, {blocked ? 0.6f : 1.f});
  }
};

// Shows at the pointer what a press would do there.
class Pointer : public Clip {
 public:
  Pointer() : Clip("cursor") {
    touchable = false;
    visible = false;
  }
  enum Look { WALK = 2, BLOCKED, TALK, ACT, TO_LEFT, TO_RIGHT, TO_UP, TO_DOWN } look = WALK;
  // The arrow over a way out on this side.
  static Look arrowTo(const std::string& side) {
    if (side == LEFT) return TO_LEFT;
    if (side == RIGHT) return TO_RIGHT;
    return side == UP ? TO_UP : TO_DOWN;
  }
  void draw(Canvas& canvas) const override {
    if (look == TALK) return drawBubble(canvas, {}, "...");
    if (look == ACT) return drawBubble(canvas, {}, "!");
    if (look < TO_LEFT) return;
    static constexpr double turns[] = {90, -90, 180, 0};  // the picture of the arrow points down
    canvas.push(stage::Matrix::at(0, 0, 0.8, 0.8, turns[look - TO_LEFT]));
    kit::draw(canvas, "arrow", 0, 0);
    canvas.pop();
  }
};

class Grid : public Clip {
 public:
  Grid() : Clip("grid") {
    touchable = false;
    tint.alpha = 0.15f;
  }
  void draw(Canvas& canvas) const override {
    for (int x = 1; x < COLUMNS; ++x) canvas.fill({x * 50.0, 0, 1, 400}, stage::rgb(0));
    for (int y = 1; y < ROWS; ++y) canvas.fill({0, y * 40.0, 700, 1}, stage::rgb(0));
  }
};

constexpr stage::Box FIELD{0, 0, 700, 400};

bool usable(int tile) {
  static constexpr int codes[] = {CLOSED_CHEST, HELPER,    PUSH_BLOCK, KEY_BLOCK,  SWITCH,  TORCH,  ROCK, TREE,
                                  PEDESTAL,     ICE_BLOCK, LADDER,     FACED_SIGN, COUNTER, PERSON, FOE,  ANIMAL};
  return std::find(std::begin(codes), std::end(codes), tile) != std::end(codes);
}

// Whether the hero lacks the boots for this tile.
bool lacksBoots(int tile) {
  return (tile == LILY && !Items::leafyboots->quantity) || (tile == LAVA && !Items::thermalboots->quantity) ||
         (tile == CLOUD && !Items::wingedboots->quantity);
}

}  // namespace

Maps::Maps(MapMenu& menu) : Clip("maps"), menu(menu) {
  hitBox = FIELD;
  onPress = [this] { select(); };
  make<Waves>(*this);
  things = &make<Clip>("things");
  // The roof is sorted among the things, so that it doesn't hide the hero in front of the cave.
  rockRoof = &things->make<Overhead>([this](Canvas& canvas) { drawRoof(canvas); });
  make<Overhead>([this](Canvas& canvas) {
    if (art) art->crowns.draw(canvas);
    if (screen) drawLight(canvas);
  });
  make<Weather>(*this);
  make<CellMarker>();
  make<Pointer>();
  fader = &make<ScreenFader>(*this);
}

// Starts the field in its first tick, so that its maker can set the position before.
void Maps::script() {
  if (player) return;
  if (MainMenu::loadFile == 0 && Game::tempSave.empty()) newGame();
  if (Game::tempSave.size() == 4) {
    mapX = Game::tempSave[0];
    mapY = Game::tempSave[1];
    pX = Game::tempSave[2];
    pY = Game::tempSave[3];
    Game::tempSave.clear();
  }
  Game::mode = Game::MAP;
  auto listen = [this](stage::Input::Kind kind, auto run) { listeners.push_back(stage::listen(kind, run)); };
  listen(stage::Input::keyDown, [this](const stage::Input& input) {
    keyIsDown.insert(input.key);
    handleKeys();
  });
  listen(stage::Input::keyUp, [](const stage::Input& input) { keyIsDown.erase(input.key); });
  listen(stage::Input::deactivate, [](const stage::Input&) { keyIsDown.clear(); });
  listen(stage::Input::move, [this](const stage::Input&) { highlight(); });
  listeners.push_back(stage::eachTick([this] {
    sortByFeet();
    handleKeys();
  }));
  bool begins = pX < 0 || pY < 0;
  player = &things->make<MapPlayer>(*this, begins ? Cell{Constants::PLAYER_X, Constants::PLAYER_Y} : Cell{pX, pY});
  build();
  leaveWall();
}

void Maps::teardown() {
  for (int number : listeners) {
    stage::stopListening(number);
    stage::stopTimer(number);
  }
  listeners.clear();
}

// ---------------------------------------------------------------- screens

void Maps::build() {
  screen = Screens::find(Screens::at({mapX, mapY}));
  if (!screen) return stage::log("no screen at ", mapX, ", ", mapY);
  art = ScreenArt::of(*screen);
  grid.fill(FREE);
  roof = inCave && !screen->roofs.empty() ? 0 : 1;
  rockRoof->y = 0;
  for (auto& one : screen->roofs) rockRoof->y = std::max(rockRoof->y, (one.to.y + 1.0) * CELL_HEIGHT);
  darkLevel = screen->count("torch");
  MapData::init(*this);
  layGround();
  placeThings();
  laySpaces();
  MapData::initScenes(*this);
  if (darkLevel && lightness >= darkLevel) addLight();
  checkSwitches();
  sortByFeet();
  prepareNeighbours();
}

void Maps::layGround() {
  static constexpr std::pair<std::string_view, Tile> ground[] = {
      {MapScreen::WALLS, WALL}, {"_", LEDGE_SOUTH}, {"]", LEDGE_EAST}, {"w", LILY}, {"^", LAVA}, {"c", CLOUD},
      {"n", CAVE_ENTRANCE},     {"u", CAVE_EXIT}};
  for (int i = 0; i < COLUMNS * ROWS; ++i)
    for (auto& [chars, code] : ground)
      if (chars.find(screen->at(Cell::at(i))) != chars.npos) addTile(code, Cell::at(i));
}

void Maps::placeThings() {
  for (auto& plan : screen->things) objectData.push_back(&static_cast<MapThing&>(things->add(makeThing(*this, plan))));
  for (auto& link : objectData) link->place();
  for (auto& standing : art->living())
    critters.push_back(&things->add(makeCritter(Theme::find(screen->theme), standing)));
}

// Spaces for blocks, where nothing stands yet, and the goals among them.
void Maps::laySpaces() {
  for (int i = 0; i < COLUMNS * ROWS; ++i) {
    char shown = screen->at(Cell::at(i));
    if (shown != ':' && shown != 'o') continue;
    if (grid[std::size_t(i)] == FREE) grid[std::size_t(i)] = PUSH_SPACE;
    if (shown == 'o') blockPuzzle.push_back(Cell::at(i));
  }
}

void Maps::takeDown() {
  blockDataLoad.clear();
  for (auto& link : objectData)
    if (link) link->remove();
  for (auto& link : critters) link->remove();
  critters.clear();
  objectData.clear();  // before the hero is placed, or scenes and foes of the old screen fire
  grid.fill(FREE);
  lightness = darkLevel = 0;
  blockPuzzle.clear();
}

int Maps::worldAt(const std::string& side) const { return Screens::at(Cell{mapX, mapY} + stepTo(side)); }

bool Maps::leads(const std::string& side) const { return screen && (worldAt(side) || inMaze()); }

// The way through the jungle's maze. Its last step leads out only with the blue scroll.
static const std::string MAZE[] = {UP, LEFT, UP, RIGHT, RIGHT};
bool Maps::leadsOut(const std::string& side) const {
  return side == DOWN || (lostn == 4 && side == MAZE[4] && Items::bluescroll->quantity);
}

// Called in the middle of a slide, or while a warp has closed the curtain.
void Maps::nextMap() {
  if (!warpTarget.screen) leftArt = art;
  takeDown();
  player->visible = true;  // a warp has hidden him
  if (inMaze() && !warpTarget.screen && moveMap != DOWN) {
    if (leadsOut(moveMap)) ++mapX;
    lostn = lostn < 5 && moveMap == MAZE[lostn] ? lostn + 1 : 0;
  } else {
    Cell to = Cell{mapX, mapY} + stepTo(moveMap);
    mapX = to.x;
    mapY = to.y;
    lostn = 0;
  }
  if (warpTarget.screen) {
    player->cell = warpTarget.hero;
    mapX = warpTarget.screen->place.x;
    mapY = warpTarget.screen->place.y;
  } else {
    mapVisits[std::size_t(mapY)][std::size_t(mapX)] = true;
    // The hero enters on the opposite side. He may have gone two cells beyond the edge.
    Cell& cell = player->cell;
    if (cell.x < 0) cell.x = COLUMNS - 1;
    else if (cell.x >= COLUMNS) cell.x = 0;
    if (cell.y < 0) cell.y = ROWS - 1;
    else if (cell.y >= ROWS) cell.y = 0;
  }
  moveMap.clear();
  player->countStep();
  player->updatePosition();
  if (warpTarget.screen) fader->go("fadeIn");
  warpTarget = {};
  build();
  warpID = -1;
}

// Paints the neighbouring screens on worker threads while the hero is on this one.
void Maps::prepareNeighbours() {
  ahead.clear();
  rims.clear();
  const double scale = drawnScale;
  for (auto& side : {LEFT, RIGHT, UP, DOWN}) {
    const MapScreen* there = Screens::find(worldAt(side));
    if (!there) continue;
    auto painted = ScreenArt::of(*there);
    auto rim = art::rim(Theme::find(there->theme));
    ahead.push_back(painted);
    rims.push_back(rim);
    std::vector<anim::Figure> people, foes;
    for (auto& thing : there->things)
      if (thing.kind == "npc") people.push_back(Townsperson::look(std::string(thing.word(0)), DOWN));
      else if (thing.kind == "foe" && !thing.says("unseen")) foes.push_back(MapFoe::look(thing.word(0)));
    stage::drawAhead([=] {
      painted->prepare(scale);
      rim->at(scale);
      for (auto& figure : people) figure.prepare(scale, 0.54);
      for (auto& figure : foes)
        if (figure) figure.prepare(scale, MapFoe::sizeOf(figure));
    });
  }
  for (int number : screen->backgrounds) Background::drawAhead(number, scale);
}

void Maps::slideBeside(const std::string& side) {
  besideSide = side;
  besideArt = nullptr;
  if (side.empty()) return;
  find("cursor")->visible = find("cursor2")->visible = false;
  if (leftArt) besideArt = std::exchange(leftArt, nullptr);
  else if (inMaze() && !leadsOut(side)) besideArt = art;  // a wrong turn leads to the same screen again
  else if (auto* there = Screens::find(worldAt(side))) besideArt = ScreenArt::of(*there);
}

void Maps::warp() { warpTarget = MapData::landingOf(*screen, warpID); }

void Maps::startBattle(bool now) {
  if (now) Game::startBattle();
  else fader->go("fadeOut2");
}

// ---------------------------------------------------------------- puzzles

bool Maps::holds(const Condition& condition) const {
  using Term = Condition::Term;
  return std::all_of(condition.terms.begin(), condition.terms.end(), [&](const Term& term) {
    switch (term.kind) {
      case Term::lit:
        return darkLevel > 0 && lightness >= darkLevel;
      case Term::solved:
        return isSolved();
      case Term::on:
        return on(term.first);
      case Term::off:
        return !on(term.first);
      default:
        return on(term.first) != on(term.second);
    }
  });
}

void Maps::checkSwitches() {
  for (auto& link : objectData)
    if (link && link->plan.when.given) link->obey(holds(link->plan.when));
}

static void carryOut(const MapScreen::Deeds& deeds) {
  for (auto& event : deeds.events) Events::happen(event);
  for (int id : deeds.switches) FieldState::switchData[id] = true;
}

void Maps::turnSwitch() {
  if (!busy && holds(screen->switched.when)) {
    carryOut(screen->switched);
    updateNPCs();
  }
  checkSwitches();
}

void Maps::checkBlocks() {
  auto covered = [&](Cell goal) { return tileAt(goal) == PUSH_BLOCK || tileAt(goal) == ICE_BLOCK; };
  if (blockPuzzle.empty() || isSolved() || !std::all_of(blockPuzzle.begin(), blockPuzzle.end(), covered)) return;
  auto& blocks = blockData[screenNo()];
  for (auto& link : objectData)
    if (link && link->plan.kind == "push" && std::count(blockPuzzle.begin(), blockPuzzle.end(), link->cell))
      blocks[link->number] = link->cell;
  carryOut(screen->solved);
  updateNPCs();
  checkSwitches();
}

void Maps::addLight() {
  if (++lightness < darkLevel) return;
  lightness = darkLevel;
  carryOut(screen->lit);
  updateNPCs();
  checkSwitches();
}

void Maps::updateNPCs() {
  for (auto& link : objectData)
    if (link && link->plan.kind == "npc") link->place();
}

// ---------------------------------------------------------------- walking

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
  const std::vector<Question::Choice> choices{{"yes", text("word.yes"), "gold", change},
                                              {"no", text("word.no"), "blue", {}}};
  stage::root().make<Question>("", text(keyboard ? "field.keyboardAsk" : "field.mouseAsk"), choices);
}

void Maps::clearText(bool advance) {
  menu.hideTreasure();
  if (!menu.isTalking()) return;
  if (advance) menu.dropPages();
  menu.moreText();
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
  if (player && player->cell.inside()) moveMap.clear();  // else he is on the way to the next screen
}

// A fight needs a press of its own after a scene, which may have been a warning.
void Maps::goOn() {
  if (!player || (path.empty() && interact.empty() && moveMap.empty())) return;
  const Cell end = path.empty() ? player->cell : Cell::at(path.front());
  if (tileAt(end + stepTo(interact)) == FOE) interact.clear();
  player->move();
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

// What a press on a building selects. A shop's walls, shelves and the sign on its roof stand for the nearest counter, a
// door for the cell before it. Also a wall above a scene or a sign is a door.
Cell Maps::entranceOf(Cell cell) const {
  const MapThing* counter = nullptr;
  auto far = [&](const MapThing& thing) { return std::abs(thing.cell.x - cell.x); };
  for (auto& thing : objectData)
    if (thing && thing->plan.kind == "shop" && (!counter || far(*thing) < far(*counter))) counter = thing.get();
  const char shown = screen->at(cell);
  if (counter && (shown == 'A' || shown == 'H' || shown == 'B')) return counter->cell;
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
  const MapThing* person = nullptr;
  for (auto clip = things->children().rbegin(); clip != things->children().rend(); ++clip) {
    auto* thing = dynamic_cast<const MapThing*>(clip->get());
    if (!thing || !thing->visible || !thing->covers({at.x - thing->x, at.y - thing->y})) continue;
    const int tile = seenAt(thing->cell);
    const Cell before = thing->cell + stepTo(DOWN);
    if (tile == PERSON && tileAt(before) == COUNTER) return before;  // a shopkeeper stands for the counter
    if (!usable(tile) && tile != SIGN_SPOT) continue;
    if (tile != PERSON || thing->cell.x == cell.x) return thing->cell;
    if (!person) person = thing;  // hats and rods reach into the next column: what stands there comes first
  }
  return person ? person->cell : entranceOf(cell);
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

// Screens change from one version to the next, but a save keeps the hero's cell, and a wall may stand there now. He
// wakes up on the nearest cell from which he can go on.
void Maps::leaveWall() {
  const Cell here = player->cell;
  auto isFree = [this](Cell cell) {
    const int tile = tileAt(cell);
    return tile != WALL && !usable(tile) && !lacksBoots(tile);
  };
  const bool closedDoor = tileAt(here) == WALL && !screen->blocks(here);  // he can step out of that
  if (isFree(here) || closedDoor) return;
  std::multimap<double, Cell> near;
  for (int i = 0; i < COLUMNS * ROWS; ++i)
    if (const Cell cell = Cell::at(i); isFree(cell)) near.emplace(std::hypot(cell.x - here.x, cell.y - here.y), cell);
  for (auto& [far, cell] : near) {
    player->cell = cell;
    if (canLeave()) return;
  }
  player->cell = here;
}

// A press walks the hero to that cell, or beside the thing on it to act on that.
void Maps::select() {
  keyIsDown.clear();
  if (!player || busy || !player->cell.inside()) return;
  if (Options::keyboard) return offer(false);
  const stage::Point at = fromCanvas(stage::pointer());
  const Cell cell = pressedCell(at);
  if (at.x < 0 || at.y < 0 || !cell.inside()) return;
  if (player->isUsing(cell)) return;  // the second press of a double click
  // The next page; the last one of whoever is pressed isn't followed by the first.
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

// ---------------------------------------------------------------- looks

// Draws those further down on the screen in front.
void Maps::sortByFeet() {
  auto& all = things->children();
  for (int i = 1; i < int(all.size()); ++i) {
    int to = i;
    while (to > 0 && all[std::size_t(to - 1)]->y > all[std::size_t(i)]->y) --to;
    if (to != i) all[std::size_t(i)]->setDepth(to);
  }
}

void Maps::addGrid() {
  Clip* shown = find("grid");
  if (Options::mapGrid && !shown) make<Grid>();
  else if (!Options::mapGrid && shown) shown->remove();
}

void Maps::roofTo(double alpha) {
  const double step = alpha > roof ? 0.2 : -0.2;
  for (int i = 1; i <= 5; ++i)
    stage::after(i * 34, [self = stage::Link<Maps>(this), step, alpha, i] {
      if (self) self->roof = i == 5 ? alpha : self->roof + step;
    });
}

void Maps::drawRoof(Canvas& canvas) const {
  if (!art || roof <= 0) return;
  canvas.push({1, 0, 0, 1, 0, -rockRoof->y}, {float(roof)});
  art->roofs.draw(canvas);
  canvas.pop();
}

void Maps::drawLight(Canvas& canvas) const {
  const Theme& theme = Theme::find(screen->theme);
  canvas.picture(art::light(theme), {1, 0, 0, 1, -x, -y});  // the light stays where it is while the screens slide
  if (!isDark() || !player) return;
  const stage::Point at = player->middle();
  canvas.picture(art::night(theme), {1, 0, 0, 1, at.x, at.y}, {1 - float(lightness) / float(darkLevel)},
                 stage::Blend::multiply);
  auto shine = [&](double x, double y) {
    canvas.picture(art::torchlight(), stage::Matrix::at(x, y - 30), {}, stage::Blend::add);
  };
  for (auto& thing : objectData)
    if (thing && thing->plan.kind == "torch" && thing->state) shine(thing->x, thing->y);
  if (art)
    for (auto& fire : art->places("camp-fire")) shine(fire.x, fire.y + 14);
}

void Maps::draw(Canvas& canvas) const {
  drawnScale = canvas.drawnScale();
  if (art) art->ground.draw(canvas);
  if (!besideArt) return;
  Cell out = stepTo(besideSide);
  canvas.push({1, 0, 0, 1, out.x * 700.0, out.y * 400.0});
  besideArt->ground.draw(canvas);
  besideArt->drawMoving(canvas, double(stage::ticks()));
  besideArt->crowns.draw(canvas);
  besideArt->roofs.draw(canvas);
  canvas.pop();
}
