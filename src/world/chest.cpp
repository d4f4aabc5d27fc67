// Chests: ordinary ones, secret ones that nobody sees, and those that drop when a riddle is solved.
#include <algorithm>
#include <cmath>

#include "data/medals.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/things.h"

namespace {
enum Frames { REST = 1, OPEN = 2, LID = 7, OPENED_AT = 18, FALL = 26, LANDS = 39, FALLEN = 46 };

void unlockReached(int have, std::initializer_list<const char*> medals) {
  for (auto* medal : medals)
    if (auto* found = Medals::find(medal); found && have >= found->value) Medals::unlock(medal);
}
}  // namespace

Chest::Chest(Maps& maps, const MapScreen::Thing& plan) : MapThing(maps, plan), secret(plan.says("secret")) {
  frames = FALLEN;
  if (plan.says("falls")) state = HIDDEN;
}

void Chest::place() {
  const int done = Maps::mark(Maps::chestData, maps.screenNo(), number);
  if (done == Maps::DONE) {
    state = OPENED;
    show("chest-open");
    return tile(WALL);
  }
  if (state == HIDDEN && !done) return;
  state = CLOSED;
  show("chest");
  tile(CLOSED_CHEST);
}

void Chest::obey(bool holds) {
  if (!holds || state != HIDDEN) return;
  show("chest");
  go(FALL);
}

void Chest::use(MapPlayer& hero) {
  if (state != CLOSED) return;
  maps.interact.clear();
  hero.gesture();
  state = OPENED;
  Maps::chestData[maps.screenNo()][number] = Maps::DONE;
  go(OPEN);
  maps.menu.showTreasure(contentsOf(std::to_string(maps.screenNo()) + ".chest" + std::to_string(number)));
}

void Chest::script() {
  switch (frame()) {
    case OPEN:
      if (secret) {
        unlockReached(++SaveData::secretsFound, {"keeneyes", "eagleeyes"});
        stage::playSound("secret");
      } else {
        unlockReached(++SaveData::chestsOpened, {"treasurehunter", "treasurethief", "treasurecollector"});
        stage::playSound("chest");
      }
      break;
    case LID:
      show("chest-open");
      break;
    case OPENED_AT:
      stop();
      tile(WALL);
      break;
    case FALL:
      ++maps.busy;
      break;
    case LANDS:
      stage::playSound("chestfall");
      break;
    case FALLEN:
      go(REST, false);
      --maps.busy;
      Maps::chestData[maps.screenNo()][number] = Maps::DROPPED;
      place();
      break;
    default:
      break;
  }
}

void Chest::draw(stage::Canvas& canvas) const {
  if (state == HIDDEN && frame() < FALL) return;
  if (!secret) {
    double height = 0, wide = 1;
    if (frame() >= FALL) {
      // Down from the sky, and one small bounce.
      const double t = double(frame() - FALL) / (LANDS - FALL);
      height = t < 1 ? -320 * (1 - t * t) : -14 * std::max(0.0, 1 - std::pow((t - 1) * 4 - 1, 2));
      wide = t > 1 && t < 1.12 ? 1.1 : 1;
    }
    canvas.push(stage::Matrix::at(0, height, wide, 1 / wide));
    MapThing::draw(canvas);
    canvas.pop();
  }
  // The brass glints now and then. Nothing else of a secret chest is ever visible, so it also glints on a still field.
  const long glint = (stage::ticks() + number * 97 + cell.x * 31) % 280;
  if (state != CLOSED || frame() != REST || glint > 14 || (!secret && !Options::idleBackgrounds)) return;
  const double size = 3.4 * std::sin(double(glint) / 14 * M_PI);
  canvas.picture(Theme::find(maps.screen->theme).picture("twinkle"),
                 stage::Matrix::at(secret ? 4 : 11, secret ? -20 : -28, size, size, double(glint) * 3));
}
