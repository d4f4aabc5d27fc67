#include "state/debug.h"

#include <unistd.h>

#include <chrono>
#include <fstream>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "stage/window.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/field_state.h"

namespace Debug {
namespace {

int megabytes() {
  long pages = 0;
  std::ifstream("/proc/self/statm") >> pages >> pages;  // the second number: pages in memory
  return int(pages * sysconf(_SC_PAGESIZE) >> 20);
}

class Frame : public stage::Clip {
 public:
  Frame() : Clip("frame") {
    moveTo(-stage::areaX, -stage::areaY);
    auto& button = make<kit::Button>(70, 26, "debug", "grey");
    button.name = "debugButton";
    button.moveTo(8, 76);
    button.onUse = debug;
  }
  void show(int clips) {
    busy = clips;
    if (++ticks % stage::ticksPerSecond) return;
    const auto now = std::chrono::steady_clock::now();
    const double passed = std::chrono::duration<double>(now - std::exchange(before, now)).count();
    fps = std::min(stage::ticksPerSecond, int(stage::ticksPerSecond / passed + 1));
    memory = megabytes();
  }
  void draw(stage::Canvas& canvas) const override {
    auto style = kit::number(13);
    double down = 8;
    for (auto& line : {std::to_string(fps) + " FPS", std::to_string(memory) + " MB", std::to_string(busy) + " busy"}) {
      kit::write(canvas, 10, down, line, style);
      down += 20;
    }
    kit::write(canvas, 10, 108, children, style);
  }
  std::string children;

 private:
  int ticks = 0, fps = 0, memory = megabytes(), busy = 0;
  std::chrono::steady_clock::time_point before = std::chrono::steady_clock::now();
};

stage::Link<Frame> frame;

}  // namespace

void display() {
  const bool fight = Game::mode == Game::BATTLE && Battle::stage;
  const int busy = fight ? Battle::stage->checkBusy() : 0;
  if (frame && (!fight || !showNumbers)) frame->remove();
  if (!fight || !showNumbers) return;
  if (!frame) frame = stage::root().make<Frame>();
  frame->show(busy);
}

void debug() {
  if (!frame || !Battle::stage) return;
  frame->children = "STAGE CHILDREN: ";
  int index = 0;
  for (auto& child : Battle::stage->children()) frame->children += "\n" + std::to_string(index++) + "  " + child->name;
}

void setLevel(int levels, Player& hero) {
  for (int i = 0; i < levels; ++i) {
    hero.EXP += hero.EXPnext;
    hero.levelUp();
  }
}

void getWarps() { FieldState::warpData.fill(true); }
void getParty() {
  Players::getZari();
  Players::getDuzeror();
  Players::getZeviz();
}
void getItems() {
  for (Item* item : Items::ALL_ITEMS)
    if (item) ++item->quantity;
}
void getEquips() {
  for (Equip* piece : Equips::ALL_EQUIPS)
    if (piece) {
      piece->owned = true;
      piece->level = 1;
    }
}
void maxEquips() {
  for (Equip* piece : Equips::ALL_EQUIPS)
    if (piece) {
      piece->owned = true;
      piece->level = piece->maxLevel();
    }
}
void maxSkills() {
  for (Spell* spell : Spells::ALL_SPELLS)
    if (spell) {
      spell->owned = true;
      spell->level = spell->levels();
    }
}
void getLevel() {
  for (Player* hero : Players::PLAYERS)
    if (hero) setLevel(1, *hero);
}
void getAP() {
  for (Player* hero : Players::PLAYERS)
    if (hero) hero->AP += 100000;
}
void getMoney() { SaveData::money += 100000; }
void toggleWalkThrough() { Options::walkThroughWalls = !Options::walkThroughWalls; }
void toggleBestiary() { bestiary = !bestiary; }
void toggleSpeed() {
  static bool fast = false;
  stage::setSpeed((fast = !fast) ? 4 : 1);
}
void toggleWeakFoes() { weakFoes = !weakFoes; }
void fullScreen() { stage::setFullscreen(true); }
void incQuest() { SaveData::questNo = SaveData::questNo % 3 + 1; }

}  // namespace Debug
