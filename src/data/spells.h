// Everything that a combatant can do: attacks, skills, limit breaks, bonus skills, summons, commands and what foes
// cast. The rows stand in content/spells.tsv. There is one object for each spell, which also holds the game's state
// (`level`, `owned`, `uses`).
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
  // The hero whose own skill it is (his number - 1), or the kind of spell.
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

  // While set, hits are multiplied by the summon power (SUMMON) or half of it (SUMMON2), not by the sender's attack.
  static inline bool SUMMON = false, SUMMON2 = false;

  std::string_view key;
  Group group = foeSpell;
  Texts name, description;
  int icon = 0;

  Stats::Id type = Stats::ATTACK;  // NONE: neither attack nor magic
  TargetKinds::Kind target = TargetKinds::ONE_ENEMY;
  Name MC;                     // the effect clip; without one the hit is sent by the hero's own clip
  std::vector<double> damage;  // of all hits together
  double foeDamage = 0;        // replaces it when a foe casts the spell, unless 0
  int hits = 1;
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

  // The labels that the heroes' clips play: a single one for a hero's own skill, else one per hero, empty if he can't
  // use it. `animation2`, if given, is played instead.
  std::vector<Name> animation, animation2;
  std::vector<Spell*> dependencies;
  int startLevel = 0;  // in a new game
  bool startOwned = true;

  int ID = -1;  // place in ALL_SPELLS
  int uses = 0;
  bool owned = true;
  int level = 0;           // 0: not learnt
  std::vector<int> AP;     // to learn each level
  std::vector<double> MP;  // magic points, for summons summon points

  int levels() const { return int(AP.size()); }
  // The hit of one use at `percent` of its strength. While a foe acts, the first level counts. Uses up
  // Spells::bonusDamage, so get the hit first and ask for prices afterwards.
  SpellStats getStats(double percent = 100, int level = -1);
  std::vector<Spell*> getDependencies() const;
  bool playableBy(int playerNo) const;
  // The label that this hero's clip plays for it.
  Name animationOf(int playerNo) const;
  // Whether this bonus skill counts as a limit break: it costs no MP.
  bool limitType() const { return MP.empty() || MP[0] == 0; }
  void reset() { level = 0; }
};

namespace Spells {

extern std::vector<Spell*> ALL_SPELLS, BONUS_SKILLS, summons, UNOWNED_SPELLS;

// By key ("fireball"). An unknown one is logged and answered with null.
Spell* find(std::string_view key);
Spell* find(const data::Piece& key);  // for a key in content: reports an unknown one at its line
std::vector<Spell>& all();

// The records that rules ask for by name.
extern Spell *defend, *skip, *swap, *standby, *flee, *catsword, *rapture, *scanbot;

// Fills the lists; `init` does it too.
void load();
// Resets all spells for a new game. Make the heroes first: each gets a first bonus spell.
void init();
// Without the cheat learnAllSkills, heroes forget the bonus skills that they can't use.
void verifySkills();

// Set by the battle and the options.
inline bool heroActs = true;         // the present user of skills is a hero
inline int bonusDamage = 0;          // replaces the damage in the next call of getStats()
inline bool learnAllSkills = false;  // the cheat of that name
inline bool debugAllSpells = false;  // for developers: skills keep their levels when a game begins

// Skill trees. Heroes' own skills need all that they depend on, bonus skills any one.
std::vector<Spell*> getBonusSkills(const HeroKit&);
bool inUse(const HeroKit&, const Spell&);
int inUseBy(const Spell&);  // number of the hero who holds it, or 0
bool hasSpell(const HeroKit&, const Spell&);
int countBonusSkills(const HeroKit&);
bool canLearnSkill(const HeroKit&, const Spell&, bool bonus);
void learnBonusSpell(HeroKit&, Spell&);
void forgetBonusSpell(HeroKit&, Spell&);
// Gives the hero the bonus skill at this place of BONUS_SKILLS; loading a game uses it, too.
void placeBonusSpell(HeroKit&, int position);

// The sentences that descriptions are built from.
enum Tier { basic, advanced, expert };
enum Form { attack, magic };
std::string HITS(int hits, int language);
std::string SIMPLE(Tier, Element::Id, Form, int language);

}  // namespace Spells
