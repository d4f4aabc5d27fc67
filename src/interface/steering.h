// Pages without a mouse: arrow keys lead the pointer from one button to the next and push sliders, enter presses,
// escape goes back.
#pragma once
#include "stage/stage.h"

// The title, from now on. There a right click goes back, too, as in the rest of the game.
void steerByKeys();
// One key that went down, on whatever is on top just now: for windows that hold the keys.
void steer(const stage::Input& key);
