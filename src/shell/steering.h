// The title without a mouse: arrow keys lead the pointer from one button to the next and push sliders, enter presses,
// escape goes back. So does a right click, as in the rest of the game.
#pragma once
#include "stage/stage.h"

void steerByKeys();  // from now on; once
// One key that went down, on whatever is on top just now: for windows that hold the keys.
void steer(const stage::Input& key);
