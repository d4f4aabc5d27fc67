// Switches for developers, off in play, and operations that set a game up quickly.
#pragma once

#include "data/spells.h"

class Player;

namespace Debug {

inline bool StoreVersion = true, pellhamGames = false, tavri = false;  // editions
inline bool showCutscenes = true, skipIntros = false;
inline bool bestiary = false;        // every foe counts as scanned
inline bool moreAutoSkills = false;  // summoning equipment and counters always work
inline bool skipBattles = false;     // touching a foe beats it
inline bool trailerMode = false;     // no medals, no menu while somebody acts
inline bool noMusic = false;
inline bool testServices = false;  // the start doesn't ask for a network, and a version check that fails can be skipped
inline bool showNumbers = false;   // over the battle: frames a second, megabytes, busy clips
inline bool& allSpells = Spells::debugAllSpells;  // skills keep their levels when a game begins
inline bool weakFoes = false;                     // three health points each

void display();  // once a tick: drives the battle (checkBusy), and updates the numbers over it
void debug();    // lists the children of the battle stage below the numbers
void setLevel(int levels, Player& hero);
void getWarps(), getParty(), getItems(), getEquips(), maxEquips(), maxSkills(), getLevel(), getAP(), getMoney();
void toggleWalkThrough(), toggleBestiary(), toggleSpeed(), toggleWeakFoes(), fullScreen();
void incQuest();

}  // namespace Debug
