#include "data/identifiers.h"

#include <algorithm>

#include "data/texts.h"

// The names that content uses, and the values that saves, texts and clips use.
struct Names {
  std::string_view name, value;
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
    {"DEFEND", "defend"}, {"CHARGE", "charge"},   {"REGEN", "regenerate"}, {"AUTOLIFE", "auto-revive"},
    {"BLESS", "bless"},   {"BERSERK", "berserk"}, {"MORALE", "morale"},    {"BRAVE", "brave"},
    {"SLIME", "slime"},   {"DEATH", "death"},     {"DOOM", "doom"},        {"STAGGER", "stagger"},
    {"VENOM", "venom"},   {"BURN", "burn"},       {"CHILL", "chill"},      {"FREEZE", "freeze"},
    {"WET", "wet"},       {"CURSE", "curse"},     {"WEAKEN", "weak"},      {"TIRED", "tired"},
    {"STUN", "stun"},     {"SYPHON", "syphon"},   {"DISPEL", "dispel"},    {"NONE", "none"},
    {"WEAPON", "weapon"}, {"RANDOM", "random"}};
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
// Frames of the small icons, by Status::Id.
constexpr int STATUS_ICONS[Status::COUNT] = {5,  4,  3, 2,  8,  12, 6,  7,  9,  0,  20, 21,
                                             14, 13, 0, 15, 16, 18, 17, 19, 11, 10, 0};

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
int Status::icon(Id id) { return id < COUNT ? STATUS_ICONS[id] : 0; }
std::string Status::getString(Id id) { return id < COUNT ? text("status." + std::to_string(id) + ".name") : ""; }
std::string Status::getDescription(Id id) { return id < COUNT ? text("status." + std::to_string(id) + ".d1") : ""; }

int Buff::index(Stats::Id id) { return place(BUFFS, id); }
std::string Buff::getString(int index) { return text("buff." + std::to_string(index) + ".name"); }
std::string Buff::getDescription(int index) { return text("buff." + std::to_string(index) + ".d1"); }
std::array<double, Stats::COUNT> Buff::getBuffHolder() {
  std::array<double, Stats::COUNT> holder;
  holder.fill(100);
  return holder;
}
