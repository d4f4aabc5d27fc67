// Statistics, elements, statuses, stat changes, and whom an action reaches. In the program they are small numbers that
// index arrays; saves, content and clips use their values ("magicAttack"), content also their names (MAGIC_ATTACK).
// Never reorder the lists: saves, icons and the styles of damage numbers count by them.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>

struct Stats {
  enum Id : std::uint8_t { ATTACK, MAGIC_ATTACK, DEFENCE, MAGIC_DEFENCE, ACCURACY, EVADE, HP, MP, NONE, WEAPON };
  static constexpr int COUNT = 8;  // without NONE and WEAPON
  static constexpr std::array<Id, 8> STATS{ATTACK, MAGIC_ATTACK, DEFENCE, MAGIC_DEFENCE, ACCURACY, EVADE, HP, MP};
  static constexpr std::array<Id, 4> STATS_SHORT{DEFENCE, MAGIC_DEFENCE, EVADE, HP};

  static std::string getString(Id);   // "Magic Attack"; no text for NONE and WEAPON
  static std::string getString2(Id);  // "magic attack", with the article that a sentence needs; battle statistics only
  static std::array<double, COUNT> getBuffHolder() { return {}; }
};

struct Element {
  enum Id : std::uint8_t { FIRE, THUNDER, ICE, EARTH, WIND, WATER, POISON, BOMB, HOLY, DARK, NONE, HEALING, WEAPON };
  static constexpr int COUNT = 10;
  static constexpr std::array<Id, 10> ELEMENTS{FIRE, THUNDER, ICE, EARTH, WIND, WATER, POISON, BOMB, HOLY, DARK};

  static std::string getString(Id);  // "Fire"; no text for WEAPON
  static std::array<double, COUNT> getElementHolder();
};

template <class Id, Id first, Id last>
constexpr auto allFrom() {
  std::array<Id, last - first + 1> ids{};
  for (std::size_t i = 0; i < ids.size(); ++i) ids[i] = Id(first + i);
  return ids;
}

struct Status {
  // Good ones first, then bad ones. A new one needs a row in STATUSES (identifiers.cpp), a place in StatusDisplay and
  // in LIST, a mark of its name in icons.tsv and the texts status.VALUE.name and .d1; what it does stands in Target and
  // Hit.
  enum Id : std::uint8_t {
    DEFEND,
    CHARGE,
    REGEN,
    AUTOLIFE,
    BLESS,
    BERSERK,
    MORALE,
    BRAVE,
    SLIME,
    DEATH,
    DOOM,
    STAGGER,
    VENOM,
    BURN,
    CHILL,
    FREEZE,
    WET,
    CURSE,
    WEAKEN,
    TIRED,
    STUN,
    SYPHON,
    DISPEL,
    NONE,
    WEAPON,
    RANDOM
  };
  static constexpr int COUNT = NONE;
  static constexpr auto POSITIVES = allFrom<Id, DEFEND, BRAVE>();
  static constexpr auto NEGATIVES = allFrom<Id, SLIME, Id(NONE - 1)>();
  // Statuses with a word over the combatant, in DamageNumber style STATUS + place here. DEATH and CHILL have none.
  static constexpr std::array<Id, 21> LIST{DEFEND,  CHARGE, REGEN, AUTOLIFE, BLESS, BERSERK, MORALE,
                                           BRAVE,   VENOM,  BURN,  SYPHON,   DOOM,  FREEZE,  SLIME,
                                           STAGGER, WET,    CURSE, WEAKEN,   TIRED, STUN,    DISPEL};
  // The statuses that are resisted one by one, in the order in which panels show them.
  static constexpr std::array<Id, 12> RESISTANCE{BURN,    STUN,   FREEZE, TIRED,  VENOM, DISPEL,
                                                 STAGGER, SYPHON, WET,    WEAKEN, CURSE, DEATH};

  static constexpr bool good(Id id) { return id <= BRAVE; }
  static int listIndex(Id);  // place in LIST, or -1
  static int icon(Id);       // frame of its small icon, 0 without one
  static std::string getString(Id);
  static std::string getDescription(Id);
  template <class Number = double>
  static std::array<Number, COUNT> getStatusHolder(Number n) {
    std::array<Number, COUNT> holder;
    holder.fill(n);
    return holder;
  }
};

// Stat changes are kept by Stats::Id; these are the orders in which they are saved and shown.
struct Buff {
  static constexpr std::array<Stats::Id, 8> BUFFS{Stats::HP,       Stats::ATTACK,  Stats::MAGIC_ATTACK,
                                                  Stats::ACCURACY, Stats::DEFENCE, Stats::MAGIC_DEFENCE,
                                                  Stats::EVADE,    Stats::MP};
  static constexpr std::array<Stats::Id, 6> BUFFS_SHORT{Stats::ATTACK,  Stats::MAGIC_ATTACK,  Stats::ACCURACY,
                                                        Stats::DEFENCE, Stats::MAGIC_DEFENCE, Stats::EVADE};
  static int index(Stats::Id);  // place in BUFFS, or -1
  // 0 to 6 the rises in the order of BUFFS, 7 to 13 the falls.
  static std::string getString(int index);
  static std::string getDescription(int index);
  static std::array<double, Stats::COUNT> getBuffHolder();  // 100 each
};

// Whom an action reaches, as the acting combatant sees it. Target inherits these names: Target::ONE_ENEMY.
struct TargetKinds {
  enum Kind : std::uint8_t {
    ONE_ENEMY,
    ALL_ENEMY,
    CENTER_ENEMY,
    ONE_ALLY,
    ALL_ALLY,
    ANY_ALLY,
    DEAD_ALLY,
    READY_ALLY,
    SWAPABLE_ALLY,
    ONE_ANY,
    ALL,
    AUTO
  };
};

// Values as saves and clips know them ("auto-revive", "one enemy").
std::string_view value(Stats::Id);
std::string_view value(Element::Id);
std::string_view value(Status::Id);
std::string_view value(TargetKinds::Kind);
std::string_view nameOf(Status::Id);  // "AUTOLIFE", as content calls it
// By value or by name ("weak", "WEAKEN"); false if there is none.
bool find(std::string_view, Stats::Id&);
bool find(std::string_view, Element::Id&);
bool find(std::string_view, Status::Id&);
bool find(std::string_view, TargetKinds::Kind&);
