// The progress of the game that is being played: counters, money, and all that makes up a save.
#pragma once
#include <string>

namespace SaveData {

inline bool inGame = false;  // play time counts
inline int playTime = 0;     // seconds
inline int money = 0;
constexpr int moneyMax = 999999999;
inline double summonPower = 0;
inline double maxDamage = 0;  // the hardest blow a hero dealt a foe
inline int playersWounded = 0, foesDefeated = 0;
inline int chestsOpened = 0, secretsFound = 0, stepsWalked = 0;
inline int endlessBattlesScore = 0;  // most waves beaten in a row
inline int questNo = 1;  // the round of the story
inline int title = 1;    // the picture behind the title screen

void init();  // a new game
void saveGame(const std::string& name = "autosave");
void completeGame();

}  // namespace SaveData
