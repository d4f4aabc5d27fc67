// Blocks that the hero pushes, and those that a key opens.
#include <algorithm>

#include "data/items.h"
#include "stage/sound.h"
#include "state/medals.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/things.h"

PushBlock::PushBlock(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), ice(plan.says("ice")) {
  frames = 13;
  show(ice ? "push-ice" : "push");
}

// A block stands on its goal if the screen is solved, where it stood if the game was just loaded, else where the layout
// puts it.
void PushBlock::place() {
  auto solved = Maps::blockData.find(maps.screenNo());
  if (solved != Maps::blockData.end() && solved->second.count(number)) cell = solved->second.at(number);
  if (auto loaded = Maps::blockDataLoad.find(number); loaded != Maps::blockDataLoad.end()) {
    cell = loaded->second;
    Maps::blockDataLoad.erase(loaded);
  }
  stand();
  tile(ice ? ICE_BLOCK : PUSH_BLOCK);
}

void PushBlock::use(MapPlayer& hero) {
  maps.interact.clear();
  way = stepTo(hero.facing);
  hero.gesture();
  if (maps.isSolved() || maps.tileAt(cell + way) != PUSH_SPACE) return stage::playSound("refused");
  stage::playSound(ice ? "ice" : "push");
  go(2);
}

// The block moves by one cell in ten ticks, on frames 2 to 11.
void PushBlock::script() {
  if (frame() == 1) return;
  if (frame() == 2) {
    tile(PUSH_SPACE);
    ++maps.busy;
  }
  if (frame() <= 11) {
    x += way.x * CELL_WIDTH / 10.0;
    y += way.y * CELL_HEIGHT / 10.0;
  }
  if (frame() == 10 && !ice) Medals::unlock("strength");
  if (frame() == 12) land();
}

void PushBlock::land() {
  go(1, false);
  cell = cell + way;
  stand();
  tile(ice ? ICE_BLOCK : PUSH_BLOCK);
  --maps.busy;
  const bool slides = ice && (cell + way).inside() && maps.tileAt(cell + way) == PUSH_SPACE;
  if (slides) return go(2);
  maps.checkBlocks();
  if (ice) stage::playSound("ice2");
}

// The block's emblem shines while it rests on a goal.
void PushBlock::draw(stage::Canvas& canvas) const {
  MapThing::draw(canvas);
  if (frame() == 1 && maps.screen->at(cell) == 'o') canvas.picture(Theme::find(maps.screen->theme).picture("push-lit"));
}

KeyBlock::KeyBlock(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), item(Items::find(plan.word(0))) {
  frames = 29;
  const std::string key(plan.word(0));
  show("key-" + key.substr(0, key.find("key")));  // "goldkey": the picture "key-gold"
  at(27, [] { Medals::unlock("keys"); });
  at(29, [this] {
    --this->maps.busy;
    open();
  });
}

void KeyBlock::place() {
  if (Maps::mark(Maps::keyData, maps.screenNo(), number) == Maps::DONE) open();
  else tile(::KEY_BLOCK);
}

void KeyBlock::open() {
  state = 1;
  stop();
  visible = false;
  tile(FREE);
}

void KeyBlock::use(MapPlayer& hero) {
  maps.interact.clear();
  if (state) return;
  hero.gesture();
  if (!item || item->quantity <= 0) return showMissing(item);
  --item->quantity;
  state = 1;
  Maps::keyData[maps.screenNo()][number] = Maps::DONE;
  ++maps.busy;
  stage::playSound("unlock");
  go(2);
}

void KeyBlock::draw(stage::Canvas& canvas) const {
  const double gone = frame() / 29.0, height = std::clamp(1 - (frame() - 12) / 17.0, 0.05, 1.0);
  canvas.push(stage::Matrix::at(0, 0, 1, height), {float(1 - gone * gone)});
  MapThing::draw(canvas);
  canvas.pop();
}
