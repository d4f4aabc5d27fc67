// The townsfolk: what they say, the errands they have, and whether those are told and done. They stand in
// content/townsfolk.txt; how they look is told in figures/people.
#pragma once
#include <deque>
#include <string>
#include <vector>

#include "interface/thing.h"
#include "world/dialogue.h"
#include "world/goods.h"

struct NPC : Quest {
  std::string key;
  data::Piece line;             // the person's line in townsfolk.txt, for messages about mistakes
  std::vector<Page> dialogue;   // before the event
  std::vector<Page> dialogue2;  // after the event; for an errand: reminder, thanks, afterwards
  std::string event;
  Goods rewards;
  bool flag2 = false;  // the errand has been told; `flag` is cleared once it is done, or the gift is given

  Goods wanted() const;
  bool happened() const;  // whether `event` has happened
  std::string sign();     // over the head: "!" has something to give, "..." still wants something
  // Whether the party has everything that is wanted. `take` removes it.
  bool checkQuest(bool take = true);
  void init() {
    flag = true;
    flag2 = false;
  }
};

namespace NPCs {

// Saves hold them by index: never change the order in townsfolk.txt.
extern std::deque<NPC> ALL_NPCS;
extern std::vector<NPC*> questList;
NPC* find(std::string_view key);  // logged if unknown
bool isKnown(std::string_view key);
void load();
void init();         // as in a new game
void countQuests();  // medals for errands

}  // namespace NPCs
