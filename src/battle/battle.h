// The one battle that can run. No function here waits: when nothing on the battle stage is busy any more,
// BattleStage::checkBusy() calls runBattle(), which lets one combatant act, ends a phase, or starts the next wave.
//
// A round: the heroes act; negative effects of the heroes, positive ones of the foes; the foes act; positive effects of
// the heroes, negative ones of the foes. Counters come before other turns, the last one queued first.
#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "battle/battles.h"
#include "battle/target.h"
#include "stage/clip.h"

class BattleMenu;
class BattleStage;
class Foe;
class Player;
struct Item;
struct Spell;

namespace Battle {

inline stage::Link<BattleStage> stage;
inline stage::Link<BattleMenu> menu;

inline std::vector<Player*> players;  // fighting, by place 0 to 2
inline Player* standbyPlayer = nullptr;
inline std::vector<battles::Wave> foeWaves;
inline std::vector<Foe*> foes;  // by slot 0 to 4
inline int wave = 0;            // how many have started

inline Player *currentPlayer = nullptr, *swapPlayer = nullptr;
inline Foe* currentFoe = nullptr;  // kept after its action, until letFoeAct() looks for the next foe

// The action under way: a spell, or an item.
struct Selected {
  Spell* spell = nullptr;
  Item* item = nullptr;
  Selected() = default;
  Selected(Spell* spell) : spell(spell) {}
  Selected(Item* item) : item(item) {}
  explicit operator bool() const { return spell || item; }
  Target::Kind target() const;
};
inline Selected selectedSkill;
inline Target* selectedTarget = nullptr;
inline Target::Kind targetType = Target::ONE_ENEMY;

inline int SP = 0, maxSP = 0;  // summon points; they outlive the battle
inline Spell* counterSkill = nullptr;
inline std::vector<Target*> counterStack;  // the last comes first

inline int goldPool = 0, experiencePool = 0, abilityPool = 0;
inline std::vector<std::pair<Item*, int>> dropPool;
inline int playerScore = 1, foeScore = 1, rating = 1;  // damage dealt by each side; `rating`: 1 to 4 stars

inline bool end = false;
inline int turnPhase = 0;  // 0 heroes, 1 foes, 2 the round ends
inline bool standbySwitch = false, counter = false, foeCounter = false;
inline bool autoSpellFlag = false;
inline int autoSpellState = 0;  // place of the hero whose equipment may cast next

void reset();
Foe* addFoe(std::unique_ptr<Foe> foe);  // owned until the battle is over
void init(int background);
void nextWave();
void runBattle();
void teardown();

void gameover();
void standby();
void winBattle();
void flee();
void exit();
void addDrops(const std::vector<std::pair<Item*, double>>& drops);
void calculateRating();
void bonusSpell(double factor = 1);

Player* randomPlayer();
Foe* randomFoe();
bool playersDead();
bool foesDead();
int playerCount();
int foeCount();

void shake(const std::string& kind = "small");
void hidePlayers();
void showPlayers();
void invisiblePlayers();
void visiblePlayers();
void invisibleFoes();
void visibleFoes();

}  // namespace Battle
