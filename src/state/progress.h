// Progress and statistics of the running game. save/save_data.h saves them.
#pragma once
#include <vector>

namespace SaveData {

inline bool inGame = false;                   // while true, play time is counted
inline int playTime = 0, playTimeAtLoad = 0;  // seconds
inline int money = 0;
constexpr int moneyMax = 999999999;
inline double summonPower = 0;
inline double maxDamage = 0;  // the hardest blow a hero dealt a foe
inline int playersWounded = 0, foesDefeated = 0;
inline int chestsOpened = 0, secretsFound = 0, stepsWalked = 0;
inline int questNo = 1;              // the round of the story, 1 to 3
inline int endlessBattlesScore = 0;  // waves; the best of all games, stored with the medals

// A session begins with each new game, with each round of the story, and whenever a game is loaded.
struct Session {
  unsigned number = 0;  // random
  int end = 0;          // the play time at which it was saved for the next one; the present session has none yet
};
// All those of this round that led to the present moment. The first one's number stands for the round itself.
inline std::vector<Session> sessions{{}};

}  // namespace SaveData

// What other parts need to know of the title (shell/main_menu.h).
namespace MainMenu {

// Which game begins: 0 a new one, 1 to 7 a slot, 8 the autosave, CHOSEN a file that the player chose.
inline int loadFile = 0;
constexpr int CHOSEN = 99;
inline int title = 1;         // the light over the title's valley, changed by the story
inline bool gallery = false;  // open once the game was completed

}  // namespace MainMenu
