#include "world/map_player.h"

#include <algorithm>
#include <cmath>

#include "anim/effect_art.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/items.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_menu.h"
#include "world/maps.h"
#include "world/screen_fader.h"

using anim::Figure;

namespace {

constexpr double SIZE = 0.54;
const std::array<std::string, 4> SIDES{LEFT, RIGHT, UP, DOWN};

// Flames at the hero's feet.
class Bubbles : public stage::Clip {
 public:
  Bubbles() : Clip("bubbles") {
    touchable = false;
    frames = 1 + burning().frames();
    label("burn", 2);
    at(frames, [this] { go(1, false); });
    stop();
  }
  void draw(stage::Canvas& canvas) const override {
    if (frame() == 1) return;
    anim::EffectScene scene;
    scene.target = {{0, 0}, {0, -30}, {0, -60}};
    burning().draw(canvas, frame() - 1, scene, anim::EffectArt::front);
  }

 private:
  static const anim::EffectArt& burning() { return *anim::EffectArt::find("lava-step"); }
};

// The side on which a cell outside the screen lies.
const std::string& sideBeyond(Cell cell) {
  if (cell.y >= ROWS) return DOWN;
  if (cell.y < 0) return UP;
  return cell.x >= COLUMNS ? RIGHT : LEFT;
}

}  // namespace

MapPlayer::MapPlayer(Maps& maps, Cell cell) : Clip("player"), maps(maps), cell(cell) {
  frames = WARPED;
  stop();
  touchable = false;
  make<Bubbles>();
  skin();
  place();
}

void MapPlayer::skin() {
  Figure figure = dressedHero(Game::party.front()->playerNo);
  for (std::size_t i = 0; i < 4; ++i) {
    views[i] = figure;
    views[i].seenFrom(SIDES[i]);
  }
}

// ---------------------------------------------------------------- moving

void MapPlayer::move() {
  if (Options::keyboard && !busy && !maps.busy) maps.handleKeys();
  if (!busy) maps.delayed = maps.busy;
  if (busy || maps.busy || maps.answerPress()) return;
  if (!Options::keyboard && !maps.path.empty()) {
    Cell next = Cell::at(maps.path.back());
    maps.path.pop_back();
    for (auto& side : SIDES) {
      if (cell + stepTo(side) != next) continue;
      if (maps.tryNode(cell, side)) return step(side);
      maps.halt();
      face(side);
      if (maps.feelWall(next)) animate(GESTURE);
      return;
    }
    maps.path.clear();
  }
  if (!maps.moveMap.empty()) {
    if (!cell.inside() || maps.leads(maps.moveMap)) return step(maps.moveMap);
    face(maps.moveMap);
    maps.moveMap.clear();
    return;
  }
  if (!Options::keyboard) {
    if (!maps.interact.empty()) face(maps.interact);
    return interact();
  }
  hintAtUse();
}

// Shows the bubble if the action key would do something here.
void MapPlayer::hintAtUse() {
  const int faced = maps.tileAt(facedCell());
  const bool usable = faced > WALL && faced != SCENE_SPOT && faced != UNSEEN_FOE;
  for (auto& thing : maps.objectData) {
    if (!thing) continue;
    const bool readable = thing->cell == cell && facing == UP && thing->speaks(false);
    if (readable || (usable && thing->cell == facedCell() && !thing->speaks(false))) showBubble();
  }
}

void MapPlayer::step(const std::string& side) {
  shownBubble = false;
  facing = side;
  cell = cell + stepTo(side);
  if (maps.tileAt(cell) == CAVE_ENTRANCE) setCave();  // not at its end, or he would step under the closed roof
  ++strides;
  animate(STEP);
}

bool MapPlayer::face(const std::string& side) {
  if (facing == side) return false;
  shownBubble = bubble = false;
  facing = side;
  return true;
}

void MapPlayer::animate(Frames from) {
  busy = true;
  go(from);
}

void MapPlayer::gesture() {
  used = facedCell();
  stage::ignoreDoubleClick();  // a second press would turn a lever back, or push a block two cells
  animate(GESTURE);
}

bool MapPlayer::isUsing(Cell thing) const { return thing == used && (isGesturing() || maps.busy); }

void MapPlayer::script() {
  place();
  switch (frame()) {
    case STEP + 5:
    case GESTURE + 1:
      bubble = false;
      break;
    case WARPED:
      maps.warp();
      visible = false;
      [[fallthrough]];
    case STEPPED:
    case GESTURED:
    case HEALED:
      done();
      break;
    default:
      break;
  }
}

void MapPlayer::done() {
  busy = false;
  const bool walked = frame() == STEPPED;
  go(REST, false);
  if (!cell.inside()) maps.moveMap = sideBeyond(cell);
  countStep();
  updatePosition();
  move();
  if (!Options::keyboard && !busy && walked && maps.tileAt(cell) == SIGN_SPOT) face(UP);
}

