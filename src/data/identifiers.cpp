#include "data/identifiers.h"

#include <algorithm>

#include "data/texts.h"

// The names that content uses, and the values that saves, texts and clips use.
struct Names {
  std::string_view name, value;
  int icon = 0;  // a status: frame of its small icon
};
constexpr Names STATS[] = {{"ATTACK", "attack"},
                           {"MAGIC_ATTACK", "magicAttack"},
                           {"DEFENCE", "defence"},
                           {"MAGIC_DEFENCE", "magicDefence"},
                           {"ACCURACY", "accuracy"},
                           {"EVADE", "evade"},
                           {"HP", "HP"},
                           {"MP", "MP"},
                           {"NONE", "none"},
                           {"WEAPON", "weapon"}};
constexpr Names ELEMENTS[] = {{"FIRE", "fire"},    {"THUNDER", "thunder"}, {"ICE", "ice"},       {"EARTH", "earth"},
                              {"WIND", "wind"},    {"WATER", "water"},     {"POISON", "poison"}, {"BOMB", "bomb"},
                              {"HOLY", "holy"},    {"DARK", "dark"},       {"NONE", "none"},     {"HEALING", "healing"},
                              {"WEAPON", "weapon"}};
constexpr Names STATUSES[] = {
    {"DEFEND", "defend", 5}, {"CHARGE", "charge", 4},    {"REGEN", "regenerate", 3}, {"AUTOLIFE", "auto-revive", 2},
    {"BLESS", "bless", 8},   {"BERSERK", "berserk", 12}, {"MORALE", "morale", 6},    {"BRAVE", "brave", 7},
    {"SLIME", "slime", 9},   {"DEATH", "death"},         {"DOOM", "doom", 20},       {"STAGGER", "stagger", 21},
    {"VENOM", "venom", 14},  {"BURN", "burn", 13},       {"CHILL", "chill"},         {"FREEZE", "freeze", 15},
    {"WET", "wet", 16},      {"CURSE", "curse", 18},     {"WEAKEN", "weak", 17},     {"TIRED", "tired", 19},
    {"STUN", "stun", 11},    {"SYPHON", "syphon", 10},   {"DISPEL", "dispel"},       {"NONE", "none"},
    {"WEAPON", "weapon"},    {"RANDOM", "random"}};
constexpr Names TARGETS[] = {{"ONE_ENEMY", "one enemy"},
                             {"ALL_ENEMY", "all enemies"},
                             {"CENTER_ENEMY", "center"},
                             {"ONE_ALLY", "one ally"},
                             {"ALL_ALLY", "all allies"},
                             {"ANY_ALLY", "any ally"},
                             {"DEAD_ALLY", "dead ally"},
                             {"READY_ALLY", "ready ally"},
                             {"SWAPABLE_ALLY", "swapable ally"},
                             {"ONE_ANY", "one any"},
                             {"ALL", "all"},
                             {"AUTO", "auto"}};

template <class Id, std::size_t N>
static bool findIn(const Names (&names)[N], std::string_view text, Id& id) {
  auto found =
      std::find_if(std::begin(names), std::end(names), [&](auto& n) { return n.value == text || n.name == text; });
  if (found == std::end(names)) return false;
  id = Id(found - names);
  return true;
}

bool find(std::string_view text, Stats::Id& id) { return findIn(STATS, text, id); }
bool find(std::string_view text, Element::Id& id) { return findIn(ELEMENTS, text, id); }
bool find(std::string_view text, Status::Id& id) { return findIn(STATUSES, text, id); }
bool find(std::string_view text, TargetKinds::Kind& id) { return findIn(TARGETS, text, id); }
std::string_view value(Stats::Id id) { return STATS[id].value; }
std::string_view value(Element::Id id) { return ELEMENTS[id].value; }
std::string_view value(Status::Id id) { return STATUSES[id].value; }
std::string_view nameOf(Status::Id id) { return STATUSES[id].name; }
std::string_view value(TargetKinds::Kind id) { return TARGETS[id].value; }

template <class List, class Id>
static int place(const List& list, Id id) {
  auto found = std::find(list.begin(), list.end(), id);
  return found == list.end() ? -1 : int(found - list.begin());
}

std::string Stats::getString(Id id) { return id < COUNT ? text("stat." + std::string(value(id))) : ""; }
std::string Stats::getString2(Id id) { return id < HP ? text("stat." + std::string(value(id)) + ".text") : ""; }

std::string Element::getString(Id id) { return id < WEAPON ? text("element." + std::string(value(id))) : ""; }
std::array<double, Element::COUNT> Element::getElementHolder() {
  std::array<double, COUNT> holder;
  holder.fill(100);
  return holder;
}

int Status::listIndex(Id id) { return place(LIST, id); }
int Status::icon(Id id) { return STATUSES[id].icon; }
std::string Status::getString(Id id) { return id < COUNT ? text("status." + std::string(value(id)) + ".name") : ""; }
std::string Status::getDescription(Id id) { return id < COUNT ? text("status." + std::string(value(id)) + ".d1") : ""; }

int Buff::index(Stats::Id id) { return place(BUFFS, id); }
std::string Buff::getString(int index) { return text("buff." + std::to_string(index) + ".name"); }
std::string Buff::getDescription(int index) { return text("buff." + std::to_string(index) + ".d1"); }
std::array<double, Stats::COUNT> Buff::getBuffHolder() {
  std::array<double, Stats::COUNT> holder;
  holder.fill(100);
  return holder;
}
