// What the game that is being played counts. save/save_data.h keeps it.
#pragma once

namespace SaveData {

inline bool inGame = false;                   // play time counts
inline int playTime = 0, playTimeAtLoad = 0;  // seconds
inline int money = 0;
constexpr int moneyMax = 999999999;
inline double summonPower = 0;
inline double maxDamage = 0;  // the hardest blow a hero dealt a foe
inline int playersWounded = 0, foesDefeated = 0;
inline int chestsOpened = 0, secretsFound = 0, stepsWalked = 0;
inline int questNo = 1;              // the round of the story
inline int endlessBattlesScore = 0;  // waves; the player's best, whatever game is being played

}  // namespace SaveData
