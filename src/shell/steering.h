// The title without a mouse: arrow keys lead the pointer from one button to the next and push sliders, enter presses,
// escape goes back.
#pragma once

void steerByKeys();  // from now on; once
