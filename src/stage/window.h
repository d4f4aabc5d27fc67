// The window: shows the stage, hands on what the player does, and keeps time.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "stage/picture.h"

namespace stage {

// Opens the window and ticks until leave() is called. `start` builds the first screen, and listens to Input::quit: the
// player wants to close the window. Answers the program's exit status.
int play(const std::string& title, const std::function<void()>& start);
void leave();

// The pointer over all that can be pressed; (x, y) is its finger tip.
void setHand(const Bitmap& picture, int x, int y);
// What stands for the game among other windows.
void setIcon(const Bitmap& picture);

// What the player's desktop speaks, the best first: "pt_BR", "pt", "en" ...
std::vector<std::string> desktopLanguages();

// Several times as fast as usual, for who is looking for something.
void setSpeed(int times);

void setFullscreen(bool on);
// 1 to 6: from the usual size upward.
void setWindowSize(int size);

}  // namespace stage
