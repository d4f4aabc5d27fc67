/*
 * Writes straight into the global tables and settings of the game, skipping null entries in the
 * tables of items, equipment, spells and heroes. Quantities, AP and money add up over repeated
 * calls, while the toggles flip back on the second one.
 */
#include "pilot/debug.h"

#include "battle/player.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "stage/window.h"
#include "state/debug.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/field_state.h"

namespace Debug {

void setLevel(int levels, Player& hero) { hero.gainLevels(levels); }

void getWarps() { FieldState::warpData.fill(true); }
void getParty() {
  Players::getZari();
  Players::getDuzeror();
  Players::getZeviz();
}
void getItems() {
  for (Item* item : Items::ALL_ITEMS)
    if (item) ++item->quantity;
}
// Sets the level of pieces already owned back to 1 as well, so a call after maxEquips undoes its
// levels.
void getEquips() {
  for (Equip* piece : Equips::ALL_EQUIPS)
    if (piece) {
      piece->owned = true;
      piece->level = 1;
    }
}
void maxEquips() {
  for (Equip* piece : Equips::ALL_EQUIPS)
    if (piece) {
      piece->owned = true;
      piece->level = piece->maxLevel();
    }
}
void maxSkills() {
  for (Spell* spell : Spells::ALL_SPELLS)
    if (spell) {
      spell->owned = true;
      spell->level = spell->levels();
    }
}
void getLevel() {
  for (Player* hero : Players::PLAYERS)
    if (hero) setLevel(1, *hero);
}
void getAP() {
  for (Player* hero : Players::PLAYERS)
    if (hero) hero->AP += 100000;
}
void getMoney() { SaveData::money += 100000; }
void toggleWalkThrough() { Options::walkThroughWalls = !Options::walkThroughWalls; }
void toggleBestiary() { bestiary = !bestiary; }
void toggleSpeed() {
  // Remembers only its own switching; a speed set elsewhere isn't noticed.
  static bool fast = false;
  fast = !fast;
  stage::setSpeed(fast ? 4 : 1);
}
void toggleWeakFoes() { weakFoes = !weakFoes; }
void fullScreen() { stage::setFullscreen(true); }
// Cycles through 1, 2 and 3: from 3 it goes to 3 % 3 + 1 = 1.
void incQuest() { SaveData::questNo = SaveData::questNo % 3 + 1; }

}  // namespace Debug
