// Switches for developers, off in play. The operations that set a game up quickly are in pilot/debug.h.
#pragma once

namespace Debug {

inline bool pellhamGames = false, tavri = false;  // editions
inline bool showCutscenes = true, skipIntros = false;
inline bool bestiary = false;        // every foe counts as scanned
inline bool moreAutoSkills = false;  // summoning equipment and counters always work
inline bool skipBattles = false;     // touching a foe beats it
inline bool trailerMode = false;     // no medals, no menu while somebody acts
inline bool noMusic = false;
inline bool testServices = false;  // the start doesn't ask for a network, and a version check that fails can be skipped
inline bool showNumbers = false;   // over the battle: frames a second, megabytes, busy clips
inline bool weakFoes = false;      // three health points each

}  // namespace Debug
