// Medals are won once and kept across all games on this machine. Their store also holds what belongs to the player
// rather than to one game: whether the gallery is open, the best endless battle, and the light on the title.
#pragma once
#include <string_view>

#include "data/medals.h"
#include "stage/json.h"

namespace Medals {

// Unlocks a medal, unless it is `epic` and a cheat is on. `epic` and `acable` ones are also aced if isAce().
void unlock(std::string_view id);
bool isAce();
int countMedals();
void resetMedals();

inline Medal* current = nullptr;  // the medal that MedalBox shows

void saveMisc();
void loadMisc();
stage::Json record();
// Takes over a record from outside. If any value is wrong, it returns false and changes nothing.
bool loadMisc(const stage::Json& record);

stage::Json sendMedals();  // all `unlocked`, in the order of MEDALS
// Adds the medals of an imported save, and its endless battle score if that is better.
void addFrom(const stage::Json& save);

}  // namespace Medals
