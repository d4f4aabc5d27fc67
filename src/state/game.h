// What the whole game shares: which screen is on, the party, and the way from the map into a battle and back.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/identifiers.h"
#include "stage/clip.h"

class Maps;
class Player;
struct Medal;
namespace battles {
struct Wave;
}

struct FoeKind;

namespace Game {

inline const std::string BATTLE = "battle", MAP = "map", MAIN_MENU = "main menu";
inline std::string mode = MAIN_MENU;

inline stage::Link<Maps> maps;  // the field, while it is shown

inline std::vector<Player*> party;  // in party order; three fight, a fourth stands by

// The battle under way or just fought: its number on the map screen, and the screen's.
inline int battleNo = 0, mapNo = 0;
inline int background = 11;
inline const std::vector<battles::Wave>* foes = nullptr;
inline const FoeKind* met = nullptr;  // whom the hero touched on the map: he looks the same in battle
inline bool respawnable = false;
// Screen column and row, hero's column and row: where the map takes up again. Empty: nowhere.
inline std::vector<int> tempSave;

// What bosses leave to be done once the battle is won. Both are cleared when it ends.
inline std::function<void()> onDeath, onDeath2;
inline std::vector<std::string> onDeathList;  // medals

inline bool fleeable = true, win = false, gameOver = false;
inline bool skipAutosave = false;  // the next area entry doesn't save: one has just come out of a battle
inline int gagCount = 0;

void init();         // the party is Vuza alone
void startBattle();  // once the map has faded out
void endBattle();    // after win (and gameOver) are set

}  // namespace Game

// Flags that battle rules, foes, clips and menus read from each other.
namespace Global {

inline bool battleMode = false;    // on Mount Draft: foes take the party's level, and nothing is won
inline bool battleSummit = false;  // its summit screens
inline bool endlessBattle = false;
inline int endlessBattleWave = 0;
inline bool spawnFlag = false;  // set by a foe's summons and kept: later endless waves take spawnLevel
inline int spawnLevel = 1;
inline int battleState = 0;  // phase of the last battles
inline bool slime = false;   // no further slime can land
inline bool drainFlag = false;
inline Element::Id element = Element::NONE;  // of the hit being shown
inline int itemIcon = 0;                     // what is shown thrown or held
inline int circle = 1;
inline int monster = 1;  // look of the acting foe, for its effects
inline int pos = 0;      // equipment slot chosen in the field menu: 1 weapon, 2 hat, 3 armour, 4 to 6 flairs

}  // namespace Global
