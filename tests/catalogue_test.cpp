// The records read from content/: the orders that saves depend on, the state of a new game, the rules of levels, forge,
// shops and skill trees, and the generated descriptions.
#include "data/catalogue.h"

#include <gtest/gtest.h>

#include <map>

#include "battle/speech.h"
#include "data/reader.h"
#include "stage/clock.h"
#include "stage/content.h"
#include "stage/text.h"

namespace {

// Noon on the tenth, far from both ends of the month. tm_mon counts from 0, so December is 11.
std::time_t moment(int month) {
  std::tm day{};
  day.tm_year = 126;
  day.tm_mon = month - 1;
  day.tm_mday = 10;
  day.tm_hour = 12;
  return std::mktime(&day);
}

// Every test starts from a new game in June, in English. The records are global, so changes to
// levels, quantities and prices last until newGame resets them for the next test.
class Catalogue : public testing::Test {
 protected:
  void SetUp() override {
    // The clock has to be set before newGame, because the equipment shops are filled according to
    // the month.
    stage::setNow(moment(6));
    setLanguage(ENGLISH);
    Spells::heroActs = true;
    newGame();
  }
  void TearDown() override {
    stage::setNow(0);
    // Heroes::kits points into this fixture, so the pointers have to go before it does.
    Heroes::kits = {};
    Spells::heroActs = true;
    Spells::learnAllSkills = false;
  }
  void newGame() {
    Equips::init();
    Items::init();
    for (auto& record : Heroes::records()) {
      // Heroes are numbered from 1 and the array from 0. Each kit is filled from its record and
      // then made known to the rest of the program.
      kits[record.number - 1].begin(record);
      Heroes::kits[record.number - 1] = &kits[record.number - 1];
    }
    Foes::init();
    Spells::init();
  }
  HeroKit& hero(int number) { return kits[number - 1]; }
  HeroKit kits[4];
};

// The number that follows these words in a foe's entry. Designers change health and damage now and then.
double written(const char* file, const std::string& foe, const std::string& words) {
  // The name must fill a line by itself, so "SlimeSnow" doesn't find "SlimeSnowBig". The words are
  // searched for from there on, and stod stops at the first character that isn't part of a number:
  // " pound:" before "28/2" gives 28.
  const std::string text(stage::content(file));
  return std::stod(text.substr(text.find(words, text.find("\n" + foe + "\n")) + words.size()));
}

Spell& spell(const char* key) { return *Spells::find(key); }
Equip& equip(const char* key) { return *Equips::find(key); }
Item& item(const char* key) { return *Items::find(key); }

TEST_F(Catalogue, ReadsWithoutAMistakeInSixLanguages) {
  data::load();
  for (auto& kind : Foes::kinds())
    for (int i = 0; i < LANGUAGES; ++i)
      EXPECT_FALSE(kind.fname[i].empty() || kind.description[i].empty()) << kind.name.text();
  for (auto* list : {&Spells::ALL_SPELLS})
    for (auto* spell : *list)
      for (int i = 0; i < LANGUAGES; ++i)
        EXPECT_FALSE(spell->name[i].empty() || spell->description[i].empty()) << spell->key;
  // Two places of this list are null, hence the test of equip in the loop below.
  for (auto* equip : Equips::ALL_EQUIPS)
    for (int i = 0; equip && i < LANGUAGES; ++i)
      EXPECT_FALSE(equip->name[i].empty() || equip->description(i).empty()) << equip->key;
  for (auto* item : Items::ALL_ITEMS)
    for (int i = 0; i < LANGUAGES; ++i)
      EXPECT_FALSE(item->name[i].empty() || item->description[i].empty()) << item->key;
  // Compared with an empty list rather than counted, so a failure prints the mistakes themselves.
  EXPECT_EQ(data::mistakes(), std::vector<std::string>());
  EXPECT_EQ(data::unfinished(), std::vector<std::string>());
}

// Texts fit into their boxes with hardly any shrinking, and each language uses its own letters only.
TEST_F(Catalogue, FitsEveryTextIntoItsBox) {
  // Which texts go into which box, by the beginning and end of their keys. An empty end fits every
  // key.
  struct Place {
    std::string_view begins, ends;
    double size, lineHeight, width, height;
  } places[] = {{"line.", "", 17, 1.45, 370, 74},
                {"scene.", "", 17, 1.3, 468, 99},
                {"person.", "", 17, 1.3, 468, 99},
                {"sign.", "", 17, 1.3, 468, 99},
                {"foe.", ".d1", 13.5, 1.3, 368, 54}};
  for (auto& file : stage::contentIn("texts/"))
    for (auto& row : data::Table("texts/" + file))
      for (int i = 0; i < LANGUAGES; ++i) {
        // The first column holds the key, so language 0 is in column 1.
        auto key = row.key().text, words = row.at(i + 1).text;
        for (auto& place : places) {
          if (!key.starts_with(place.begins) || !key.ends_with(place.ends)) continue;
          // A text may shrink to 85 percent at most: one of size 17 must fit at 14.45.
          stage::TextStyle style{.size = place.size * .85, .width = place.width, .lineHeight = place.lineHeight};
          EXPECT_LE(stage::measureText(std::string(words), style).height, place.height) << key << ": " << words;
        }
        // Everything from the Chinese full stop on, in UTF-8.
        bool chinese = std::any_of(words.begin(), words.end(), [](unsigned char c) { return c >= 0xe3 && c <= 0xef; });
        // In UTF-8 only the first byte of a character can be 0xe3 or more, and accented Latin
        // letters begin lower, so they don't count as Chinese. The names of the languages are left
        // out, since each may be written in its own script.
        if (i != CHINESE && !key.starts_with("language.")) {
          EXPECT_FALSE(chinese) << key << ": " << words;
        }
      }
}

// A line shows the foe's own face only if it names the foe as the bestiary does.
TEST_F(Catalogue, CallsFoesTheSameInEveryLanguage) {
  const int chosen = language();
  std::array<int, LANGUAGES> said{};
  for (int i = 0; i < LANGUAGES; ++i) {
    // foeThatSays isn't told the language, so it has to be chosen before the lines are read. The
    // old choice is put back at the end.
    setLanguage(i);
    for (auto& row : data::Table("texts/scenes.tsv"))
      if (std::string words(row.at(i + 1).text); foeThatSays(words).figure) ++said[std::size_t(i)];
    EXPECT_EQ(said[std::size_t(i)], said[CHINESE]) << "language " << i;
  }
  // Without this, the counts would also agree if no line named a foe at all.
  EXPECT_GT(said[CHINESE], 8);
  setLanguage(chosen);
}

// Saves store records by their places in these lists, so new ones may only be added at the end.
TEST_F(Catalogue, KeepsTheOrdersThatSavesCountBy) {
  // At least, because lists may grow. ASSERT stops the test before the lookups below could reach
  // past the end of a list that is too short.
  ASSERT_GE(Spells::ALL_SPELLS.size(), 162u);
  ASSERT_GE(Spells::BONUS_SKILLS.size(), 58u);
  ASSERT_GE(Equips::ALL_EQUIPS.size(), 183u);
  ASSERT_GE(Items::ALL_ITEMS.size(), 126u);
  ASSERT_GE(Items::RARE_FOOD_SHOP.size(), 11u);
  ASSERT_GE(Medals::MEDALS.size(), 107u);
  EXPECT_GE(Foes::FOES.size(), 147u);
  EXPECT_GE(Foes::kinds().size(), 148u);
  EXPECT_GE(Clips::all().size(), 293u);
  EXPECT_GE(Medals::MEDALS_DISPLAY.size(), 104u);
  // The bonus skills fill places 80 to 137 of the long list, in the same order as in their own.
  for (int i = 0; i < 58; ++i) EXPECT_EQ(Spells::ALL_SPELLS[i + 80], Spells::BONUS_SKILLS[i]);
  for (auto [place, key] : {std::pair(0, "tremor"),
                            {17, "attack1"},
                            {59, "nuke"},
                            {79, "mightyoak"},
                            {129, "abzero"},
                            {161, "cosmicmonolith"}})
    EXPECT_EQ(Spells::ALL_SPELLS[place]->key, key);
  for (auto [place, key] : {std::pair(0, "firebadge"),
                            {37, "platinumstar"},
                            {110, "crimsondragon"},
                            {146, "crystalstaff"},
                            {172, "heavensgate"},
                            {182, "empty"}})
    EXPECT_EQ(Equips::ALL_EQUIPS[place]->key, key);
  // Gaps that have to stay, or everything behind them would move up by two.
  EXPECT_EQ(Equips::ALL_EQUIPS[32], nullptr);
  EXPECT_EQ(Equips::ALL_EQUIPS[33], nullptr);
  // Some keys stand in two places, such as the bomb at 26 and 55. Neither place may be dropped, as
  // later ones would shift.
  for (auto [place, key] : {std::pair(26, "bomb"),
                            {55, "bomb"},
                            {27, "shuriken"},
                            {52, "shuriken"},
                            {36, "snowball"},
                            {101, "oldboots"},
                            {125, "orb"}})
    EXPECT_EQ(Items::ALL_ITEMS[place]->key, key);
  EXPECT_EQ(Medals::MEDALS[106]->id, "darkzeviz");
}

TEST_F(Catalogue, BeginsANewGame) {
  std::string owned;
  for (auto* equip : Equips::ALL_EQUIPS)
    if (equip && equip->owned) owned += std::string(equip->key) + ' ';
  EXPECT_EQ(owned, "yellowbauble leafclip rangerskirt greendress fairybow skyfeather empty ");
  int kinds = 0;
  for (auto* item : Items::ALL_ITEMS) kinds += item->quantity > 0;
  EXPECT_EQ(kinds, 9);
  const Item& kiwi = item("kiwi");
  // The line of the subtype is there even when it is empty.
  EXPECT_EQ(kiwi.toString(), "\n\nType: HP\nSubType: \nPower: " + std::to_string(kiwi.power) +
                                 "\nCost: " + std::to_string(kiwi.cost) + "\nIcon: 199\nQuantity: 2");

  EXPECT_EQ(spell("snipe").level, 2);
  EXPECT_EQ(spell("ragnarok").level, 0);
  // Level and ownership are separate: this one has a level from the start but isn't owned yet.
  EXPECT_TRUE(spell("mightyoak").level == 1 && !spell("mightyoak").owned);
  EXPECT_EQ(std::count_if(Spells::ALL_SPELLS.begin(), Spells::ALL_SPELLS.end(), [](auto* s) { return !s->owned; }), 66);
  // Each hero begins with a bonus skill at a fixed place of skillsSub, and the places before it
  // may be empty.
  EXPECT_EQ(hero(1).skillsSub[38], &spell("geyser"));
  EXPECT_EQ(hero(2).skillsSub[0], &spell("heal"));
  EXPECT_EQ(hero(3).skillsSub[5], &spell("lockon"));
  EXPECT_EQ(hero(4).skillsSub[25], &spell("gaiaglow"));
}

template <class List>
bool begins(const List& list, const List& with) {
  // The size is tested first, as std::equal would otherwise read past the end of a shorter list.
  // Equal lists don't count: there must be something new.
  return list.size() > with.size() && std::equal(with.begin(), with.end(), list.begin());
}

// Each shop sells what the one before it sold, and more. Materials are sorted by price.
TEST_F(Catalogue, SellsMoreInEachShop) {
  EXPECT_TRUE(begins(Items::ITEM_SHOP_2, Items::ITEM_SHOP_1));
  EXPECT_TRUE(begins(Items::ITEM_SHOP_3, Items::ITEM_SHOP_2));
  // Equal prices are allowed side by side.
  EXPECT_TRUE(std::is_sorted(Items::CRAFT_LIST.begin(), Items::CRAFT_LIST.end(),
                             [](auto* a, auto* b) { return a->cost < b->cost; }));
  // The menus show only what is in these lists.
  for (auto [shop, shown] :
       {std::pair(&Items::ITEM_SHOP_3, &Items::CRAFT_LIST), {&Items::FOOD_SHOP, &Items::FOOD_LIST}})
    for (auto* item : *shop) EXPECT_TRUE(std::count(shown->begin(), shown->end(), item)) << item->key;
}

TEST_F(Catalogue, SellsSantasClothesInDecember) {
  for (auto& row : data::Table("equipment.tsv"))
    if (row.key().text == "santaoutfit") {
      // In June the price is the one in the table, read from there so that a new price doesn't
      // break the test.
      EXPECT_EQ(equip("santaoutfit").cost, row["cost"].whole());
    }
  // A copy of the list in June, since init fills the shop anew for December.
  const auto usual = Equips::EQUIP_SHOP_2;
  stage::setNow(moment(12));
  Equips::init();
  ASSERT_TRUE(begins(Equips::EQUIP_SHOP_2, usual));
  // What December adds begins right behind the usual goods. The ASSERT above makes sure that this
  // place exists.
  EXPECT_EQ(Equips::EQUIP_SHOP_2[usual.size()]->key, "santaoutfit");
}

TEST_F(Catalogue, DoublesThePriceOfRareFood) {
  auto& honeycomb = item("honeycomb");
  for (int times : {1, 2, 4, 8}) {
    // Checked before the purchase is counted: 0, 1, 2 and 3 bought give 1, 2, 4 and 8 times the
    // cost.
    EXPECT_EQ(honeycomb.price(), honeycomb.cost * times);
    ++honeycomb.purchased;
  }
  // A new game forgets the purchases, so the price is back at the cost.
  Items::init();
  EXPECT_EQ(honeycomb.price(), honeycomb.cost);
  item("axe").quantity = 1;
  // The axe goes, while the old boots and the three coffees of a new game are there afterwards.
  Items::clearKeyItems();
  EXPECT_EQ(item("axe").quantity, 0);
  EXPECT_EQ(item("oldboots").quantity, 1);
  EXPECT_EQ(item("coffee").quantity, 3);
}

TEST_F(Catalogue, ForgesWithMaterials) {
  auto& hammer = equip("magmahammer");
  // With true, getStat tells the value at the next level. Both are read before forging, which
  // changes the level.
  double before = hammer.getStat(Stats::ATTACK), next = hammer.getStat(Stats::ATTACK, true);
  EXPECT_FALSE(hammer.hasMaterials());
  // Gives exactly what the first step needs, so forging must leave nothing of it.
  for (auto& material : hammer.materials[0]) material.item->quantity = material.count;
  ASSERT_TRUE(hammer.forge());
  EXPECT_EQ(hammer.level, 2);
  EXPECT_NE(before, next);
  EXPECT_EQ(hammer.getStat(Stats::ATTACK), next);
  EXPECT_EQ(hammer.materials[0][0].item->quantity, 0);
  // Level 5 is the last for this weapon and level 3 for the badge below. At the end nothing can be
  // upgraded, even though hasMaterials says yes.
  hammer.level = 5;
  EXPECT_TRUE(hammer.hasMaterials());
  EXPECT_FALSE(hammer.upgradable());
  EXPECT_FALSE(Equips::empty->hasMaterials());
  equip("firebadge").level = 3;
  EXPECT_FALSE(equip("firebadge").upgradable());
  EXPECT_EQ(equip("firebadge").resistance(Element::FIRE), 50);
}

TEST_F(Catalogue, OffersWhatNobodyWears) {
  // The choices of a hero that aren't confirmed yet, null where nothing has been chosen.
  std::array<Equip*, 6> pending{};
  EXPECT_TRUE(equip("heavensgate").equipped2(pending, hero(1)));
  // A pending weapon takes the first place. It counts as worn itself and frees heavensgate, which
  // counted before. The crystalstaff stays taken, as this choice doesn't touch it.
  pending[0] = &equip("silverblade");
  EXPECT_FALSE(equip("heavensgate").equipped2(pending, hero(1)));
  EXPECT_TRUE(equip("silverblade").equipped2(pending, hero(1)));
  EXPECT_TRUE(equip("crystalstaff").equipped2(pending, hero(1)));
}

TEST_F(Catalogue, ReadsSpellsAtTheirLevel) {
  auto& quake = spell("quake");
  EXPECT_EQ(quake.getStats().damage, quake.damage[0]) << "not learnt: as at level 1";
  EXPECT_EQ(quake.getStats(100, 0).damage, quake.damage[0]);
  // The first number is a percentage and the second a level: half of what is written for level 3,
  // which is at index 2.
  EXPECT_EQ(quake.getStats(50, 3).damage, quake.damage[2] / 2);
  quake.level = 2;
  EXPECT_EQ(quake.getStats().MP, quake.MP[1]);
  // The spell is at level 2 now, but that is the heroes' knowledge, so foes still get the first
  // value.
  Spells::heroActs = false;
  EXPECT_EQ(quake.getStats().damage, quake.damage[0]) << "foes know level 1 only";
  Spells::heroActs = true;
  // Replaces the spell's own damage for one call: 50 percent of 90 is 45. The next call is back at
  // the value of level 2.
  Spells::bonusDamage = 90;
  EXPECT_EQ(quake.getStats(50).damage, 45);
  EXPECT_EQ(quake.getStats(100).damage, quake.damage[1]) << "once";
  // A list with a single value serves every level, so level 3 reads index 0 here instead of 2.
  EXPECT_EQ(spell("eruption").getStats(50, 3).statusChance, spell("eruption").statusChance[0] / 2)
      << "one value for all levels";
}

TEST_F(Catalogue, OpensSkillTrees) {
  auto& zari = hero(1);
  // Sets the level directly, so no ability points are needed or spent.
  auto learn = [](const char* key) { spell(key).level = 1; };
  // The last argument says whether the skill is a bonus skill. The quake needs both fume and
  // tundra, so one of them isn't enough.
  EXPECT_FALSE(Spells::canLearnSkill(zari, spell("quake"), false));
  learn("fume");
  EXPECT_FALSE(Spells::canLearnSkill(zari, spell("quake"), false)) << "own skills need all";
  EXPECT_TRUE(Spells::canLearnSkill(zari, spell("hellfire"), true)) << "bonus skills any one";
  learn("tundra");
  EXPECT_TRUE(Spells::canLearnSkill(zari, spell("quake"), false));
  EXPECT_FALSE(Spells::canLearnSkill(hero(2), spell("geyser"), true));
  // Opens every bonus skill to every hero, even one that was refused just above.
  Spells::learnAllSkills = true;
  EXPECT_TRUE(Spells::canLearnSkill(hero(2), spell("geyser"), true));
  EXPECT_EQ(Spells::getBonusSkills(zari).size(), Spells::BONUS_SKILLS.size());
}

TEST_F(Catalogue, LearnsAndForgetsBonusSkills) {
  auto& zari = hero(1);
  // The skill goes to its own fixed place, here 52, and places before it may stay null. Code that
  // walks the list has to expect that.
  Spells::learnBonusSpell(zari, spell("abzero"));
  EXPECT_EQ(zari.skillsLimit.at(52), &spell("abzero"));
  EXPECT_EQ(zari.skillsLimit.at(3), nullptr);
  EXPECT_EQ(Spells::countBonusSkills(zari), 1) << "limit breaks don't count";
  // The answer is a hero's number, with 0 for nobody.
  EXPECT_EQ(Spells::inUseBy(spell("geyser")), 1);
  EXPECT_EQ(Spells::inUseBy(spell("cleaver")), 1);
  EXPECT_EQ(Spells::inUseBy(spell("rapture")), 0);
  // The skill belongs to Zari, so for hero 2 it is taken.
  EXPECT_TRUE(Spells::inUse(hero(2), spell("geyser")));

  zari.recentSkills = {&spell("geyser")};
  // Everything that refers to the skill has to go: its place, its level and its entry among the
  // recent ones. The ability points come back.
  Spells::forgetBonusSpell(zari, spell("geyser"));
  EXPECT_EQ(zari.AP, 100);
  EXPECT_EQ(zari.skillsSub[38], nullptr);
  EXPECT_EQ(spell("geyser").level, 0);
  EXPECT_TRUE(zari.recentSkills.empty());

  // Zari can hold this skill only with learnAllSkills.
  spell("revive").level = 1;
  Spells::learnBonusSpell(zari, spell("revive"));
  Spells::learnAllSkills = true;
  // With the switch on the skill may stay. Once it is off, the same call takes it away, and its
  // level falls to 0.
  Spells::verifySkills();
  EXPECT_EQ(spell("revive").level, 1);
  Spells::learnAllSkills = false;
  Spells::verifySkills();
  EXPECT_EQ(spell("revive").level, 0);
}

TEST_F(Catalogue, PutsDescriptionsTogether) {
  using namespace Spells;
  // The cases cover the turns of each language. In French the element becomes "de terre", "d'eau"
  // before a vowel, or "non-élémentaire" with no preposition, and in German it joins the noun, as
  // in "Explosionsmagie".
  struct Case {
    std::string built, expected;
  } cases[] = {
      {SIMPLE(basic, Element::FIRE, attack, ENGLISH), "Basic fire attack. "},
      {SIMPLE(advanced, Element::NONE, attack, ENGLISH), "Advanced non-elemental attack. "},
      {SIMPLE(advanced, Element::EARTH, attack, SPANISH), "Ataque avanzado tipo tierra. "},
      {SIMPLE(advanced, Element::EARTH, attack, PORTUGUESE), "Ataque avançado tipo terra. "},
      {SIMPLE(advanced, Element::EARTH, attack, GERMAN), "Fortgeschrittene Erdeattacke. "},
      {SIMPLE(advanced, Element::EARTH, attack, FRENCH), "Attaque normale de terre. "},
      {SIMPLE(expert, Element::WATER, magic, FRENCH), "Magie puissante d'eau. "},
      {SIMPLE(basic, Element::BOMB, attack, FRENCH), "Attaque de base d'explosion. "},
      {SIMPLE(basic, Element::DARK, attack, FRENCH), "Attaque de base de ténèbres. "},
      {SIMPLE(basic, Element::NONE, attack, FRENCH), "Attaque de base non-élémentaire. "},
      {SIMPLE(expert, Element::BOMB, magic, GERMAN), "Mächtige Explosionsmagie. "},
      {SIMPLE(basic, Element::NONE, magic, GERMAN), "Einfache neutrale Magie. "},
      {SIMPLE(advanced, Element::HEALING, magic, GERMAN), "Fortgeschrittene heilige Magie. "},
      {SIMPLE(basic, Element::FIRE, magic, SPANISH), "Magia básica tipo fuego. "},
      {HITS(2, ENGLISH), "Hits twice."},
      {HITS(5, ENGLISH), "Hits 5 times. "},
      {HITS(5, GERMAN), "Trifft 5-mal. "},
      {spell("cataclysm").description[ENGLISH], "Expert earth attack. High critical hit rate. "},
      {spell("attack3").description[ENGLISH], spell("attack1").description[ENGLISH] + "Hits twice."},
      // A weapon tells its status and its special effects, a flair only what its own text says.
      {equip("fusionsword").description(ENGLISH),
       "May burn targets. Boosts the power of Bomb skills. May cast Big Blast with certain skills. "},
      {equip("fusionsword").description(GERMAN),
       "Kann die Ziele in Brand setzen. Steigert die Kraft von Explosionsfähigkeiten. Kann " +
           spell("bigblast").name[GERMAN] + " bei bestimmten Fähigkeiten ausführen. "},
      {equip("bowlingbadge").description(ENGLISH), "Buffs defence when hit by a powerful attack."},
  };
  for (auto& [built, expected] : cases) EXPECT_EQ(built, expected);
  // The description adds "once learnt" to a counterattack whose skill nobody has learnt yet.
  Spell& spectrum = spell("spectrum");
  // Learnt for a moment, to get the description without the addition.
  spectrum.level = 1;
  const std::string learnt = equip("roadsign").description(ENGLISH);
  spectrum.level = 0;
  // Cuts the final full stop and space, two characters, and puts them back behind the addition:
  // "Counters. " would become "Counters (once learnt). ".
  EXPECT_EQ(equip("roadsign").description(ENGLISH),
            learnt.substr(0, learnt.size() - 2) + stage::aside(" (once learnt)") + ". ");
  for (int i = 0; i < LANGUAGES; ++i)
    EXPECT_TRUE(spell("abzero").description[i].starts_with(text("spell.LIMIT_BREAK", i)));
}

TEST_F(Catalogue, ReadsFoesAndClips) {
  auto& slime = *Foes::find("SlimeSnowBig");
  // Numbers that designers tune are read from the same text again, so the test checks the reading
  // and not the balance.
  auto writtenOf = [](const char* words) { return written("foes/slimes.txt", "SlimeSnowBig", words); };
  EXPECT_EQ(slime.stats[Stats::HP], writtenOf(" HP="));
  EXPECT_EQ(slime.AP, writtenOf(" AP="));
  EXPECT_EQ(slime.SP, writtenOf(" SP="));
  // Resistances are factors or chances, and a negative one is kept as it is. For a status, 0 means
  // never and 100 always.
  EXPECT_EQ(slime.resistances.elements[Element::ICE], -1);
  EXPECT_EQ(slime.resistances.statuses[Status::BURN], 0);
  EXPECT_EQ(slime.resistances.statuses[Status::STUN], 1);
  EXPECT_EQ(slime.resistances.statuses[Status::SLIME], 100) << "always lands";
  EXPECT_EQ(slime.strongerResistances.elements[Element::POISON], 1);
  EXPECT_EQ(slime.strongerResistances.elements[Element::ICE], -1);
  EXPECT_EQ(slime.drops[3].item, &item("candycane"));
  EXPECT_EQ(slime.outcome(4)->motion.text(), "magic");
  auto& pound = slime.routine(Name("attack3"))->script;
  EXPECT_EQ(pound[4].op, Op::pound);
  // The division is done while reading: 28/2 is stored as 14.
  EXPECT_EQ(pound[4].values[0].terms[0].number, writtenOf(" pound:") / 2);  // "pound:28/2"

  auto& bat = *Clips::find("Bat");
  EXPECT_EQ(bat.frame("intro"), 32);
  // A frame without a script gives null, as 240 does, so callers must test before they use it.
  // Here the ASSERT does so.
  ASSERT_TRUE(bat.at(239));
  EXPECT_EQ(bat.at(239)->front().op, Op::call);
  EXPECT_EQ(bat.at(240), nullptr);
  // Two names may lead to the same record, so the pointers are equal.
  EXPECT_EQ(Clips::find("Log"), Clips::find("Log1"));
}

// if:m=1|2&!hard, hp<33 ... with the answers given.
TEST(Scripts, TestAndReckon) {
  data::ScriptReader reader{data::ScriptReader::foe};
  auto piece = [](std::string_view text) { return data::Piece{text, "test", 1}; };
  // Stands in for a battle: variant 2, 40 health and a bonus of 10. Any other fact is 0, so hard,
  // BURN and STUN are false.
  auto answer = [](const Ask& ask) {
    static const std::map<Fact, double> known{{Fact::variant, 2}, {Fact::hp, 40}, {Fact::difBonus, 10}};
    const auto found = known.find(ask.fact);
    return found == known.end() ? 0 : found->second;
  };
  // Replaces the dice with the highest roll. The range 2..9 has 8 values, below(8) is 7, and 2 + 7
  // gives 9.
  auto below = [](int n) { return n - 1; };
  struct {
    const char* words;
    bool expected;
  } tests[] = {{"m=1|2", true},     {"m=1|3", false},    {"!m=1|2", false},    {"!m=1|3", true},
               {"m=2&hard", false}, {"m=2&!hard", true}, {"hp<40", false},     {"hp<41", true},
               {"hp>=40", true},    {"hard|m=2", true},  {"BURN|STUN", false}, {"m=1|2&hp<33|hard", false}};
  // Numbers after a bar belong to the same fact, and an exclamation mark turns the whole group
  // round: for variant 2, m=1|2 holds and !m=1|2 doesn't. The limit in hp<40 is not included, so
  // 40 health fails there and passes hp<41.
  for (auto& [words, expected] : tests) EXPECT_EQ(holds(reader.tests(piece(words)), answer), expected) << words;
  struct {
    const char* words;
    double expected;
  } amounts[] = {{"40", 40},    {"28/3", 28. / 3}, {"-100/12", -100. / 12}, {"20+B", 30},
                 {"40+4B", 80}, {"-20-20B", -220}, {"150-hp", 110},         {"2..9", 9}};
  // B stands for the bonus of 10 and may have a factor: 40+4B is 80, and -20-20B is -220. A fact
  // can be subtracted too: 150-hp is 110.
  for (auto& [words, expected] : amounts)
    EXPECT_DOUBLE_EQ(reader.amount(piece(words)).value(answer, below), expected) << words;
}

}  // namespace
