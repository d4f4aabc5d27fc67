/*
 * Builds the four hero records from heroes.txt on the first call of records() and keeps them for
 * the rest of the run. read() takes one indented line at a time; once all are read, the spells are
 * shared out by group. HeroKit::begin() then sets up a hero's kit for a new game from such a
 * record.
 */
#include "data/heroes.h"

#include <algorithm>

#include "data/equips.h"
#include "data/spells.h"

namespace Heroes {

// Gives one entry for each name in the same order, found or not, so that "wears" can go by place.
static std::vector<Equip*> pieces(const std::vector<data::Piece>& names) {
  std::vector<Equip*> result;
  for (auto& name : names) result.push_back(Equips::find(name));
  return result;
}

static std::vector<Spell*> spells(const std::vector<data::Piece>& names) {
  std::vector<Spell*> result;
  for (auto& name : names) result.push_back(Spells::find(name));
  return result;
}

static void read(HeroRecord& hero, const data::Line& line) {
  auto words = line.words();
  auto what = words.front();
  // From here on words[0] is the first value. The check below also covers spells(words)[0] further
  // down, which needs at least one name.
  words.erase(words.begin());
  if (words.empty()) return what.wrong("nothing behind \"" + std::string(what.text) + "\"");
  if (what == "body") {
    hero.monster = words[0].whole();
  } else if (what == "stats") {
    for (auto& word : words) {
      auto [name, number] = word.cut('=');
      auto stat = Stats::NONE;
      if (find(name.text, stat) && stat < Stats::COUNT) hero.stats[stat] = number.number();
      else word.wrong("no statistic " + std::string(name.text));
    }
  } else if (what == "wears") {
    auto worn = pieces(words);
    // The order in the file is weapon, armour, hat, flairs; it differs from the order on the
    // screen that Equip::equipped2() takes.
    if (worn.size() != 6) return what.wrong("weapon, armour, hat and three flairs are needed");
    hero.weapon = worn[0];
    hero.armor = worn[1];
    hero.hat = worn[2];
    hero.flairs = {worn[3], worn[4], worn[5]};
  } else if (what == "attacks") hero.limits = spells(words);
  else if (what == "berserk") hero.berserkSkill = spells(words)[0];
  else if (what == "first") hero.firstBonusSpell = spells(words)[0];
  else if (what == "joins") hero.joinLevels = words[0].whole();
  else if (what == "brings") hero.brings = pieces(words);
  else if (what == "teaches") hero.teaches = spells(words);
  else what.wrong("what is \"" + std::string(what.text) + "\"?");
}

const std::array<HeroRecord, 4>& records() {
  static const auto heroes = [] {
    std::array<HeroRecord, 4> result;
    int number = 0;
    for (auto& line : data::lines("heroes.txt")) {
      // `number` counts on past 4 so that the message below can tell how many there were. Lines of
      // a fifth hero, or above the first, are passed over.
      if (!line.indent && ++number <= 4) {
        result[number - 1].number = number;
        result[number - 1].name = line.text;
      } else if (number >= 1 && number <= 4) {
        read(result[number - 1], line);
      }
    }
    // Has to follow the lines, since a spell listed under "attacks" stays out of `skills`. The
    // group is the index of the record, so the groups must keep the order of heroes.txt.
    for (auto* spell : Spells::ALL_SPELLS) {
      if (spell->group > Spell::vuza) continue;
      auto& hero = result[spell->group];
      if (std::find(hero.limits.begin(), hero.limits.end(), spell) == hero.limits.end()) hero.skills.push_back(spell);
    }
    if (number != 4) data::mistake("heroes.txt", 1, "there are four heroes, not " + std::to_string(number));
    return result;
  }();
  return heroes;
}

// Counts from 1; 0 means that no hero has this name.
int numberOf(std::string_view name) {
  for (auto& hero : records())
    if (hero.name == name) return hero.number;
  return 0;
}

}  // namespace Heroes

// Also empties what an earlier game left in the kit. Ownership and levels of the pieces aren't
// touched here; Equips::init() resets those.
void HeroKit::begin(const HeroRecord& hero) {
  playerNo = hero.number;
  AP = 0;
  skillsMain = hero.skills;
  skillsSub.clear();
  skillsLimit = hero.limits;
  recentSkills.clear();
  berserkSkill = hero.berserkSkill;
  weapon = hero.weapon;
  armor = hero.armor;
  hat = hero.hat;
  flair1 = hero.flairs[0];
  flair2 = hero.flairs[1];
  flair3 = hero.flairs[2];
}
