// The parts of puzzles: doors and spikes, levers, pedestals, torches.
#include "anim/icon_art.h"
#include "data/items.h"
#include "stage/sound.h"
#include "state/medals.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/things.h"
#include "world/weather.h"

// ---------------------------------------------------------------- doors and spikes

namespace {
enum Moves { SHUT = 1, OPENS = 3, OPEN = 10, CLOSES = 11, CLOSED = 18 };
}

Barrier::Barrier(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), door(plan.kind == "door") {
  frames = CLOSED;
  look = !door ? "spikes" : plan.says("steel") ? "door-steel" : "door";
  show(look);
  open = Theme::find(maps.screen->theme).picture(look + (door ? "-open" : "-down"));
}

void Barrier::place() { tile(WALL); }

void Barrier::obey(bool holds) {
  if (holds == (state == 1)) return;
  // While it moves it can't turn round: script() calls this again on arrival.
  if (playing) return;
  go(holds ? OPENS : CLOSES);
  // One that was open before makes no noise when the hero comes in or back from a fight.
  if (stage::ticks() > placed) stage::playSound(door ? "door" : "spikes");
}

void Barrier::script() {
  switch (frame()) {
    case OPENS:
      ++maps.busy;
      break;
    case CLOSES:
      ++maps.busy;
      stand();
      break;
    case OPEN - 1:
      if (look == "door-steel") Medals::unlock("powerup");
      break;
    case OPEN:
    case CLOSED:
      stop();
      state = frame() == OPEN;
      tile(!state ? WALL : plan.says("into") ? CAVE_ENTRANCE : FREE);
      if (state) y = cell.y * CELL_HEIGHT + 2;  // sorted behind the hero
      --maps.busy;
      obey(maps.holds(plan.when));
      break;
    default:
      break;
  }
}

// A barrier that opens sinks into the ground.
void Barrier::draw(stage::Canvas& canvas) const {
  double sunk = 0;
  if (frame() >= CLOSES) sunk = 1 - (frame() - CLOSES) / 7.0;
  else if (frame() >= OPENS) sunk = (frame() - OPENS) / 7.0;
  if (sunk > 0) canvas.picture(open, stage::Matrix::at(0, cell.y * CELL_HEIGHT + FOOT - y), {float(sunk)});
  if (sunk >= 1) return;
  stage::Box box = picture.box();
  canvas.pushClip({box.x, box.y, box.width, box.height});
  canvas.picture(picture, stage::Matrix::at(0, sunk * box.height), {float(1 - sunk * 0.5)});
  canvas.pop();
}

// ---------------------------------------------------------------- levers

Lever::Lever(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), id(plan.whole(0)) {
  frames = 8;
  at(8, [this] {
    go(1, false);
    Maps::switchData[id] = !state;
    place();
    this->maps.turnSwitch();
  });
}

void Lever::place() {
  state = Maps::on(id);
  show(state ? "switch-on" : "switch");
  tile(SWITCH);
}

void Lever::use(MapPlayer& hero) {
  maps.interact.clear();
  hero.gesture();
  stage::playSound("lever");
  go(2);
}

// ---------------------------------------------------------------- pedestals

Pedestal::Pedestal(Maps& maps, const MapScreen::Thing& plan)
    : MapThing(maps, plan), id(plan.whole(0)), takeOnly(plan.says("take")), item(Items::find(plan.word(1))) {
  frames = 6;
  at(6, [this] { go(1, false); });  // the hero's hand has arrived
}

void Pedestal::place() {
  state = Maps::on(id);
  show("ped");
  // A pedestal that only gives is a mere wall once it is empty.
  tile(!state && takeOnly ? WALL : PEDESTAL);
}

void Pedestal::use(MapPlayer& hero) {
  maps.interact.clear();
  if (!item) return;
  hero.gesture();
  if (!state && item->quantity <= 0) return showMissing(item);
  Maps::switchData[id] = !state;
  if (state) maps.menu.showTreasure({{.item = item}});
  else --item->quantity;
  stage::playSound("equip");
  go(2);
  place();
  maps.turnSwitch();
}

// The item on a pedestal is drawn over the cell behind.
bool Pedestal::covers(stage::Point at) const {
  constexpr stage::Box goods{-17, -61, 34, 34};
  return MapThing::covers(at) || (state && item && goods.contains(at));
}

void Pedestal::draw(stage::Canvas& canvas) const {
  MapThing::draw(canvas);
  const bool filled = frame() == 1 ? state : !state;  // until the hand arrives, what was there is still seen
  if (filled && item) canvas.picture(anim::icon(item->icon), stage::Matrix::at(-17, -61, 0.68, 0.68));
}

// ---------------------------------------------------------------- torches

Torch::Torch(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan) {
  frames = 15;
  at(8, [this] { show("torch-lit"); });
  at(14, [] { Medals::unlock("flash"); });
  at(15, [this] {
    stop();
    tile(WALL);
    this->maps.addLight();
  });
}

void Torch::place() {
  state = Maps::mark(Maps::torchData, maps.screenNo(), number) == Maps::DONE;
  show(state ? "torch-lit" : "torch");
  tile(state ? WALL : ::TORCH);
  if (state) ++maps.lightness;
}

void Torch::use(MapPlayer& hero) {
  maps.interact.clear();
  hero.gesture();
  if (!Items::candle->quantity) return showMissing(Items::candle);
  if (state) return;
  state = 1;
  Maps::torchData[maps.screenNo()][number] = Maps::DONE;
  stage::playSound("torch");
  go(2);
}

void Torch::draw(stage::Canvas& canvas) const {
  MapThing::draw(canvas);
  if (state && (frame() == 1 || frame() > 8)) drawSparks(canvas, Theme::find(maps.screen->theme), 0, -62);
}
