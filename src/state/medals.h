// Medals: won once, kept for ever, over all games on this machine. With them is kept what else belongs to the player
// and not to one game: the open gallery, the best endless battle, and the light over the title's valley.
#pragma once
#include <string_view>

#include "data/medals.h"
#include "stage/json.h"

namespace Medals {

// Harmless for one that is unlocked already. The hardest ones aren't won with cheats, and are aced on the highest
// difficulty with every challenge.
void unlock(std::string_view id);
bool isAce();
int countMedals();
void resetMedals();

inline Medal* current = nullptr;  // what the notice shows

void saveMisc();
void loadMisc();
stage::Json record();
// One that comes from outside: false, and nothing changed, if anything in it is wrong.
bool loadMisc(const stage::Json& record);

stage::Json sendMedals();  // all `unlocked`, in the order of MEDALS
// Those that a save from elsewhere brings along, and its best endless battle.
void addFrom(const stage::Json& save);

}  // namespace Medals
