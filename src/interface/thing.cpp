#include "interface/thing.h"

#include "battle/foe.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/medals.h"
#include "data/spells.h"

namespace {

// Puts functions for the types that a Thing can hold together, for std::visit.
template <class... Each>
struct Cases : Each... {
  using Each::operator()...;
};
template <class... Each>
Cases(Each...) -> Cases<Each...>;

std::string now(const Texts& all) { return all[language()]; }

std::string nameOfCombatant(const Target& target) {
  if (!target.isPlayer) {
    const auto& foe = static_cast<const Foe&>(target);
    return foe.nameless ? "???" : now(foe.kind.fname);
  }
  if (!target.name.empty()) return target.name;
  return text("hero." + std::to_string(static_cast<const Player&>(target).playerNo));
}

std::string descriptionOfCombatant(const Target& target) {
  if (target.isPlayer) return {};
  const auto& foe = static_cast<const Foe&>(target);
  return foe.nameless ? "???" : now(foe.kind.description);
}

}  // namespace

std::string nameOf(const Thing& thing) {
  return std::visit(
      Cases{[](std::monostate) { return std::string(); }, [](Target* target) { return nameOfCombatant(*target); },
            [](const FoeKind* kind) { return now(kind->fname); }, [](const Quest* quest) { return now(quest->name); },
            [](const Note& note) { return note.name; }, [](const auto* record) { return now(record->name); }},
      thing);
}

std::string descriptionOf(const Thing& thing) {
  return std::visit(Cases{[](std::monostate) { return std::string(); },
                          [](Target* target) { return descriptionOfCombatant(*target); },
                          [](const FoeKind* kind) { return now(kind->description); },
                          [](const Quest*) { return std::string(); }, [](const Note& note) { return note.description; },
                          [](Equip* piece) { return piece->description(language()); },
                          [](const auto* record) { return now(record->description); }},
                    thing);
}

std::string keyOf(const Thing& thing) {
  return std::visit(
      Cases{[](std::monostate) { return std::string(); }, [](Target* target) { return target->graphicType; },
            [](const FoeKind* kind) { return std::string(kind->name.text()); },
            [](const Quest* quest) { return quest->name[ENGLISH]; }, [](const Note& note) { return note.name; },
            [](const Medal* medal) { return std::string(medal->id); },
            [](const auto* record) { return std::string(record->key); }},
      thing);
}

int iconOf(const Thing& thing) {
  return std::visit(
      [](const auto& record) {
        if constexpr (requires { record->icon; }) return record ? record->icon : 0;
        else return 0;
      },
      thing);
}
