// Pages without a mouse: arrow keys lead the pointer from one button to the next and push sliders, enter presses,
// escape goes back.
#pragma once
#include "stage/stage.h"

// Turns this on for the title and its pages. A right click goes back there, too, as in the rest of the game.
void steerByKeys();
// Handles one pressed key on whatever is on top. For clips that hold the keys (stage::holdKeys).
void steer(const stage::Input& key);
