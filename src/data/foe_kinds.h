// The kinds of foes: what they are made of, how they act and what beating them brings. They stand in content/foes, one
// file for each family.
#pragma once
#include <array>

#include "data/clips.h"
#include "data/texts.h"

struct Item;

struct FoeKind {
  // An outcome of a turn: the values of r that lead to it, and what the body plays.
  struct Outcome {
    std::vector<int> values;
    Name motion;
    Name then;      // the label that the clip gets in `action` after `motion` was started ("hide>attack")
    Script before;  // sets the step directly: X=-400 Y=0
    int steps = 0;  // of the approach (getXY), 0 for none
    double offset = 0;
  };
  // A named script that the body's clip calls, usually on the frame where it strikes.
  struct Routine {
    Name name;
    Script script;
    std::vector<Name> motions;  // that call it, if not the one of its name; an empty name: the battle calls it
  };
  struct Drop {
    Item* item;
    int chance;  // percent
  };
  // Summons two foes, drawn from one random list, whenever health falls to one of these percentages.
  struct Ladder {
    std::vector<int> health;
    std::vector<std::vector<const FoeKind*>> lists;
    std::vector<const FoeKind*> last;  // replaces the lists below 30 percent of health
  };
  struct Resistances {
    std::array<double, Element::COUNT> elements;
    std::array<double, Status::COUNT> statuses;  // 100 for those that no foe resists
    std::array<double, Stats::COUNT> buffs;
  };

  Name name;  // "SlimeGreen"; never changes, since saves hold it as "foes::SlimeGreen"
  std::string_view file;
  int line = 0;
  Texts fname, description;

  // Its body: clip, variants to draw from (one set for December, if it has one) and size in percent.
  const Timeline* clip = nullptr;
  int firstVariant = 1, lastVariant = 1, decemberVariant = 0;
  int graphicScale = 100;

  // At level 0.
  std::array<double, Stats::COUNT> stats{};
  double EXP = 0, AP = 0, SP = 0, gold = 0;
  Resistances resistances, strongerResistances;  // the second under the challenge "extra foe resistance"
  std::vector<Drop> drops;

  // Settings of the combatant.
  int hit2HP = 50, hit3HP = 0;
  std::string_view hitAnim = "hit", hit2Anim = "hit2", hit3Anim = "hit3", dieAnim = "die";
  bool swapLayers = true, immortal = false, zombieMode = false;
  bool unreplacable = false;  // no summoned foe takes its place, except in the arenas
  // Run when the foe is built for a battle. `begins`, before Foe::init(): the first values of its fields and statuses.
  // `hard`, after it: only in hard battles.
  Script begins, hard;

  // How it acts.
  Script turn;
  std::vector<Outcome> outcomes;
  std::vector<Routine> routines;
  std::array<Ladder, 2> ladders;

  // What a victory over it brings. If `victoryWhen` holds as the foe is built, `victory` takes the place of all medals
  // won in that battle. `medals` runs when the foe is built and names those that a victory brings; `also` runs after
  // the victory in any case.
  Tests victoryWhen;
  Script victory, medals, also;

  // From the lists above; null if there is none.
  const Outcome* outcome(int r) const;
  const Routine* routine(Name) const;

  // "foes::SlimeGreen"
  std::string className() const;
};

namespace Foes {
const std::vector<FoeKind>& kinds();  // in the order of their files
const FoeKind* find(Name);
inline const FoeKind* find(std::string_view name) { return find(Name(name)); }

// The bestiary, in pages of 65.
extern std::vector<const FoeKind*> FOES;
constexpr int PAGE = 65;
// The kinds that were scanned, as saves hold them ("foes::BatBlood"), in the order of their first scan.
extern std::vector<std::string> scannedFoes;
void init();

bool isScanned2(const FoeKind&);
// Adds a kind; false if it was there already.
bool addScan(const FoeKind&);
// All kinds of the bestiary were scanned.
bool allScanned();
}  // namespace Foes
