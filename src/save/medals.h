// Medals: won once, kept for ever, over all games on this machine.
#pragma once
#include <string_view>

#include "data/medals.h"

namespace Medals {

// Harmless for one that is unlocked already.
void unlock(std::string_view id);
void loadMisc();
void saveMisc();

}  // namespace Medals
