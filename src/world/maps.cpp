#include "world/maps.h"

#include <algorithm>
#include <cmath>

#include "battle/backgrounds.h"
#include "data/constants.h"
#include "data/items.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/events.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/critters.h"
#include "world/field_pointer.h"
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

}  // namespace

Maps::Maps(MapMenu& menu) : Clip("maps"), menu(menu) {
  hitBox = FIELD;
  onPress = [this] { select(fromCanvas(stage::pointer())); };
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
    if (screen) fadeRoof();
    handleKeys();
    endDelay();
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
  rim = art::rim(Theme::find(screen->theme));
  grid.fill(FREE);
  roof = isRoofOpen() ? 0 : 1;
  rockRoof->y = 0;
  for (auto& one : screen->roofs) rockRoof->y = std::max(rockRoof->y, (one.to.y + 1.0) * CELL_HEIGHT);
  darkLevel = screen->count("torch");
  forgetOldBlocks();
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

// Screens change from one version to the next. Blocks start anew where a solved screen has other goals now, or where a
// save keeps one outside of today's spaces for blocks.
void Maps::forgetOldBlocks() {
  auto fit = [this](const std::map<int, Cell>& blocks, std::string_view places) {
    return std::all_of(blocks.begin(), blocks.end(),
                       [&](auto& block) { return places.find(screen->at(block.second)) != places.npos; });
  };
  const auto solved = blockData.find(screenNo());
  const bool oldGoals = solved != blockData.end() && !fit(solved->second, "o");
  if (oldGoals) blockData.erase(solved);
  blocksStartAnew = oldGoals || !fit(blockDataLoad, ":o");
  if (blocksStartAnew) blockDataLoad.clear();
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
  forgetPress();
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
  if (!warpTarget.screen) {
    leftArt = art;
    leftRim = rim;
  }
  takeDown();
  menu.hideBanner();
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

// Paints the neighbouring screens while the hero is on this one, once it has been drawn itself: only then its scale is
// known.
void Maps::prepareNeighbours() {
  std::vector<ScreenLook> near;
  for (auto& side : {LEFT, RIGHT, UP, DOWN})
    if (const MapScreen* there = Screens::find(worldAt(side))) near.emplace_back(*there);
  ahead = std::move(near);
  stage::after(333, [self = stage::Link<Maps>(this)] {
    if (self) self->paintNeighbours();
  });
}

void Maps::paintNeighbours() const {
  for (auto& look : ahead) drawAhead(look, drawnScale);
  for (int number : screen->backgrounds) Background::drawAhead(number, drawnScale);
}

void Maps::drawAhead(const ScreenLook& look, double scale) {
  std::vector<anim::Figure> people, foes;
  for (auto& thing : look.screen->things)
    if (thing.kind == "npc") people.push_back(Townsperson::look(std::string(thing.word(0)), DOWN));
    else if (thing.kind == "foe" && !thing.says("unseen")) foes.push_back(MapFoe::look(thing.word(0)));
  stage::drawAhead([=] {
    look.art->prepare(scale);
    look.rim->at(scale);
    for (auto& figure : people) figure.prepare(scale, 0.54);
    for (auto& figure : foes)
      if (figure) figure.prepare(scale, MapFoe::sizeOf(figure));
  });
}

void Maps::slideBeside(const std::string& side) {
  besideSide = side;
  besideArt = nullptr;
  if (side.empty()) {
    leftRim = nullptr;
    return;
  }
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

void Maps::fadeRoof() {
  const double goal = isRoofOpen() ? 0 : 1, left = goal - roof;
  roof = std::abs(left) < 0.3 ? goal : roof + std::copysign(0.2, left);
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

// While a new screen slides in, its rim fades in over that of the last one.
void Maps::drawRim(Canvas& canvas) const {
  if (!rim) return;
  const bool fades = leftRim && leftRim != rim;
  if (fades) leftRim->draw(canvas);
  canvas.push({}, {fades ? float(1 - (std::abs(x) + std::abs(y)) / ScreenFader::SLID) : 1.f});
  rim->draw(canvas);
  canvas.pop();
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
  if (!inCave) besideArt->roofs.draw(canvas);  // a cave goes on in the next screen
  canvas.pop();
}
