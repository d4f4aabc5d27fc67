// Somebody of ordinary skill who plays the battles: strikes where it hurts, heals before it is too late, reads what is
// said and takes the rewards.
#pragma once

namespace pilot {

inline bool autoOn = false;
void playBattle();  // what there is to do in this tick, if anything

}  // namespace pilot
