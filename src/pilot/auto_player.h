// Somebody of ordinary skill who plays the battles: strikes where it hurts, heals before it is too late, calls for help
// when there are many, changes a weapon that only feeds the foe, reads what is said and takes the rewards. Between the
// battles he learns skills and wears the best of what is owned.
#pragma once
#include <functional>
#include <string>

#include "battle/battle.h"
#include "data/equips.h"

namespace pilot {

inline bool autoOn = false;
inline double careless = 0;  // the share of turns in which he just hits the first foe he sees
void playBattle();           // what there is to do in this tick, if anything
bool hasWon();               // everything has been counted, and can be taken
bool takeRewards();          // does so, and leaves the battle

// All clicks of one command: the menu it is chosen from ("skill", "item", "summon" ...), what, and on whom (null for
// those that reach a whole side).
void command(const std::string& menu, Battle::Selected what, Target* target = nullptr);

// What he would like next for one of the party; null: nothing. Of equipment, among what `there` says is to be had.
Equip* betterPiece(const Player& hero, int slot, const std::function<bool(const Equip&)>& there);
inline bool isFree(const Equip& piece) { return piece.owned && !piece.equipped(); }
struct Wish {
  Spell* skill = nullptr;
  bool shared = false;  // one of those that several could learn
};
Wish nextSkill(Player& hero);

// Learns, dresses and forges for the whole party at once, without any menu.
void prepareParty();

}  // namespace pilot
