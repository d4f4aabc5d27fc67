#include "world/goods.h"

#include <algorithm>
#include <map>

#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "data/texts.h"
#include "state/medals.h"

Thing Good::thing() const { return item ? Thing(item) : equip ? Thing(equip) : Thing(spell); }

Icon::Mode Good::mode() const {
  if (item) return Icon::ITEM;
  if (equip) return Icon::EQUIP;
  return spell->group == Spell::summon ? Icon::SUMMON : Icon::SKILL;
}

std::string Good::name() const {
  auto& names = item ? item->name : equip ? equip->name : spell->name;
  return names[std::size_t(language())];
}

std::string Good::label() const {
  if (item) return std::to_string(count);
  if (spell) return text(spell->group == Spell::summon ? "word.summon" : "word.skill");
  return Equips::typeText(equip->type);
}

void Good::give() const {
  if (item) {
    if (item == Items::panties) Medals::unlock("pantythief");
    item->quantity += count;
  } else if (equip) {
    equip->owned = true;
  } else if (spell) {
    spell->owned = true;
    Medals::unlock("skillfound");
    auto& summons = Spells::summons;
    if (std::all_of(summons.begin(), summons.end(), [](const Spell* one) { return one->owned; }))
      Medals::unlock("beastmaster");
  }
}

Goods readGoods(const std::vector<data::Piece>& words) {
  Goods goods;
  for (auto& word : words) {
    auto [name, number] = word.cut('=');
    auto [kind, key] = name.cut('.');
    Good good;
    good.count = number.whole(1);
    if (kind == "Spells") good.spell = Spells::find(key);
    else if (kind == "Equips") good.equip = Equips::find(key);
    else good.item = Items::find(name);
    if (good.spell || good.equip || good.item) goods.push_back(good);
  }
  if (goods.size() > 3) words.back().wrong("only three goods can be given");
  return goods;
}

const Goods& contentsOf(const std::string& chest) {
  static const auto chests = [] {
    std::map<std::string, Goods, std::less<>> all;
    for (auto& row : data::Table("sources.tsv")) all.emplace(row.key().text, readGoods(row.at(1).words()));
    return all;
  }();
  static const Goods nothing;
  auto found = chests.find(chest);
  return found == chests.end() ? nothing : found->second;
}
