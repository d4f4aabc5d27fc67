// Whatever an icon can stand for and a tooltip can explain: records of the catalogues, combatants, quests, or just
// words.
#pragma once
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "data/texts.h"

class Target;
struct Equip;
struct FoeKind;
struct Item;
struct Medal;
struct Spell;

// What a townsperson wants, as lists and tooltips show it; the townsfolk's record inherits it.
struct Quest {
  Texts name, location;
  std::vector<std::pair<Item*, int>> quest;  // things, and how many of each
  bool flag = true;                          // still open
};

// Statistics, statuses, places, hints: a name and a sentence in the current language.
struct Note {
  std::string name, description;
};

using Thing = std::variant<std::monostate, Spell*, Item*, Equip*, Medal*, const FoeKind*, Target*, const Quest*, Note>;

std::string nameOf(const Thing&);
std::string descriptionOf(const Thing&);
// Its key in the catalogues ("fireball"), so that scripts find its icon.
std::string keyOf(const Thing&);
int iconOf(const Thing&);  // 0: it has none
