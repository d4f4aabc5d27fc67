#include "data/items.h"

#include <unordered_map>

#include "data/lists.h"
#include "stage/log.h"

namespace Items {

std::vector<Item*> FOOD_LIST, FOOD_SORTED, STAT_LIST, CRAFT_LIST, KEY_LIST, ALL_ITEMS;
std::vector<Item*> ITEM_SHOP_1, ITEM_SHOP_2, ITEM_SHOP_3, FOOD_SHOP, RARE_FOOD_SHOP;

Item *burger, *pizza, *sauce, *orangejuice, *bomb, *shuriken, *panties;
Item *oldboots, *thermalboots, *leafyboots, *wingedboots, *stepladder, *axe, *hammer, *candle, *bluescroll;

static void readType(Item& item, const data::Piece& type) {
  constexpr std::pair<std::string_view, Item::Type> TYPES[] = {
      {"HP", Item::HP}, {"MP", Item::MP}, {"HPMP", Item::HPMP}, {"PercentHP", Item::PercentHP}, {"MISC", Item::MISC}};
  if (type.empty()) return;
  for (auto& [name, value] : TYPES)
    if (type == name) return void(item.type = value);
  if (::find(type.text, item.stat)) item.type = Item::statistic;
  else type.wrong("no type of item: " + std::string(type.text));
}

static std::unordered_map<std::string_view, Item*>& byKey() {
  static std::unordered_map<std::string_view, Item*> items;
  if (!items.empty()) return items;
  data::Table table("items.tsv");
  static std::vector<Item> all(table.size());
  auto* item = all.data();
  for (auto& row : table) {
    item->key = row.key().text;
    auto key = "item." + std::string(item->key);
    item->name = texts(key + ".name"), item->description = texts(key + ".d1");
    readType(*item, row["type"]);
    auto target = row["target"];
    item->targeted = !target.empty();
    if (item->targeted && !::find(target.text, item->target))
      target.wrong("no kind of target: " + std::string(target.text));
    item->power = row["power"].whole(), item->cost = row["cost"].whole(), item->icon = row["icon"].whole();
    item->startQuantity = row["quantity"].whole();
    if (!items.emplace(item->key, item).second)
      row.key().wrong("the item " + std::string(item->key) + " stands here twice");
    ++item;
  }

  auto list = [&](const char* name) {
    return data::records<Item>(name, [&](std::string_view key) {
      auto found = items.find(key);
      return found == items.end() ? nullptr : found->second;
    });
  };
  FOOD_LIST = list("FOOD_LIST"), FOOD_SORTED = list("FOOD_SORTED"), STAT_LIST = list("STAT_LIST");
  CRAFT_LIST = list("CRAFT_LIST"), KEY_LIST = list("KEY_LIST"), ALL_ITEMS = list("ALL_ITEMS");
  ITEM_SHOP_1 = list("ITEM_SHOP_1"), ITEM_SHOP_2 = list("ITEM_SHOP_2"), ITEM_SHOP_3 = list("ITEM_SHOP_3");
  FOOD_SHOP = list("FOOD_SHOP"), RARE_FOOD_SHOP = list("RARE_FOOD_SHOP");

  for (auto [name, place] : {std::pair("burger", &burger),
                             {"pizza", &pizza},
                             {"sauce", &sauce},
                             {"orangejuice", &orangejuice},
                             {"bomb", &bomb},
                             {"shuriken", &shuriken},
                             {"panties", &panties},
                             {"oldboots", &oldboots},
                             {"thermalboots", &thermalboots},
                             {"leafyboots", &leafyboots},
                             {"wingedboots", &wingedboots},
                             {"stepladder", &stepladder},
                             {"axe", &axe},
                             {"hammer", &hammer},
                             {"candle", &candle},
                             {"bluescroll", &bluescroll}})
    if (!(*place = items[name])) data::mistake("items.tsv", 1, std::string("the game needs an item ") + name);
  return items;
}

Item* find(std::string_view key) {
  auto found = byKey().find(key);
  if (found != byKey().end()) return found->second;
  stage::log("no item ", key);
  return nullptr;
}

void init() {
  byKey();
  for (auto* item : ALL_ITEMS) item->quantity = item->startQuantity;
  for (auto* item : RARE_FOOD_SHOP) item->purchased = 0;
}

void clearKeyItems() {
  for (auto* item : KEY_LIST) item->quantity = 0;
  oldboots->quantity = 1;
}

}  // namespace Items
