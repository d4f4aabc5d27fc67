// Foes on the map. Touching one begins its battle; an unseen one attacks whoever steps on it.
#include <algorithm>

#include "anim/signs.h"
#include "data/foe_kinds.h"
#include "stage/chance.h"
#include "stage/clock.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/things.h"

MapFoe::MapFoe(Maps& maps, const MapScreen::Thing& plan)
    : Creature(maps, plan), unseen(plan.says("unseen")), start(stage::looks.below(300)) {
  if (unseen) return;
  figure = look(plan.word(0));
  size = sizeOf(figure);
}

anim::Figure MapFoe::look(std::string_view name) {
  const FoeKind* kind = Foes::find(name);
  if (!kind || !kind->clip) return {};
  int variant = stage::december() && kind->decemberVariant ? kind->decemberVariant : kind->firstVariant;
  return anim::Figure::foe(std::string(kind->clip->name.text()), variant);
}

double MapFoe::sizeOf(const anim::Figure& figure) {
  stage::Box box = figure.box();
  return std::min({0.43, 150 / std::max(1.0, box.width), 135 / std::max(1.0, box.height)});
}

void MapFoe::place() {
  const int fate = Maps::mark(Maps::foeData, maps.screenNo(), number);
  if (fate == Maps::DONE || (fate == Maps::BEATEN_FOR_NOW && !unseen)) {
    state = 1;
    const auto bed = maps.screen->asleep.find(number);
    asleep = fate == Maps::DONE && bed != maps.screen->asleep.end();
    visible = asleep;
    if (asleep) moveTo(bed->second.x * CELL_WIDTH + CELL_WIDTH / 2, bed->second.y * CELL_HEIGHT + FOOT);
    return;
  }
  tile(unseen ? UNSEEN_FOE : FOE);
}

void MapFoe::use(MapPlayer& hero) {
  if (unseen || state) return;
  maps.interact.clear();
  hero.gesture();
  fight(hero);
}

void MapFoe::arrive(MapPlayer& hero) {
  if (!unseen || state || maps.busy) return;
  maps.interact.clear();
  fight(hero);
}

void MapFoe::fight(MapPlayer& hero) {
  state = 1;
  if (Debug::skipBattles) {
    Maps::foeData[maps.screenNo()][number] = Maps::DONE;
    tile(FREE);
    return place();
  }
  hero.busy = true;
  Game::battleNo = number;
  Game::met = unseen ? nullptr : Foes::find(plan.word(0));
  Game::mapNo = maps.screenNo();
  maps.startBattle();
}

void MapFoe::draw(stage::Canvas& canvas) const {
  if (!figure) return;
  const double now = asleep || Options::idleFoes ? double(stage::ticks() + start) : 0;
  canvas.push(stage::Matrix::at(0, 0, size, size));
  if (!asleep) {
    figure.draw(canvas, now);
  } else {
    const anim::Pose lying{"fall", 1};
    canvas.push(anim::breath(now));
    figure.draw(canvas, 0, lying);
    canvas.pop();
    anim::drawSnores(canvas, figure.anchor("point4", lying), now);
  }
  canvas.pop();
}
