// Every chest holds something that exists, and all equipment, skills and summons can be found.
#include <gtest/gtest.h>

#include <set>

#include "data/catalogue.h"
#include "data/lists.h"
#include "data/reader.h"

namespace {

// Adds the records of goods such as "Spells.bamboo", "Equips.nimbus" or "kiwi=3".
void take(const data::Piece& goods, std::set<const void*>& found) {
  // Spells, equipment and items share one set, which holds their addresses. Both prefixes are
  // seven characters long. An item needs a count above zero: kiwi=3 is looked up, while kiwi=0
  // leaves the record null and fails with its file and line.
  for (auto& word : goods.words()) {
    auto [name, count] = word.cut('=');
    const void* record = nullptr;
    if (name.text.starts_with("Spells.")) record = Spells::find(name.text.substr(7));
    else if (name.text.starts_with("Equips.")) record = Equips::find(name.text.substr(7));
    else if (count.whole() > 0) record = Items::find(name.text);
    EXPECT_TRUE(record) << word.file << ":" << word.line << ": there is no " << word.text;
    found.insert(record);
  }
}

// Gathers whatever chests, townsfolk, heroes, shops and beaten foes give, then looks for what's
// missing from it.
TEST(Treasure, EveryPieceSkillAndSummonCanBeHadInOneRound) {
  data::load();
  Equips::init();
  Spells::init();
  std::set<const void*> found;
  std::set<std::string_view> chests;
  for (auto& row : data::Table("sources.tsv")) {
    EXPECT_TRUE(chests.insert(row.key().text).second) << row.key().text << " stands there twice";
    EXPECT_LE(row["gives"].words().size(), 3u) << row.key().text << ": nobody sees a fourth thing";
    take(row["gives"], found);
  }
  // A lower bound, so new chests can be added freely, while rows lost from the table are noticed.
  EXPECT_GE(chests.size(), 431u);
  for (auto& line : data::lines("townsfolk.txt"))
    if (line.text.starts_with("gives ")) take(line.part(line.text.substr(6)), found);
  for (auto& hero : Heroes::records()) {
    found.insert(hero.brings.begin(), hero.brings.end());
    found.insert(hero.teaches.begin(), hero.teaches.end());
  }
  for (auto* shop : {"EQUIP_SHOP_1", "EQUIP_SHOP_2", "EQUIP_SHOP_3", "DECEMBER"})
    for (auto& key : data::list(shop)) found.insert(Equips::find(key.text));
  // Some spells are won in battle: the steps of a foe's victory whose operation is owned name
  // them.
  for (auto& kind : Foes::kinds())
    for (auto& step : kind.victory)
      if (step.op == Op::owned) found.insert(Spells::find(step.name.text()));

  // An entry may be null, and what is owned from the start needn't be found.
  for (auto* equip : Equips::ALL_EQUIPS)
    if (equip && !equip->owned) {
      EXPECT_TRUE(found.count(equip)) << equip->key << " can't be had";
    }
  for (auto* spell : Spells::UNOWNED_SPELLS) EXPECT_TRUE(found.count(spell)) << spell->key << " can't be had";
}

}  // namespace
