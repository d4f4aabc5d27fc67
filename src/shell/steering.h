// The title without a mouse: arrow keys lead the pointer from one button to the next and push sliders, enter presses,
// escape goes back. So does a right click, as in the rest of the game.
#pragma once

void steerByKeys();  // from now on; once
