// An automatic player of ordinary skill. In battle it picks the strongest attack, heals in time, summons help against
// many foes, changes a weapon that the foes absorb, closes speech and takes the rewards. Between battles it learns
// skills and puts on the best equipment that the party owns.
#pragma once
#include <functional>
#include <string>

#include "battle/battle.h"
#include "data/equips.h"

namespace pilot {

inline bool autoOn = false;
inline double careless = 0;  // share of turns that are just an attack on the first foe
void playBattle();           // acts in this tick, if there is anything to do
bool hasWon();               // the rewards have been counted and can be taken
bool takeRewards();          // takes them and leaves the battle

// Clicks through one command: the menu ("skill", "item", "summon" ...), the entry, the target (null: a whole side).
void command(const std::string& menu, Battle::Selected what, Target* target = nullptr);

// All pieces that a hero can wear in this slot, some of them null.
const std::vector<Equip*>& wardrobe(const Player& hero, int slot);
// The best improvement for a hero, null if there is none. Equipment is chosen among the pieces that `there` accepts.
Equip* betterPiece(const Player& hero, int slot, const std::function<bool(const Equip&)>& there);
inline bool isFree(const Equip& piece) { return piece.owned && !piece.equipped(); }
struct Wish {
  Spell* skill = nullptr;
  bool shared = false;  // a bonus skill, which several heroes could learn
};
Wish nextSkill(Player& hero);

// Learns, dresses and forges for the whole party at once, without any menu.
void prepareParty();

}  // namespace pilot
