// Chickens and pigs, the slime bunny that heals, and the slime cats that warp the hero.
#include <algorithm>

#include "data/texts.h"
#include "interface/panels.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/screen_fader.h"
#include "world/things.h"

Animal::Animal(Maps& maps, const MapScreen::Thing& plan)
    : Creature(maps, plan, anim::Figure::animal(plan.says("pig") ? "Pig" : "Chicken")), chicken(!plan.says("pig")) {
  frames = 30;
  at(28, [this] {
    if (chicken) Medals::unlock("chicken");
  });
  at(30, [this] { go(1, false); });
}

void Animal::use(MapPlayer& hero) {
  maps.interact.clear();
  hero.gesture();
  stage::playSound(chicken ? "chicken" : "pig");
  go(2);
}

void Animal::draw(stage::Canvas& canvas) const {
  const double start = number * 67 + cell.x * 31;
  const long beat = stage::ticks() / 40 + number * 7 + cell.y;
  const bool plays = beat * 2654435761u % 5 == 0;  // in a fifth of all beats, by chance
  anim::Pose pose;
  if (frame() > 1) pose = {"startle", (frame() - 1) / 29.0};
  else if (plays) pose = {chicken ? "peck" : "hop", double(stage::ticks() % 40) / 40};
  drawFigure(canvas, start, pose);
}

HealingBunny::HealingBunny(Maps& maps, const MapScreen::Thing& plan)
    : Creature(maps, plan, anim::Figure::animal("Bunny")) {
  frames = 53;
  at(22, [this] {
    if (this->maps.player) this->maps.player->getHeal();
  });
  at(49, [this] { --this->maps.busy; });
  at(53, [this] { go(1, false); });
}

void HealingBunny::use(MapPlayer& hero) {
  maps.interact.clear();
  ++maps.busy;
  hero.gesture();
  hero.facing = DOWN;
  stage::playSound("heal");
  go(2);
}

void HealingBunny::draw(stage::Canvas& canvas) const {
  drawFigure(canvas, number * 50, frame() > 1 ? anim::Pose{"hug", (frame() - 1) / 52.0} : anim::Pose{});
}

static constexpr int STROKED = 33;  // the frame from which a warp cat melts

WarpCat::WarpCat(Maps& maps, const MapScreen::Thing& plan)
    : Creature(maps, plan, anim::Figure::animal("WarpCat", plan.number + 1)) {
  frames = 71;
  at(36, [this] { this->maps.warpID = number; });
  at(54, [this] {
    if (this->maps.player) this->maps.player->getWarp();
  });
  at(70, [this] { this->maps.fader->go("fadeOut"); });
  at(71, [this] { stop(); });
}

void WarpCat::place() {
  visible = Maps::warpData[std::size_t(number)];
  tile(visible ? HELPER : WALL);
}

void WarpCat::use(MapPlayer& hero) {
  maps.interact.clear();
  ++maps.busy;
  hero.gesture();
  hero.facing = DOWN;
  stage::playSound("stroke");
  go(STROKED);
}

void WarpCat::draw(stage::Canvas& canvas) const {
  const bool melts = frame() > 1;
  drawFigure(canvas, number * 41, melts ? anim::Pose{"melt", std::min(1.0, (frame() - STROKED) / 26.0)} : anim::Pose{});
  // The cats look alike, so the one that the player points at shows the name of its destination.
  if (melts || !maps.pointsAt(cell)) return;
  const MapScreen* there = MapData::landingOf(*maps.screen, number).screen;
  if (!there || there->name.empty()) return;
  const double half = kit::ribbonWidth(text(there->name), 14) / 2;
  kit::drawRibbon(canvas, std::clamp(x, half + 12, 688 - half) - x, -106, text(there->name), 14);
}
