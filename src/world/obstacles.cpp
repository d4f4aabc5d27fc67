// What a tool clears out of the way: young trees, cracked rocks, and spots where a ladder helps.
#include <algorithm>
#include <cmath>

#include "data/items.h"
#include "stage/sound.h"
#include "state/medals.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/things.h"

struct Obstacle::Kind {
  std::string_view name;
  Item** tool;
  Tile tile;
  FieldState::Marks* done;
  const char *medal, *loot, *sound;
  int medalAt, frames;
};

static const Obstacle::Kind& kindOf(std::string_view name) {
  static const Obstacle::Kind kinds[] = {
      {"tree", &Items::axe, TREE, &FieldState::bushData, "cut", "tree", "chop", 27, 29},
      {"rock", &Items::hammer, ROCK, &FieldState::rockData, "rocksmash", "rock", "smash", 27, 30},
      {"ladder", &Items::stepladder, LADDER, &FieldState::ladderData, "ladder", nullptr, "ladder", 20, 23}};
  return *std::find_if(std::begin(kinds), std::end(kinds), [&](auto& kind) { return kind.name == name; });
}

Obstacle::Obstacle(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), kind(kindOf(plan.kind)) {
  frames = kind.frames;
  // A ladder's word tells what is in the way: "ladder0 3 7 gap" shows "ladder-gap", once it lies there
  // "ladder-gap-laid".
  const std::string name = plan.kind == "ladder" ? "ladder-" + std::string(plan.word(0)) : plan.kind;
  show(name);
  if (plan.kind == "rock") cleared = Theme::find(maps.screen->theme).picture("rock-open");
  if (plan.kind == "ladder") cleared = Theme::find(maps.screen->theme).picture(name + "-laid");
  at(kind.medalAt, [this] { Medals::unlock(kind.medal); });
  at(kind.frames, [this] {
    --this->maps.busy;
    clear();
  });
}

void Obstacle::place() {
  if (Maps::mark(*kind.done, maps.screenNo(), number) == Maps::DONE) clear();
  else tile(kind.tile);
}

void Obstacle::clear() {
  go(1, false);
  state = 1;
  picture = cleared;
  tile(FREE);
  if (kind.tile == LADDER || kind.tile == ROCK) y = cell.y * CELL_HEIGHT + 2;  // sorted behind the hero
}

void Obstacle::use(MapPlayer& hero) {
  maps.interact.clear();
  hero.gesture();
  if (!(*kind.tool)->quantity) return showMissing(*kind.tool);
  if (state) return;
  state = 1;
  (*kind.done)[maps.screenNo()][number] = Maps::DONE;
  ++maps.busy;
  stage::playSound(kind.sound);
  go(2);
  if (!kind.loot) return;
  Goods found;
  for (Item* item : Items::loot(kind.loot))
    if (found.size() < 3) found.push_back({.item = item});  // more don't fit
  if (!found.empty()) maps.menu.showTreasure(found);
}

void Obstacle::draw(stage::Canvas& canvas) const {
  if (!picture) return;
  if (frame() == 1) {
    canvas.picture(picture, stage::Matrix::at(0, state ? FOOT - 2 : 0));  // clear() has moved the foot up
    return;
  }
  const double gone = double(frame()) / kind.frames;
  stage::Matrix place = stage::Matrix::at(std::sin(frame() * 2.3) * 2 * (1 - gone), 0);
  if (kind.tile == TREE) {  // it shakes under the axe, then falls
    const double turned = gone < 0.4 ? std::sin(frame() * 1.9) * 3 : 85 * std::pow((gone - 0.4) / 0.6, 2);
    place = stage::Matrix::at(0, 0, 1, 1, turned);
  }
  canvas.picture(picture, place, {gone > 0.7 ? float((1 - gone) / 0.3) : 1.f});
}