// Places the hero between his last cell and this one. While he keeps walking, the last frame of a step is the first of
// the next.
void MapPlayer::place() {
  const double left = frame() >= STEP && frame() < STEPPED ? 1 - (frame() - STEP + 1) / 6.0 : 0;
  const Cell way = stepTo(facing);
  const double row = cell.y - way.y * left;
  // In the top row he stands a little lower, or the window's edge would cut off his head.
  const double lower = 17 * std::clamp(1 - row, 0.0, 1.0);
  moveTo(cell.x * CELL_WIDTH + CELL_WIDTH / 2 - way.x * left * CELL_WIDTH, row * CELL_HEIGHT + FOOT + lower);
}

void MapPlayer::updatePosition() {
  place();
  setCave();
  if (maps.tileAt(cell) == LAVA && Items::thermalboots->quantity > 0) {
    find("bubbles")->go("burn");
    Medals::unlock("lava");
    for (Player* hero : Players::PLAYERS) {
      hero->realHP = std::clamp(int(hero->realHP - hero->maxHP / 50.0 * hero->getResistance(Element::FIRE)), 1,
                                std::max(1, hero->maxHP));
      maps.menu.updatePlayerBars();
    }
  }
  if (Debug::showCutscenes) {
    auto things = maps.objectData;  // a copy, since arrive() may change the list
    for (auto& thing : things)
      if (thing && thing->cell == cell) thing->arrive(*this);
  }
  if (!cell.inside() && !maps.moveMap.empty()) maps.fader->go(maps.moveMap);
  maps.menu.showTipBubbles();
}

void MapPlayer::countStep() {
  if (++SaveData::stepsWalked >= 10000) Medals::unlock("marathon");
}

void MapPlayer::setCave() {
  if (maps.screen && maps.screen->roofs.empty()) return;
  if (maps.tileAt(cell) == CAVE_ENTRANCE) Maps::inCave = true;
  if (maps.tileAt(cell) == CAVE_EXIT) Maps::inCave = false;
}

// ---------------------------------------------------------------- acting

// A thing that the hero faces comes before one on his own cell: from the cell of a sign he attacks a foe instead of
// reading.
void MapPlayer::interact() {
  auto things = maps.objectData;
  const bool acts = !maps.interact.empty();
  auto talk = [this](MapThing& thing) {
    maps.interact.clear();
    maps.speaker = &thing;
    thing.talk(*this);
    bubble = false;
  };
  for (auto& link : things) {
    MapThing* thing = link.get();
    if (!thing || maps.interact.empty() || thing->cell != facedCell() || maps.tileAt(facedCell()) <= WALL) continue;
    if (!thing->speaks(true)) thing->use(*this);
    else if (!maps.menu.shows("players")) talk(*thing);
  }
  if (acts && maps.interact.empty()) return;
  if (!maps.menu.currentMenu.empty() || (Options::keyboard && facing != UP)) return;
  for (auto& thing : things)
    if (thing && thing->cell == cell && thing->speaks(false)) talk(*thing);
}

void MapPlayer::getHeal() {
  maps.menu.sayBunny();
  for (Player* hero : Players::PLAYERS) hero->eatItem(Items::burger);
  maps.menu.updatePlayerBars();
  animate(HEAL);
}

void MapPlayer::getWarp() { animate(WARP); }

void MapPlayer::passiveHeal() {
  for (Player* hero : Players::PLAYERS) {
    hero->realHP = std::min(hero->maxHP, hero->realHP + int(std::ceil(hero->maxHP / 30.0)));
    hero->realMP = std::min(hero->maxMP, hero->realMP + int(std::ceil(hero->maxMP / 120.0)));
  }
  maps.menu.updatePlayerBars();
}

void MapPlayer::showBubble() {
  if (!Options::keyboard || shownBubble) return;
  bubble = shownBubble = true;
}

// ---------------------------------------------------------------- looks

stage::Point MapPlayer::middle() const { return {x, y - 28}; }

void MapPlayer::draw(stage::Canvas& canvas) const {
  std::size_t side = std::size_t(std::find(SIDES.begin(), SIDES.end(), facing) - SIDES.begin()) % 4;
  anim::Pose pose;
  auto through = [&](Frames from, Frames to) { return double(frame() - from) / (to - from); };
  if (frame() >= STEP && frame() < STEPPED) pose = {"walk", strides % 2 + (frame() - STEP + 1) / 6.0};
  else if (frame() >= GESTURE && frame() <= GESTURED) pose = {"open", through(GESTURE, GESTURED)};
  else if (frame() >= HEAL && frame() <= HEALED) pose = {"heal", through(HEAL, HEALED)};
  else if (frame() >= WARP) pose = {"warp", through(WARP, WARPED)};
  canvas.push(stage::Matrix::at(0, 0, SIZE, SIZE));
  views[side].draw(canvas, heroTicks(), pose);
  canvas.pop();
  if (!bubble) return;
  canvas.push(stage::Matrix::at(12, -66 + std::sin(double(stage::ticks()) / 5) * 1.5));
  drawBubble(canvas, {}, "!");
  canvas.pop();
}
