#include "pilot/auto_player.h"

#include <algorithm>
#include <cmath>

#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/ui/battle_menu.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "stage/chance.h"
#include "state/game.h"
#include "state/progress.h"

namespace pilot {
namespace {

// ---------------------------------------------------------------- what a strike would do

// The health that a foe should lose; below 0 the hit would heal it.
double damage(const Player& hero, const SpellStats& hit, const Foe& foe, bool summon) {
  if (foe.immortal || hit.statusOnly) return 0;
  double power = hit.damage;
  if (summon) power *= SaveData::summonPower;
  else if (hit.type == Stats::ATTACK || hit.type == Stats::MAGIC_ATTACK) power *= hero.getStat(hit.type);
  if (hit.type == Stats::ATTACK) power /= foe.getStat(Stats::DEFENCE);
  if (hit.type == Stats::MAGIC_ATTACK) power /= foe.getStat(Stats::MAGIC_DEFENCE);
  Element::Id element = hit.element;
  double share = hit.elementDegree / 100.0;
  if (element == Element::WEAPON) {
    element = hero.weapon->element;
    share *= hero.weapon->elementDegree / 100.0;
  }
  if (element < Element::COUNT) power *= share * foe.elementalResistance[element] + 1 - share;
  return power * std::min(1.0, hit.accuracy * hero.getStat(Stats::ACCURACY) / foe.getStat(Stats::EVADE) / 100);
}

// Skills that kill their user are never learnt or used.
bool costsHisLife(const Spell& spell) { return spell.key == "sacrifice"; }

struct Strike {
  std::string menu;
  Spell* spell = nullptr;
  Target* target = nullptr;
  double worth = 0;
};

// Damage beyond a foe's health counts less, but defeating the foe is worth a bonus.
double worth(double damage, const Foe& foe) {
  return damage < foe.realHP ? damage : std::max(1.3 * foe.realHP, 0.7 * damage);
}

// How many plain attacks the battle would still take.
double blowsLeft(const Player& hero) {
  double blows = 0;
  const SpellStats plain = hero.skillsLimit[0]->getStats();
  for (const Foe* foe : Battle::foes)
    if (foe && !foe->dead && !foe->immortal)
      blows += std::min(200.0, foe->realHP / std::max(1.0, damage(hero, plain, *foe, false)));
  return blows;
}

Strike aimed(const Player& hero, const std::string& menu, Spell& spell) {
  const bool summon = menu == "summon";
  const SpellStats hit = spell.getStats();
  Strike best{menu, &spell};
  double all = 0;
  for (const Foe* foe : Battle::foes)
    if (foe && !foe->dead) all += worth(damage(hero, hit, *foe, summon), *foe);
  if (spell.target == Target::ALL_ENEMY) {
    best.worth = all;
  } else if (spell.target == Target::ONE_ENEMY || spell.target == Target::CENTER_ENEMY ||
             spell.target == Target::ONE_ANY) {
    for (Foe* foe : Battle::foes) {
      if (!foe || foe->dead) continue;
      double one = worth(damage(hero, hit, *foe, summon), *foe);
      if (spell.target == Target::CENTER_ENEMY) one += (all - one) / 3;
      if (!best.target || one > best.worth) {
        best.worth = one;
        best.target = foe;
      }
    }
  }
  return best;
}

Strike bestStrike(Player& hero) {
  const Strike plain = aimed(hero, "attack", *hero.skillsLimit[0]);
  Strike best = plain;
  const double blows = blowsLeft(hero), turns = blows / std::max(1, Battle::playerCount());
  auto consider = [&](const std::string& menu, Spell& spell, double price) {
    Strike one = aimed(hero, menu, spell);
    one.worth -= price * std::abs(plain.worth);
    if (one.worth > best.worth) best = one;
  };
  // Magic has to last for several battles: using a quarter of it costs as much as a plain attack is worth. In a long
  // fight all of it may be used up by the end.
  const double allowance = turns > 6 ? 2 * hero.realMP / turns : 0;
  if (!hero.has(Status::SYPHON))
    for (auto* list : {&hero.skillsMain, &hero.skillsSub})
      for (Spell* spell : *list)
        if (spell && spell->level > 0 && spell->getStats().MP <= hero.realMP && !costsHisLife(*spell))
          consider("skill", *spell, 4 * std::max(0.0, spell->getStats().MP - allowance) / std::max(1, hero.maxMP));
  // Limit breaks and summons are kept for longer fights.
  if (blows < 4) return best;
  if (hero.limit >= 100 && hero.hasLimitSkill())
    for (std::size_t i = 1; i < hero.skillsLimit.size(); ++i)
      if (Spell* spell = hero.skillsLimit[i]; spell && spell->level > 0 && spell->owned) consider("attack", *spell, 0);
  for (Spell* spell : Spells::summons)
    if (spell->owned && spell->getStats().MP <= Battle::SP)
      consider("summon", *spell, turns > 6 ? 0 : 2.0 * spell->getStats().MP / std::max(1, Battle::maxSP));
  return best;
}

// ---------------------------------------------------------------- helping

// A command that heals.
struct Remedy {
  const char* menu = nullptr;
  Battle::Selected what;
  Player* target = nullptr;  // null: everybody
  double worth = 0;
};

double healthOf(const Item& food, const Player& hungry) {
  if (food.type == Item::PercentHP) return food.power / 100.0 * hungry.maxHP;
  return food.type == Item::HP || food.type == Item::HPMP ? food.health(hungry.maxHP) : 0;
}

// The most useful remedy now; healing beyond full health counts against it.
Remedy bestRemedy(const Player& hero, const std::vector<Player*>& hurt) {
  Remedy best;
  auto consider = [&](const char* menu, Battle::Selected what, bool everybody, auto&& amount) {
    double all = 0;
    for (Player* one : Battle::players) {
      if (one->dead || one->has(Status::SLIME)) continue;
      const double missing = one->maxHP - one->realHP, given = amount(*one);
      double worth = std::min(missing, given) - 0.1 * std::max(0.0, given - missing);
      all += std::max(0.0, worth);
      if (!everybody && std::find(hurt.begin(), hurt.end(), one) != hurt.end() && worth > best.worth)
        best = {menu, what, one, worth};
    }
    if (everybody && all > best.worth) best = {menu, what, nullptr, all};
  };
  if (!hero.has(Status::SYPHON))
    for (auto* list : {&hero.skillsSub, &hero.skillsMain})
      for (Spell* spell : *list)
        if (spell && spell->level > 0 && spell->element == Element::HEALING && spell->getStats().MP <= hero.realMP) {
          const double amount = spell->getStats().damage * hero.getStat(Stats::MAGIC_ATTACK) / 2;
          consider("skill", spell, spell->target == Target::ALL_ALLY, [&](const Player&) { return amount; });
        }
  for (Item* food : Items::FOOD_LIST)
    if (food && food->quantity > 0 && food->target != Target::DEAD_ALLY && healthOf(*food, hero) > 0)
      consider("item", food, food->target == Target::ALL_ALLY, [&](const Player& one) { return healthOf(*food, one); });
  return best;
}

bool raise(Player& hero) {
  auto fallen =
      std::find_if(Battle::players.begin(), Battle::players.end(), [](const Player* one) { return one->dead; });
  if (fallen == Battle::players.end()) return false;
  for (Spell* spell : hero.skillsSub)
    if (spell && spell->key == "revive" && spell->level > 0 && spell->getStats().MP <= hero.realMP &&
        !hero.has(Status::SYPHON)) {
      command("skill", spell, *fallen);
      return true;
    }
  for (Item* drink : Items::FOOD_LIST)
    if (drink && drink->quantity > 0 && drink->target == Target::DEAD_ALLY) {
      command("item", drink, *fallen);
      return true;
    }
  return false;
}

bool heal(Player& hero) {
  std::vector<Player*> hurt;
  int worst = 101;
  for (Player* one : Battle::players) {
    if (one->dead || one->has(Status::SLIME)) continue;
    worst = std::min(worst, one->getHpPercent());
    if (one->getHpPercent() < 55) hurt.push_back(one);
  }
  if (worst >= 40 && hurt.size() < 2) return false;
  const Remedy remedy = bestRemedy(hero, hurt);
  if (!remedy.menu) return false;
  command(remedy.menu, remedy.what, remedy.target);
  return true;
}

// In a long fight, strengthens the party first.
bool strengthen(Player& hero) {
  if (blowsLeft(hero) < 10 * Battle::playerCount() || hero.has(Status::SYPHON)) return false;
  for (auto* list : {&hero.skillsSub, &hero.skillsMain})
    for (Spell* spell : *list) {
      if (!spell || spell->level <= 0 || spell->buffEffect >= Stats::COUNT) continue;
      const SpellStats stats = spell->getStats();
      if (stats.damage > 0 || stats.buffDegree < 20 || stats.MP > hero.realMP) continue;
      if (spell->target != Target::ALL_ALLY && spell->target != Target::ONE_ALLY) continue;
      auto weak = std::find_if(Battle::players.begin(), Battle::players.end(),
                               [&](const Player* one) { return !one->dead && one->buffs[spell->buffEffect] <= 105; });
      if (weak == Battle::players.end()) continue;
      command("skill", spell, spell->target == Target::ALL_ALLY ? nullptr : *weak);
      return true;
    }
  return false;
}

// ---------------------------------------------------------------- clothes

double worth(const Player& hero, const Equip& piece) {
  // How much attack and magic attack matter to heroes 1 to 4.
  static constexpr double attack[] = {1.2, 0.1, 0.8, 0.9}, magic[] = {0.5, 1.3, 0.9, 0.8};
  auto stat = [&](Stats::Id id) { return piece.getStat(id); };
  double sum = attack[hero.playerNo - 1] * stat(Stats::ATTACK) + magic[hero.playerNo - 1] * stat(Stats::MAGIC_ATTACK) +
               stat(Stats::HP) + 0.6 * (stat(Stats::DEFENCE) + stat(Stats::MAGIC_DEFENCE)) +
               0.3 * (stat(Stats::ACCURACY) + stat(Stats::EVADE) + stat(Stats::MP)) +
               4.0 * double(piece.specials.size());
  for (Element::Id id : Element::ELEMENTS) sum += 0.05 * piece.resistance(id);
  return sum;
}

// Spends the turn on another weapon if all foes left resist or absorb the element of this one.
bool changeWeapon(Player& hero) {
  auto suits = [&](const Equip& weapon) {
    const double share = weapon.elementDegree / 100.0;
    if (weapon.element >= Element::COUNT) return true;
    return std::any_of(Battle::foes.begin(), Battle::foes.end(), [&](const Foe* foe) {
      return foe && !foe->dead && share * foe->elementalResistance[weapon.element] + 1 - share > 0.3;
    });
  };
  if (suits(*hero.weapon)) return false;
  for (Equip* piece : wardrobe(hero, 1)) {
    if (!piece || !piece->owned || piece->equipped() || !suits(*piece)) continue;
    Battle::menu->openEquipMenu();
    Battle::menu->equipPos = 0;
    Battle::menu->selectEquip2(piece);
    Battle::menu->acceptEquips();
    return true;
  }
  return false;
}

// ---------------------------------------------------------------- skills

// What one more level is worth for each ability point.
double worth(const Player& hero, Spell& spell) {
  const int level = spell.level, price = spell.AP[level];
  auto strength = [&](int at) { return at ? spell.getStats(100, at).damage : 0; };
  double gain = strength(level + 1) - strength(level);
  if (spell.target == Target::ALL_ENEMY || spell.target == Target::CENTER_ENEMY) gain *= 1.7;
  if (spell.element == Element::HEALING) gain = spell.level == 0 ? 150 : gain * 2;
  if (spell.target == Target::ONE_ALLY || spell.target == Target::ALL_ALLY) gain = std::max(gain, 5.0);
  if (&spell == hero.skillsLimit[0]) gain *= 2;
  return gain / std::max(1, price);
}

}  // namespace

void command(const std::string& menu, Battle::Selected what, Target* target) {
  BattleMenu& there = *Battle::menu;
  there.currentMenu = menu;
  Spell::SUMMON = menu == "summon";
  if (what) there.selectSkill(what);
  else there.selectedSkill = {};
  if (there.turnStarted) there.selectTarget(target);
}

bool hasWon() {
  const stage::Clip* done = Battle::menu && Battle::end ? Battle::menu->find("awardDisplay.done") : nullptr;
  return done && done->visible && done->parent()->visible;
}

bool takeRewards() {
  if (!hasWon()) return false;
  Battle::menu->find("awardDisplay.done")->onClick();
  return true;
}

void playBattle() {
  if (!Battle::menu) return;
  if (Battle::menu->speaking()) Battle::menu->nextText();
  if (takeRewards()) return;
  if (!Battle::menu || !Battle::menu->turnStarted || !Battle::currentPlayer) return;
  Player& hero = *Battle::currentPlayer;
  static stage::Chance mood;
  if (careless > 0 && mood.with(careless))
    for (Foe* foe : Battle::foes)
      if (foe && !foe->dead) return command("attack", hero.skillsLimit[0], foe);
  if (raise(hero) || heal(hero) || strengthen(hero)) return;
  Strike strike = bestStrike(hero);
  if (strike.worth <= 0 && changeWeapon(hero)) return;
  command(strike.menu, strike.spell, strike.target);
}

const std::vector<Equip*>& wardrobe(const Player& hero, int slot) {
  static const std::vector<Equip*>* weapons[] = {&Equips::SWORDS, &Equips::STALVES, &Equips::GUNS, &Equips::BOWS};
  const bool woman = hero.playerNo == 2 || hero.playerNo == 4;
  switch (slot) {
    case 1:
      return *weapons[hero.playerNo - 1];
    case 2:
      return woman ? Equips::FEMALE_HATS : Equips::MALE_HATS;
    case 3:
      return woman ? Equips::FEMALE_ARMOR : Equips::MALE_ARMOR;
    default:
      return Equips::FLAIRS;
  }
}

Equip* betterPiece(const Player& hero, int slot, const std::function<bool(const Equip&)>& there) {
  const Equip* worn = const_cast<Player&>(hero).slot(slot);
  double most = worn ? worth(hero, *worn) : -1;
  Equip* best = nullptr;
  for (Equip* piece : wardrobe(hero, slot))
    if (piece && there(*piece) && worth(hero, *piece) > most) {
      most = worth(hero, *piece);
      best = piece;
    }
  return best;
}

Wish nextSkill(Player& hero) {
  Skills::setUser(&hero);  // getStats() reads skills at this hero's level
  Wish best;
  double most = 0;
  auto consider = [&](Spell* spell, bool shared) {
    if (!spell || !spell->owned || spell->level >= spell->levels() || spell->AP[spell->level] > hero.AP) return;
    if (costsHisLife(*spell)) return;
    if (Spells::inUse(hero, *spell) || !Spells::canLearnSkill(hero, *spell, shared)) return;
    if (double gain = worth(hero, *spell); gain > most) {
      most = gain;
      best = {spell, shared};
    }
  };
  for (Spell* spell : hero.skillsMain) consider(spell, false);
  for (int i = 0; i < 3; ++i) consider(hero.skillsLimit[i], false);
  for (Spell* spell : Spells::getBonusSkills(hero)) consider(spell, true);
  Skills::setUser(nullptr);
  return best;
}

void prepareParty() {
  for (Player* hero : Game::party) {
    for (int slot = 1; slot <= 6; ++slot)
      while (Equip* piece = betterPiece(*hero, slot, isFree)) hero->slot(slot) = piece;
    hero->setEquipGraphics();
    hero->capHPMP();
    for (Equip* piece : hero->worn())
      while (piece && piece->forge()) continue;
    for (Wish wish = nextSkill(*hero); wish.skill; wish = nextSkill(*hero)) {
      hero->AP -= wish.skill->AP[wish.skill->level++];
      if (wish.shared) Spells::learnBonusSpell(*hero, *wish.skill);
    }
  }
}

}  // namespace pilot
