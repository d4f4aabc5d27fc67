// Food, materials and key items. The rows stand in content/items.tsv.
#pragma once
#include <vector>

#include "data/identifiers.h"
#include "data/texts.h"

struct Item {
  // What eating it does. `statistic` raises `stat` for good; some food also acts by its icon (Player::eatItem).
  enum Type : std::uint8_t { none, HP, MP, HPMP, PercentHP, MISC, statistic };

  std::string_view key;
  Texts name, description;
  int icon = 0;
  Type type = none;
  Stats::Id stat = Stats::NONE;
  bool targeted = false;  // false for materials and key items
  TargetKinds::Kind target = TargetKinds::ONE_ALLY;
  int cost = 0, power = 0;
  int startQuantity = 0;  // in a new game

  int quantity = 0;
  int purchased = 0;  // in the rare food shop, where each purchase doubles the price

  // 30 purchases are enough to make anything dearer than a party can pay.
  long long price() const { return (long long)cost << (purchased < 30 ? purchased : 30); }
  // The health that food gives a hero who has at most `full`. A power of 999999 heals fully, also those who have more.
  int health(int full) const { return power >= 999999 && full > power ? full : power; }
  // For the log.
  std::string toString() const;
};

namespace Items {

// FOOD_SORTED is the food page's layout in rows of six and has two empty places (null).
extern std::vector<Item*> FOOD_LIST, FOOD_SORTED, STAT_LIST, CRAFT_LIST, KEY_LIST, ALL_ITEMS;
extern std::vector<Item*> ITEM_SHOP_1, ITEM_SHOP_2, ITEM_SHOP_3, FOOD_SHOP, RARE_FOOD_SHOP;

// By key ("kiwi"). An unknown one is logged and answered with null.
Item* find(std::string_view key);
Item* find(const data::Piece& key);  // for a key in content: reports an unknown one at its line

// The records that rules ask for by name.
extern Item *burger, *pizza, *sauce, *orangejuice, *bomb, *shuriken, *panties, *battery, *orb;
extern Item *oldboots, *thermalboots, *leafyboots, *wingedboots, *stepladder, *axe, *hammer, *candle, *bluescroll;

// What turns up in a "tree" or a "rock", drawn anew each time; often nothing.
std::vector<Item*> loot(std::string_view source);

// Fills the lists; `init` does it too.
void load();
// The quantities of a new game.
void init();
// At the end of a round: only the old boots stay.
void clearKeyItems();

}  // namespace Items
