#include "save/save_data.h"

#include "data/constants.h"

namespace SaveData {

void init() {
  playTime = playersWounded = foesDefeated = chestsOpened = secretsFound = 0;
  stepsWalked = -3;  // those that only place the hero
  maxDamage = 0;
  money = Constants::STARTING_MONEY;
  questNo = 1;
}

void saveGame(const std::string&) {}
void completeGame() {}

}  // namespace SaveData
