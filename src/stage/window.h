// The window: shows the stage, hands on what the player does, and keeps time.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "stage/picture.h"

namespace stage {

// Opens the window and ticks until leave() is called. `start` builds the first screen, and listens to Input::quit: the
// player wants to close the window. Returns the program's exit status.
int play(const std::string& title, const std::function<void()>& start);
void leave();
// Puts the window in front of all others, also if it is minimised. False if it wasn't there already.
bool comeForward();

// The pointer over everything that can be clicked; (x, y) is its hot spot.
void setHand(const Bitmap& picture, int x, int y);
void setIcon(const Bitmap& picture);

// The languages of the player's desktop, the preferred one first: "pt_BR", "pt", "en" ...
std::vector<std::string> desktopLanguages();

// So many times as fast as usual (1 to 100), for debugging.
void setSpeed(int times);

void setFullscreen(bool on);
// told(whether the window fills the screen) follows whenever the window has changed its size: the desktop can switch to
// full screen, too.
void onFullscreen(std::function<void(bool)> told);
// 1 to 6: from the usual size upward.
void setWindowSize(int size);
// For a player who hasn't chosen one yet: the largest of the first five that leaves a fifth of the screen free. Where
// the desktop enlarges everything, the usual size would be tiny.
int fittingWindowSize();

}  // namespace stage
