// What chests hold, what people want and give: items with their number, gear and skills. Content writes them as
// "muffin=2 Equips.thornbow Spells.cactus".
#pragma once
#include <string>
#include <vector>

#include "data/reader.h"
#include "interface/icon.h"

struct Good {
  Item* item = nullptr;  // exactly one of these three is set
  Equip* equip = nullptr;
  Spell* spell = nullptr;
  int count = 1;

  Thing thing() const;
  Icon::Mode mode() const;
  std::string name() const;
  // What stands in the corner of its icon: "3", "Hat", "Summon".
  std::string label() const;
  void give() const;  // to the party, with the medals for it
};
using Goods = std::vector<Good>;

Goods readGoods(const std::vector<data::Piece>& words);
// What a chest holds; "33.chest1" is chest 1 of screen 33.
const Goods& contentsOf(const std::string& chest);
