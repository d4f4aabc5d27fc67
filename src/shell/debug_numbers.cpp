/*
 * Shows frame rate, memory and busy clips over a battle. display() creates the frame when it is
 * first needed, feeds it on each call and removes it once the battle or the setting ends; debug()
 * fills in its list of children.
 */
#include "shell/debug_numbers.h"

#include <unistd.h>

#include <chrono>
#include <fstream>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"

namespace Debug {
namespace {

int megabytes() {
  long pages = 0;
  std::ifstream("/proc/self/statm") >> pages >> pages;  // the second number: pages in memory
  // Shifting by 20 turns bytes into megabytes: 25600 pages of 4096 bytes are 100.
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
    // The busy count is fresh on every call, the rest only once per ticksPerSecond calls.
    if (++ticks % stage::ticksPerSecond) return;
    const auto now = std::chrono::steady_clock::now();
    const double passed = std::chrono::duration<double>(now - std::exchange(before, now)).count();
    // The added 1 makes up for the fraction that int() drops; the limit then keeps a punctual
    // second from showing one frame too many.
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

void display(int busyClips) {
  if (!showNumbers || Game::mode != Game::BATTLE || !Battle::stage) {
    if (frame) frame->remove();
    return;
  }
  if (!frame) frame = stage::root().make<Frame>();
  frame->show(busyClips);
}

void debug() {
  if (!frame || !Battle::stage) return;
  // Starts the list afresh. It shows the children at the moment of the press and doesn't follow
  // later changes.
  frame->children = "STAGE CHILDREN: ";
  int index = 0;
  for (auto& child : Battle::stage->children()) frame->children += "\n" + std::to_string(index++) + "  " + child->name;
}

}  // namespace Debug
