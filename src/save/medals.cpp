#include "save/medals.h"

#include "shell/debug.h"

namespace Medals {

void unlock(std::string_view id) {
  if (Debug::trailerMode) return;
  if (Medal* medal = find(id)) medal->unlocked = true;
}

void loadMisc() {}
void saveMisc() {}

}  // namespace Medals
