// The four heroes as records (content/heroes.txt), and what each has learnt and wears.
#pragma once
#include <array>
#include <string_view>
#include <vector>

#include "data/identifiers.h"

struct Spell;
struct Equip;

struct HeroRecord {
  int number = 0;         // 1 to 4
  std::string_view name;  // "Zari": also the key of his texts and his clip
  int monster = 0;
  std::array<double, Stats::COUNT> stats{};  // at level 0
  Equip *weapon = nullptr, *armor = nullptr, *hat = nullptr;
  std::array<Equip*, 3> flairs{};
  std::vector<Spell*> skills, limits;
  Spell* berserkSkill = nullptr;
  Spell* firstBonusSpell = nullptr;
  // What becomes owned when he joins, and the levels that he then gains in the first round.
  std::vector<Equip*> brings;
  std::vector<Spell*> teaches;
  int joinLevels = 0;
};

// The part of a hero that the catalogues' rules work on; Player inherits it.
struct HeroKit {
  int playerNo = 0;
  int AP = 0;
  // skillsMain: his own skills. skillsSub: learnt bonus spells, each at its place in BONUS_SKILLS. skillsLimit: the
  // basic attack, two limit breaks, then learnt bonus limit breaks at that place + 3. The last two have gaps (null).
  std::vector<Spell*> skillsMain, skillsSub, skillsLimit;
  std::vector<Spell*> recentSkills;
  Spell* berserkSkill = nullptr;
  Equip *weapon = nullptr, *armor = nullptr, *hat = nullptr, *flair1 = nullptr, *flair2 = nullptr, *flair3 = nullptr;

  // Weapon, armour, hat, flairs: the order in which they are saved.
  std::array<Equip*, 6> worn() const { return {weapon, armor, hat, flair1, flair2, flair3}; }
  // Resets skills and equipment for a new game.
  void begin(const HeroRecord&);
};

namespace Heroes {
const std::array<HeroRecord, 4>& records();
inline const HeroRecord& record(int playerNo) { return records()[playerNo - 1]; }
int numberOf(std::string_view name);  // "Zari" is 1; 0: no hero
// The heroes of the running game, at number - 1. Players::init() sets them.
inline std::array<HeroKit*, 4> kits{};
}  // namespace Heroes
