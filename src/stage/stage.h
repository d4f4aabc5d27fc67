// The stage itself: the root of all clips, time, and what the player does. 30 ticks a second, in this order:
//
//   1. Input, timers, finished sounds, replies and messages, one after the other. While the game stands still, only
//      this happens.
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

// Pauses the game while its window is in the background: a tick then does only its first step.
void setStill(bool still);
bool still();

// Runs in every tick, in the order of registration, until stopTimer().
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
  bool again = false;  // the press may be the second of a double click, as any by hand; the key is held
};
void input(Input what);
// A press doesn't count if it hits what has appeared in place of another menu less than 0.7 s after the last one. Two
// calls ignore more: for some ticks, presses at the place of the last one, and repeated taps on enter or space. Whoever
// pauses for 0.7 s is always heard.
//
// Where the second press of a double click would do harm within one menu, like paying twice.
void ignoreDoubleClick(int ticks = 15);
// Where a text ends or a question opens, which may come unexpected while the player still pages. Lasts for 2 s.
void ignoreHammering();
Point pointer();  // on the canvas
bool pressed();  // the button is down, or went down in this tick
// Calls `run` for every input of this kind, wherever the pointer is. Returns a number for stopListening().
int listen(Input::Kind kind, std::function<void(const Input&)> run);
void stopListening(int number);
// For windows over the game: while `holder` is on the stage, pressed keys go only to `run`, and listeners get no right
// clicks or dropped files. The last holder has the keys; when it goes, the one before gets them back. With a text field
// (a box in the holder's units), `run` also gets the text that the player writes, in any script.
void holdKeys(Clip& holder, std::function<void(const Input&)> run, const Box& field = {});
void freeKeys(Clip& holder);
// The text field that has the keys, in canvas units; empty if there is none.
Box writingAt();

// Draws all that is visible.
void draw(Canvas& canvas);
// The topmost clip at this point that answers the pointer, or none.
Clip* touchedAt(Point there);

}  // namespace stage
