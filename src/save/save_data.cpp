#include "save/save_data.h"

#include "data/constants.h"

namespace SaveData {

void init() {
  playTime = playersWounded = foesDefeated = 0;
  maxDamage = 0;
  money = Constants::STARTING_MONEY;
  questNo = 1;
}

void completeGame() {}

}  // namespace SaveData
