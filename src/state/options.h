// Every setting of the player, the cheats and challenges of the running game, and how they are kept.
#pragma once
#include <array>
#include <string>
#include <string_view>

#include "data/texts.h"
#include "stage/json.h"

namespace Options {

enum Difficulty { ZERO, EASY, NORMAL, HARD, EPIC };
enum Quality { LOW, MEDIUM, HIGH };

// Kept in the store "VDR4options", in this order.
inline Quality quality = LOW;
inline Difficulty difficulty = NORMAL;
inline int sound = 80, music = 80;  // percent
inline bool idlePlayers = true, idleFoes = true, idleBackgrounds = true, showFlair = true, showFps = true,
            showTips = true, showChat = true, keyboard = false, fades = false, mapGrid = false;
// `name` is that of the tick on the options page and of the text option.NAME. Stored in this order: add new ones last.
struct Switch {
  std::string_view name;
  bool* on;
};
inline constexpr Switch SWITCHES[] = {
    {"players", &idlePlayers}, {"foes", &idleFoes},     {"background", &idleBackgrounds},
    {"flair", &showFlair},     {"debug", &showFps},     {"tips", &showTips},
    {"chat", &showChat},       {"keyboard", &keyboard}, {"fade", &fades},
    {"grid", &mapGrid}};
inline bool fullscreenMode = false;
inline int windowSize = 1, fullscreenSize = 3, fsmode = 7;

// Not kept.
inline int soundTemp = 80, musicTemp = 80;  // the volumes that switching back on restores
inline bool walkThroughWalls = false, applicationFeatures = true, enableStores = true;

// Cheats and challenges belong to a game, not to the player: each save carries them in the order of `cheats`.
inline bool superEffective = false, feebleFoes = false, summoner = false, unlimited = false, evenAwards = false,
            preemptiveStrike = false, extraAttacks = false, autoScan = false, extraFoeResistance = false,
            bulkyFoes = false, evasiveFoes = false, offensiveFoes = false, noRareFood = false, surpriseAttack = false,
            noGrinding = false, noReviveTurn = false, noFoeHPbars = false;

extern bool& learnAllSkills;  // Spells::learnAllSkills

struct Cheat {
  std::string_view key;
  bool* flag;
  enum Group { cheat, challenge, neither } group;
  bool* clears;  // switched off when this one is switched on
  int screen;    // its number on the cheat screen
};
const std::array<Cheat, 18>& cheats();
void set(const Cheat& cheat, bool on);
bool cheatsOn();
bool challengesOn();
bool allChallenges();
void clearCheats();

// The second takes over a record from outside. If any value is wrong, it returns false and changes nothing.
void load();
bool load(const stage::Json& record);
void save();
stage::Json record();

int getDifficulty();  // 0 zero and easy, 1 normal, 2 hard, 3 epic
void toggleSound();
void toggleMusic();
void toggleQuality();
void toggleFullscreen();
void refreshResolution();
void initWindow();
void setWindowSize(int size);
void setFullscreenResolution(int mode);
void exitGame();
void trackOptions();

}  // namespace Options
