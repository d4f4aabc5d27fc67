// What the whole game shares: which screen is on, the party, and the way from the map into a battle and back.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/identifiers.h"
#include "stage/clip.h"

class Maps;
class Player;
struct FoeKind;
namespace battles {
struct Wave;
}

namespace Game {

inline const std::string BATTLE = "battle", MAP = "map", MAIN_MENU = "main menu";
inline std::string mode = MAIN_MENU;

inline stage::Link<Maps> maps;  // the field, while it is shown

inline std::vector<Player*> party;  // in party order; three fight, a fourth stands by

// The battle under way or just fought: its number on the map screen, and the screen's.
inline int battleNo = 0, mapNo = 0;
inline int background = 11;
inline const std::vector<battles::Wave>* foes = nullptr;
inline const FoeKind* met = nullptr;  // the kind touched on the map: the first such foe gets the same look in battle
inline bool respawnable = false;
// Where the map resumes after the battle: screen column and row, then the hero's. Otherwise empty.
inline std::vector<int> tempSave;

// Run after a victory. Foes may replace them as they are built (FoeKind::victory, FoeKind::also).
inline std::function<void()> onDeath, onDeath2;
inline std::vector<std::string> onDeathList;  // medals that onDeath unlocks

inline bool fleeable = true, win = false, gameOver = false;
inline bool skipAutosave = false;  // after a battle: entering the area again doesn't autosave

void init();         // the party is Vuza alone
void startBattle();  // once the map has faded out
void endBattle();    // after win (and gameOver) are set

}  // namespace Game

// Flags shared by battle rules, foes, clips and menus.
namespace Global {

inline bool battleMode = false;    // on Mount Draft: foes take the party's level and give no rewards
inline bool battleSummit = false;  // on the summit screens of Mount Draft
inline bool endlessBattle = false;
inline int endlessBattleWave = 0;
inline bool spawnFlag = false;  // set when a foe summons another: later foes of an endless battle take spawnLevel
inline int spawnLevel = 1;
inline int battleState = 0;  // phase of the final battles
inline bool slime = false;   // a hero is a slime at present: the status SLIME lands on nobody else
inline bool drainFlag = false;
inline Element::Id element = Element::NONE;  // of the hit being shown
inline int itemIcon = 0;                     // icon number of the item that is thrown or held
inline int circle = 1;
inline int monster = 1;  // look of the acting foe, for its effects
inline int pos = 0;      // equipment slot chosen in the field menu: 1 weapon, 2 hat, 3 armour, 4 to 6 flairs

}  // namespace Global
