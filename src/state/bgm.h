// The music: one tune at a time, each fading out before the next fades in. play() ignores the tune that is playing.
#pragma once
#include <string>
#include <string_view>

namespace BGM {

inline const std::string SILENCE = "Silence", BLOODY_BLOODLUST = "BloodyBloodlust", BLEEDING_FIGHT = "BleedingFight",
                         FIRST_SNOW = "FirstSnow", NOSTALGIA = "Nostalgia", NOSTALGIA_PIANO = "Nostalgia2",
                         CRYSTALIS_FANTASIA = "CrystalisFantasia", DERELICT_FACTORY = "DerelictFactory",
                         DUSTBLOWN_TRAVELS = "DustblownTravels", ELFIN = "Elfin", ESTAVIUS_PIANO = "Estavius",
                         FAERIE_BREEZE = "FaerieBreeze", FALLEN_BLOOD = "FallenBlood", GLITCH_THEME = "GlitchTheme",
                         INTO_COMBAT = "IntoCombat", OUTSIDE_BATTLEMENTS = "OutsideBattlements",
                         THE_ABANDONED = "TheAbandoned", VAN_AL_TAG_SHORT = "VanAlTag", VAN_AL_TAG_LONG = "VanAlTag2",
                         WESHDOOR_CONCERT = "WeshdoorConcert", GAME_OVER = "GameOver", VICTORY = "Victory",
                         TRAILER_THEME = "TrailerTheme", ALT_BOSS_THEME = ELFIN, MEGA_BOSS_THEME = "MegaBossTheme",
                         BATTLE_AREA = "BattleMountainTheme", DARK_PLAYERS = "DarkPlayersTheme",
                         OLD_BOSS_THEME = SILENCE, HYDRA_THEME = SILENCE;

inline bool randomize = false;  // the next tune begins somewhere in its first two thirds

// The tune that content names, by a constant above ("INTO_COMBAT") or by its file; SILENCE if it is unknown.
std::string track(std::string_view name);
bool isKnown(std::string_view name);

void play(const std::string& track);
void loop();       // once a tick: fades, and starts the next tune
void setVolume();  // after the option has changed
void stop();
void pause();
void resume();

}  // namespace BGM
