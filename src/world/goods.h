// What chests hold, what people want and give: items with their number, gear and skills. Content writes them as
// "muffin=2 Equips.thornbow Spells.cactus".
#pragma once
#include <string>
#include <vector>

#include "data/reader.h"
#include "interface/icon.h"

struct Good {
  Item* item = nullptr;  // one of the three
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
// Of the chest "33.chest1".
const Goods& contentsOf(const std::string& chest);
