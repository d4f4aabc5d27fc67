// Everything that a combatant can do: attacks, skills, limit breaks, bonus skills, summons, commands and what foes
// cast. The rows stand in content/spells.tsv. A record is one object for everybody: heroes, menus, equipment and the
// save point to it, and `level`, `owned` and `uses` live nowhere else.
#pragma once
#include <vector>

#include "data/heroes.h"
#include "data/identifiers.h"
#include "data/script.h"
#include "data/texts.h"

// What one use of a spell does, ready to be sent as a hit.
struct SpellStats {
  Stats::Id type = Stats::ATTACK;
  double damage = 0;
  int randomness = 10;
  Element::Id element = Element::NONE;
  int elementDegree = 0;
  Status::Id statusEffect = Status::NONE;
  double statusChance = 0, statusDegree = 0;
  Stats::Id buffEffect = Stats::NONE;
  double buffChance = 0, buffDegree = 0;
  int accuracy = 100, critical = 10;
  bool statusOnly = false;
  double MP = 0;
  bool berserkable = false, ignoreDef = false;
};

struct Spell {
  // Where it belongs.
  enum Group : std::uint8_t {
    zari,
    duzeror,
    zeviz,
    vuza,
    command,
    secondary,
    bonusSpell,
    bonusLimit,
    summon,
    foeSpell
  };

  // While set, every hit is scaled by the summon power instead of the sender's attack: all of it, or half.
  static inline bool SUMMON = false, SUMMON2 = false;

  std::string_view key;
  Group group = foeSpell;
  Texts name, description;
  int icon = 0;

  Stats::Id type = Stats::ATTACK;  // NONE: neither attack nor magic
  TargetKinds::Kind target = TargetKinds::ONE_ENEMY;
  Name MC;  // the effect clip; without one the hit is sent by the hero's own clip
  std::vector<double> damage;
  int randomness = 10;  // the damage varies by half of it either way
  Element::Id element = Element::NONE;
  int elementDegree = 0;
  Status::Id statusEffect = Status::NONE;
  std::vector<double> statusChance, statusDegree;
  Stats::Id buffEffect = Stats::NONE;
  std::vector<double> buffChance, buffDegree;
  int accuracy = 100, critical = 10;
  bool statusOnly = false, ignoreDef = false;
  bool berserkable = false;  // 2.5 times as strong when the sender is berserk

  // The label that the hero's clip plays: one for a hero's own skill, or four, by hero; empty where he can't use it.
  // `animation2` replaces what is played.
  std::vector<Name> animation, animation2;
  std::vector<Spell*> dependencies;

  int ID = -1;  // place in ALL_SPELLS
  int uses = 0;
  bool owned = true;
  int level = 0;           // 0: not learnt
  std::vector<int> AP;     // to learn each level
  std::vector<double> MP;  // magic points, for summons summon points

  int levels() const { return int(AP.size()); }
  // The hit of one use at `percent` of its strength. While a foe acts, the first level counts. Takes up the bonus
  // damage (Spells::bonusDamage) that is waiting, so cast first and ask for prices afterwards.
  SpellStats getStats(double percent = 100, int level = -1);
  std::vector<Spell*> getDependencies() const;
  // Whether this hero can play it.
  bool playableBy(int playerNo) const;
  // The label that this hero's clip plays for it.
  Name animationOf(int playerNo) const;
  // A bonus skill that fills a limit break's place.
  bool limitType() const { return MP.empty() || MP[0] == 0; }
  void reset() { level = 0; }

  int startLevel = 0;
  bool startOwned = true;
};

namespace Spells {

extern std::vector<Spell*> ALL_SPELLS, BONUS_SKILLS, summons, UNOWNED_SPELLS;

// By key ("fireball"). An unknown one is logged and answered with null.
Spell* find(std::string_view key);
Spell* find(const data::Piece& key);  // as content names it: a mistake there if it is unknown
std::vector<Spell>& all();

// The records that rules ask for by name.
extern Spell *defend, *skip, *swap, *standby, *flee, *catsword, *rapture, *scanbot;

// Fills the lists; `init` does it too.
void load();
// The state of a new game. The heroes must have been made afresh, since each gets a first bonus spell.
void init();
// Takes away what heroes may only hold while every hero may learn everything.
void verifySkills();

// What the battle and the options know.
inline bool heroActs = true;         // the present user of skills is a hero
inline int bonusDamage = 0;          // replaces the damage of the next hit that is asked for
inline bool learnAllSkills = false;  // the cheat of that name
inline bool debugAllSpells = false;

// Skill trees. Heroes' own skills need all that they depend on, bonus skills any one.
std::vector<Spell*> getBonusSkills(const HeroKit&);
bool inUse(const HeroKit&, const Spell&);
int inUseBy(const Spell&);  // number of the hero who holds it, or 0
bool hasSpell(const HeroKit&, const Spell&);
int countBonusSkills(const HeroKit&);
bool canLearnSkill(const HeroKit&, const Spell&, bool bonus);
void learnBonusSpell(HeroKit&, Spell&);
void forgetBonusSpell(HeroKit&, Spell&);
// Puts the bonus skill at this place of BONUS_SKILLS where it belongs, as a loaded game does.
void placeBonusSpell(HeroKit&, int position);

// The sentences that descriptions are built from.
enum Tier { basic, advanced, expert };
enum Form { attack, magic };
std::string HITS(int hits, int language);
std::string SIMPLE(Tier, Element::Id, Form, int language);

}  // namespace Spells
