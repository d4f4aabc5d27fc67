// The stage itself: the root of all clips, time, and what the player does. 30 ticks a second, in this order:
//
//   1. Input, timers, finished sounds, replies and messages, one after the other. Only this while the game stands
//   still.
//   2. What was registered with eachTick(), in that order.
//   3. Every playing clip moves one frame on; one whose frame's script is still due stays.
//   4. The scripts that are due, parents before children, back to front, until none is left.
//
// Ticking changes the game, drawing never does: without a window it all runs far faster than real time.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

namespace stage {

constexpr int ticksPerSecond = 30;
constexpr int canvasWidth = 1000, canvasHeight = 560;
// The game area of 700 x 500, where the root's own (0, 0) lies.
constexpr int areaX = 150, areaY = 30;

Clip& root();
void tick();
long ticks();  // since the start
// Back to an empty stage (tests).
void clear();

// The game stands still while the window is in the background; timers and events go on.
void setStill(bool still);
bool still();

// Run in every tick, in the order of registering, until they are taken off.
int eachTick(std::function<void()> run);
// Timers count ticks: 333 ms are 10. `every` repeats until stopped.
int after(int milliseconds, std::function<void()> run);
int every(int milliseconds, std::function<void()> run);
void stopTimer(int number);  // also what eachTick() returned
bool runs(int number);       // it is still registered

// Input comes from the window or from tests; it is delivered at the start of the next tick.
struct Input {
  enum Kind {
    move,
    press,
    release,
    rightPress,
    rightRelease,
    keyDown,
    keyUp,
    letters,
    leave,
    activate,
    deactivate,
    quit,
    drop
  } kind;
  Point at{};          // on the canvas
  std::string key{};   // "left", "a", "escape", "return" ...; the letters written; the path of a dropped file
  bool again = false;  // the second press of a double click, and any after it; a key that is held
};
void input(Input what);
// What has just come up under the pointer isn't meant by a double click on what was there before.
void settle();
Point pointer();  // on the canvas
bool pressed();
// Who wants to know of every move, release or key, wherever the pointer is. Returns a number for stopListening().
int listen(Input::Kind kind, std::function<void(const Input&)> run);
void stopListening(int number);
// While this clip is on the stage, nobody else hears of a key that goes down, of the right button or a dropped file: it
// is a window over the game. The last one who asks has them, and gives them back to the one before. With a field that
// he writes in (a box of his own), he also hears the letters, in any script.
void holdKeys(Clip& holder, std::function<void(const Input&)> run, const Box& field = {});
void freeKeys(Clip& holder);
// Where on the canvas somebody is writing; empty if nobody is.
Box writingAt();

// Draws all that is visible.
void draw(Canvas& canvas);
// The topmost clip at this point that answers the pointer, or none.
Clip* touchedAt(Point there);

}  // namespace stage
