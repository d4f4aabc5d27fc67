#include "pilot/auto_player.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "data/items.h"
#include "data/spells.h"

namespace pilot {
namespace {

double worth(const Player& hero, Spell& spell, const Foe& foe) {
  SpellStats stats = spell.getStats();
  if (stats.statusOnly || stats.damage <= 0) return 0;
  double power = stats.damage * hero.getStat(stats.type == Stats::MAGIC_ATTACK ? Stats::MAGIC_ATTACK : Stats::ATTACK);
  if (stats.element < Element::COUNT) {
    double share = stats.elementDegree / 100.0;
    power *= share * foe.elementalResistance[stats.element] + 1 - share;
  }
  if (spell.target == Target::ALL_ENEMY) power *= std::max(1, Battle::foeCount()) * 0.9;
  return power - stats.MP * hero.level * 0.4;
}

bool heal(Player& hero) {
  Player* worst = nullptr;
  for (Player* one : Battle::players)
    if (!one->dead && one->getHpPercent() < 45 && (!worst || one->getHpPercent() < worst->getHpPercent())) worst = one;
  if (!worst) return false;
  for (Item* food : Items::FOOD_LIST)
    if (food && food->quantity > 0 && (food->type == Item::HP || food->type == Item::PercentHP || food->type == Item::HPMP)) {
      Battle::menu->currentMenu = "item";
      Battle::menu->selectSkill(food);
      Battle::menu->selectTarget(worst);
      return true;
    }
  for (auto* list : {&hero.skillsSub, &hero.skillsMain})
    for (Spell* spell : *list)
      if (spell && spell->level > 0 && spell->element == Element::HEALING && spell->getStats().MP <= hero.realMP &&
          !hero.has(Status::SYPHON)) {
        Battle::menu->currentMenu = "skill";
        Battle::menu->selectSkill(spell);
        Battle::menu->selectTarget(worst);
        return true;
      }
  return false;
}

void strike(Player& hero) {
  Foe* weakest = nullptr;
  for (Foe* foe : Battle::foes)
    if (foe && !foe->dead && !foe->immortal && (!weakest || foe->realHP < weakest->realHP)) weakest = foe;
  if (!weakest) weakest = Battle::randomFoe();
  if (!weakest) return;
  Spell* best = hero.skillsLimit[0];
  double most = worth(hero, *best, *weakest);
  for (auto* list : {&hero.skillsSub, &hero.skillsMain})
    for (Spell* spell : *list) {
      if (!spell || spell->level <= 0 || spell->getStats().MP > hero.realMP || hero.has(Status::SYPHON)) continue;
      if (double power = worth(hero, *spell, *weakest); power > most) most = power, best = spell;
    }
  if (hero.limit >= 100)
    for (std::size_t i = 1; i < hero.skillsLimit.size(); ++i)
      if (Spell* spell = hero.skillsLimit[i]; spell && spell->level > 0 && spell->owned) best = spell;
  Battle::menu->currentMenu = "attack";
  Battle::menu->selectSkill(best);
  if (Battle::menu->turnStarted) Battle::menu->selectTarget(weakest);
}

}  // namespace

void playBattle() {
  if (!Battle::menu) return;
  if (Battle::menu->speaking()) Battle::menu->nextText();
  if (!Battle::menu || !Battle::menu->turnStarted || !Battle::currentPlayer) return;
  if (!heal(*Battle::currentPlayer)) strike(*Battle::currentPlayer);
}

}  // namespace pilot
