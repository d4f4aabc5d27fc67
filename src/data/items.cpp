#include "data/items.h"

#include <sstream>

#include "data/records.h"
#include "stage/chance.h"

std::string Item::toString() const {
  constexpr std::string_view TYPES[] = {"", "HP", "MP", "HP & MP", "Percent HP", "Misc"};
  std::ostringstream text;
  text << "\n\nType: " << (type == statistic ? value(stat) : TYPES[type]) << "\nSubType: \nPower: " << power
       << "\nCost: " << cost << "\nIcon: " << icon << "\nQuantity: " << quantity;
  return text.str();
}

namespace Items {

std::vector<Item*> FOOD_LIST, FOOD_SORTED, STAT_LIST, CRAFT_LIST, KEY_LIST, ALL_ITEMS;
std::vector<Item*> ITEM_SHOP_1, ITEM_SHOP_2, ITEM_SHOP_3, FOOD_SHOP, RARE_FOOD_SHOP;

Item *burger, *pizza, *sauce, *orangejuice, *bomb, *shuriken, *panties, *battery, *orb;
Item *oldboots, *thermalboots, *leafyboots, *wingedboots, *stepladder, *axe, *hammer, *candle, *bluescroll;

static void readType(Item& item, const data::Piece& type) {
  constexpr std::pair<std::string_view, Item::Type> TYPES[] = {
      {"HP", Item::HP}, {"MP", Item::MP}, {"HPMP", Item::HPMP}, {"PercentHP", Item::PercentHP}, {"MISC", Item::MISC}};
  if (type.empty()) return;
  for (auto& [name, value] : TYPES)
    if (type == name) {
      item.type = value;
      return;
    }
  if (::find(type.text, item.stat)) item.type = Item::statistic;
  else type.wrong("no type of item: " + std::string(type.text));
}

static data::Records<Item>& records() {
  static data::Records<Item> items("items.tsv", "item", [](Item& item, auto& row) {
    item.key = row.key().text;
    auto key = "item." + std::string(item.key);
    item.name = texts(key + ".name", row.key());
    item.description = texts(key + ".d1", row.key());
    readType(item, row["type"]);
    item.targeted = !row["target"].empty();
    item.target = data::identifier(row["target"], item.target);
    item.power = row["power"].whole();
    item.cost = row["cost"].whole();
    item.icon = row["icon"].whole();
    item.startQuantity = row["quantity"].whole();
  });
  return items;
}

void load() {
  if (!ALL_ITEMS.empty()) return;
  auto& items = records();
  for (auto [name, list] : {std::pair("FOOD_LIST", &FOOD_LIST),
                            {"FOOD_SORTED", &FOOD_SORTED},
                            {"STAT_LIST", &STAT_LIST},
                            {"CRAFT_LIST", &CRAFT_LIST},
                            {"KEY_LIST", &KEY_LIST},
                            {"ALL_ITEMS", &ALL_ITEMS},
                            {"ITEM_SHOP_1", &ITEM_SHOP_1},
                            {"ITEM_SHOP_2", &ITEM_SHOP_2},
                            {"ITEM_SHOP_3", &ITEM_SHOP_3},
                            {"FOOD_SHOP", &FOOD_SHOP},
                            {"RARE_FOOD_SHOP", &RARE_FOOD_SHOP}})
    *list = items.list(name);
  items.name({{"burger", &burger},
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
              {"bluescroll", &bluescroll},
              {"battery", &battery},
              {"orb", &orb}});
}

Item* find(std::string_view key) { return records().find(key); }
Item* find(const data::Piece& key) { return records().find(key); }

std::vector<Item*> loot(std::string_view source) {
  struct Find {
    std::string_view source;
    Item* item;
    double chance;
  };
  static const auto finds = [] {
    std::vector<Find> result;
    data::Table table("loot.tsv");
    for (auto& row : table)
      if (auto* item = find(row["item"])) result.push_back({row.key().text, item, row["chance"].number()});
    return result;
  }();
  std::vector<Item*> result;
  for (auto& found : finds)
    if (found.source == source && stage::rules.with(found.chance)) result.push_back(found.item);
  return result;
}

void init() {
  load();
  for (auto* item : ALL_ITEMS) item->quantity = item->startQuantity;
  for (auto* item : RARE_FOOD_SHOP) item->purchased = 0;
}

void clearKeyItems() {
  for (auto* item : KEY_LIST) item->quantity = 0;
  oldboots->quantity = 1;
}

}  // namespace Items
