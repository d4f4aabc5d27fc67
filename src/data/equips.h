// Weapons, hats, armour and flairs: the rows of content/equipment.tsv. As with spells, there is one object for each,
// which also holds the game's state (`owned`, `level`, `uses`).
#pragma once
#include <array>
#include <vector>

#include "data/heroes.h"
#include "data/identifiers.h"
#include "data/items.h"
#include "data/texts.h"

struct Spell;

struct Equip {
  enum Type : std::uint8_t { FLAIR, SWORD, STAFF, GUN, BOW, HAT_MALE, ARMOR_MALE, HAT_FEMALE, ARMOR_FEMALE };
  // A new code needs its name in CODES (equips.cpp), the text equip.special.NAME, and its effect, mostly in Player.
  enum Code : std::uint8_t { SUMMON, CAST, BUFF, BOOST, COUNTER, STATUS, DRAIN_HP, DRAIN_MP };
  struct Special {
    Code code;
    Spell* spell = nullptr;               // SUMMON, CAST, COUNTER
    double factor = 0;                    // CAST: of the skill's damage
    Stats::Id stat = Stats::NONE;         // BUFF
    Element::Id element = Element::NONE;  // BOOST
    Status::Id status = Status::NONE;     // STATUS
    int count = 0;
    double chance = 0;
  };
  struct Material {
    Item* item;
    int count;
  };
  static constexpr int MAX_LEVEL = 5, MAX_FLAIR_LEVEL = 3;

  std::string_view key;
  Type type = FLAIR;
  Texts name, ownWords;
  // `ownWords`, then a sentence for each effect. A COUNTER whose skill isn't learnt yet says so.
  std::string description(int language) const;
  int icon = 0, skin = 0;  // skin: frame of the part that shows it in battle
  // Frames of the parts that show it on the map: a weapon's on the back, a hat's, or an armour's body, shoes and hands.
  std::vector<int> map;
  int cost = 123;

  // Percent points by level.
  std::array<std::vector<double>, Stats::COUNT> stats;
  std::array<std::vector<double>, Element::COUNT> elementalResistance;
  std::array<std::vector<double>, Status::COUNT> statusResistance;
  std::array<std::vector<double>, Stats::COUNT> buffResistance;

  // What it lends to the wearer's attacks.
  Element::Id element = Element::NONE;
  int elementDegree = 0;
  Status::Id statusEffect = Status::NONE;
  std::vector<double> statusChance, statusDegree;
  Stats::Id buffEffect = Stats::NONE;
  std::vector<double> buffChance, buffDegree;
  std::vector<Special> specials;  // the order counts: a drain works only as the first

  std::vector<std::vector<Material>> materials;  // from level 1 to 2, and so on
  bool startsOwned = false;                      // in a new game

  bool owned = false;
  int level = 0;  // 1 from the first new game on
  int ID = -1;    // place in ALL_EQUIPS
  int uses = 0;

  int maxLevel() const { return type == FLAIR ? MAX_FLAIR_LEVEL : MAX_LEVEL; }
  double getStat(Stats::Id) const;
  // Of the present level, or of the next.
  double getStat(Stats::Id, bool next) const;
  double getStatusChance() const { return atLevel(statusChance); }
  double getStatusDegree() const { return atLevel(statusDegree); }
  double getBuffChance() const { return atLevel(buffChance); }
  double getBuffDegree() const { return atLevel(buffDegree); }
  double resistance(Element::Id) const;
  double resistance(Status::Id) const;

  // Everything but 0, in the order of elements, bad statuses and statistics; `offset` 1 looks at the next level.
  struct Resistance {
    enum Of : std::uint8_t { element, status, buff } of;
    int id;
    double value;
  };
  std::vector<Resistance> getResistance(int offset = 0) const;

  bool upgradable() const { return level < maxLevel(); }
  bool hasMaterials() const;
  bool improvable() const { return upgradable() && hasMaterials(); }
  // Spends the materials and raises the level; false if either isn't possible.
  bool forge();
  bool equipped() const;
  // Whether a hero wears it, counting the changes that `changing` hasn't applied yet. `pending`: the six pieces
  // chosen, by place on the screen (weapon, flair 1, hat, flair 2, armour, flair 3), null where nothing was chosen.
  bool equipped2(const std::array<Equip*, 6>& pending, const HeroKit& changing) const;

  // A random status and its count, for weapons with random effects.
  struct Drawn {
    Status::Id status;
    int count;
  };
  static Drawn randomStatus();

  // For the log: its values, its materials and what it resists.
  std::string toString() const;

 private:
  // The present level counted from 0, as in lists by level.
  int levelIndex() const { return level > 1 ? level - 1 : 0; }
  double atLevel(const std::vector<double>&) const;
};

namespace Equips {

// FLAIRS and ALL_EQUIPS have two empty places (null) that every reader skips.
extern std::vector<Equip*> FLAIRS, MALE_HATS, FEMALE_HATS, MALE_ARMOR, FEMALE_ARMOR, BOWS, GUNS, STALVES, SWORDS,
    ALL_EQUIPS;
extern std::vector<Equip*> EQUIP_SHOP_1, EQUIP_SHOP_2, EQUIP_SHOP_3;

// By key ("heavensgate"). An unknown one is logged and answered with null.
Equip* find(std::string_view key);
Equip* find(const data::Piece& key);  // for a key in content: reports an unknown one at its line
std::vector<Equip>& all();
// The list that a piece of this type is chosen from.
std::vector<Equip*>& listOf(Equip::Type);
const std::string& typeText(Equip::Type);

// The records that rules ask for by name.
extern Equip *empty, *nursehat, *magehat, *casualshirt, *shrinemaidendress, *schooluniform, *ninjagear, *ninjaskirt;

// Fills the lists; `init` does it too.
void load();
// Resets ownership, levels and shops for a new game. In December the shops also sell Santa's clothes.
void init();

}  // namespace Equips
