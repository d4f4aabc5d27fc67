/*
 * Moves the whole battle stage by setting its y from a table with one height per frame. After a
 * shake the clip rests on frame 1 until it is sent to a label again.
 */
#include "battle/ui/screen_shake.h"

#include "battle/battle.h"
#include "battle/battle_stage.h"

// The stage's y on each frame.
static constexpr int heights[] = {0,                                                               // at rest
                                  -7,  7,  -6,  6,  -5,  5,  -3,  -3, -2, 2, -1, 1, -1, 0,         // small
                                  -16, 15, -14, 14, -13, 12, -11, 10, -9, 8, -7, 7, -6, 6, -5, 5,  // big
                                  -3,  -3, -2,  2,  -1,  1,  -1,  0};

ScreenShake::ScreenShake() : Clip("shake") {
  frames = int(std::size(heights));
  // Frame 1 is rest, so the small shake's 14 heights fill frames 2 to 15 and the big one starts at
  // 16. A change to the table has to move the labels too.
  label("small", 2);
  label("big", 16);
  touchable = false;
  stop();
}

void ScreenShake::script() {
  const int now = frame();
  if (Battle::stage) Battle::stage->y = heights[now - 1];
  if (now == 15 || now == 40) go(1, false);
  if (now == 1 || now == 15 || now == 40) stop();
}
