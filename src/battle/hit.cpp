/*
 * Carries a hit from its sender to its targets. sendHit() applies the sender's stats, statuses and
 * equipment, picks the targets by Battle::targetType and calls takeHit() on them. takeHit() first
 * lets the target evade, then scales the damage, applies status and buff, and heals or takes
 * health. The steps for one target share an Impact, while the DamageObject describes the hit as a
 * whole. Damage below 0 heals, and infinite damage takes all health.
 */
#include "battle/hit.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "stage/chance.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/progress.h"

// Takes over a spell's numbers, with chances and degrees rounded. The sender isn't known yet;
// sendHit() enters it.
DamageObject::DamageObject(const SpellStats& stats)
    : type(stats.type),
      damage(stats.damage),
      randomness(stats.randomness),
      element(stats.element),
      elementDegree(stats.elementDegree),
      statusEffect(stats.statusEffect),
      statusChance(whole(stats.statusChance)),
      statusDegree(whole(stats.statusDegree)),
      buffEffect(stats.buffEffect),
      buffChance(whole(stats.buffChance)),
      buffDegree(whole(stats.buffDegree)),
      accuracy(stats.accuracy),
      critical(stats.critical),
      statusOnly(stats.statusOnly),
      berserkable(stats.berserkable),
      ignoreDef(stats.ignoreDef) {}

int Target::sendHit(DamageObject& hit) {
  // Summons use the saved summon power in place of the sender's attack stat. Other types than the
  // two attacks keep their damage as it is.
  if (Spell::SUMMON) hit.damage *= SaveData::summonPower;
  else if (Spell::SUMMON2) hit.damage *= SaveData::summonPower / 2;
  else if (hit.type == Stats::ATTACK || hit.type == Stats::MAGIC_ATTACK) hit.damage *= getStat(hit.type);
  if (has(Status::BERSERK) && hit.berserkable) hit.damage *= 2.5;
  // Adds to the line above for a foe: a berserkable hit then counts 2.5 times 1.5, which is 3.75.
  if (has(Status::BERSERK) && !isPlayer) hit.damage *= 1.5;
  // The other half of the hit chance: evades() divides this by the target's evade.
  hit.accuracy *= getStat(Stats::ACCURACY);
  hit.sender = this;
  if (isPlayer) {
    auto* hero = static_cast<Player*>(this);
    // A chosen skill decides the reach of a hero's hit. A foe's reach comes from startTurn() or
    // its script.
    if (Battle::selectedSkill) Battle::targetType = Battle::selectedSkill.target();
    hit.damage *= hero->elementalBoost(hit.element);
    hero->combineWeaponEffects(hit);
  } else {
    Global::element = hit.element;
  }
  // A critical chance of 10 becomes 40.
  if (has(Status::BRAVE)) hit.critical = hit.critical * 2 + 20;

  // Wider than int, since the damage of several targets is added up.
  long long sum = 0;
  // Copies: a death may change the lists during the loop.
  std::vector<Target*> foes(Battle::foes.begin(), Battle::foes.end());
  std::vector<Target*> heroes(Battle::players.begin(), Battle::players.end());
  auto all = [&](const std::vector<Target*>& side, Target* but = nullptr) {
    for (Target* one : side)
      if (one && one != but) sum += one->takeHit(hit);
  };
  switch (Battle::targetType) {
    case ONE_ENEMY:
    case ONE_ALLY:
    case ONE_ANY:
      if (Battle::selectedTarget) sum = Battle::selectedTarget->takeHit(hit);
      break;
    case CENTER_ENEMY:
      if (Target* middle = Battle::selectedTarget) {
        // The middle target must be hit first, at full strength. The hit is then cut to a third
        // for the rest of that side: damage 90 leaves 30. `middle` is passed along so that it
        // isn't struck twice.
        sum = middle->takeHit(hit);
        hit.damage /= 3;
        hit.statusChance /= 3;
        hit.buffChance /= 3;
        all(isPlayer ? foes : heroes, middle);
      }
      break;
    case ALL_ENEMY:
      all(isPlayer ? foes : heroes);
      break;
    case ALL_ALLY:
      all(isPlayer ? heroes : foes);
      break;
    case ALL:
      all(foes);
      all(heroes);
      break;
    default:
      break;
  }
  return whole(double(sum));
}

namespace {

// The damage after elemental resistance. WET, WEAKEN, CURSE and TIRED change it for some elements and lose a turn.
double elementDamage(Target& t, const DamageObject& hit, double damage, int& style) {
  double factor = 1;
  // Uses up one turn of the status and sets the factor, but only if the target has that status.
  auto spends = [&](Status::Id status, double by) {
    if (!t.has(status)) return false;
    factor = by;
    --t.status[status];
    return true;
  };
  switch (hit.element) {
    case Element::ICE:
    case Element::THUNDER:
      if (spends(Status::WET, 1.5) && !t.isPlayer) Medals::unlock("waterconducts");
      break;
    case Element::DARK:
      spends(Status::WEAKEN, 1.5);
      break;
    case Element::HOLY:
      spends(Status::CURSE, 1.5);
      break;
    case Element::EARTH:
      spends(Status::TIRED, 1.5);
      break;
    case Element::FIRE:
      spends(Status::WET, 0.5);
      break;
    default:
      break;
  }
  double resistance = t.getResistance(hit.element), share = hit.elementDegree / 100.0;
  if (resistance < 0 && t.isPlayer) Medals::unlock("resistance");
  // Only plain damage is relabelled; a critical hit keeps its own style.
  if (style == DamageNumber::DAMAGE && resistance > 1) style = DamageNumber::SUPER_EFFECTIVE;
  if (style == DamageNumber::DAMAGE && resistance < 1) style = DamageNumber::NOT_EFFECTIVE;
  // Only the elemental share meets resistance. Damage 100 with degree 60, resistance 0.5 and
  // factor 1.5 gives 45 + 40 = 85. A negative resistance turns its share into healing, which can
  // bring the whole below 0.
  return damage * share * resistance * factor + damage * (1 - share);
}

void recordDamage(Target& t, int damage) {
  if (!t.isPlayer && t.lastAttacker && t.lastAttacker->isPlayer) {
    static constexpr std::pair<int, const char*> steps[] = {{300, "d300"},     {3000, "d3k"},    {30000, "d30k"},
                                                            {300000, "d300k"}, {3000000, "d3m"}, {30000000, "d30m"}};
    // Goes through the whole table, so 5000 damage unlocks both d300 and d3k.
    for (auto& [least, medal] : steps)
      if (damage >= least) Medals::unlock(medal);
    SaveData::maxDamage = std::max(SaveData::maxDamage, double(damage));
  }
  // The score follows the side that was struck: damage to a hero counts for the foes even if
  // another hero dealt it.
  int& score = t.isPlayer ? Battle::foeScore : Battle::playerScore;
  score = whole(double(score) + damage);
}

void fall(Target& t, int damage, bool wasFrozen) {
  if (t.isPlayer) {
    if (t.lastAttacker && t.lastAttacker->isPlayer) Medals::unlock("suicidalattack");
    ++SaveData::playersWounded;
    Medals::unlock("firstcasualty");
  } else {
    ++SaveData::foesDefeated;
    Medals::unlock("firstkill");
    if (SaveData::foesDefeated >= 100) Medals::unlock("monsterhunter");
    if (SaveData::foesDefeated >= 1000) Medals::unlock("extinctionevent");
    if (damage > 5.0 * t.maxHP) Medals::unlock("overkill");
  }
  t.realHP = 0;
  t.dead = true;
  t.counter = false;
  // Without an earlier freeze, this same hit may have frozen the target in takeStatus(). That is
  // undone before the death motion starts.
  if (!wasFrozen) {
    t.status[Status::FREEZE] = 0;
    if (t.graphic) t.graphic->freeze = false;
  }
  // A hero in slime form changes back instead of playing the death motion.
  if (t.isPlayer && static_cast<Player&>(t).slime == Player::SLIME_FORM) static_cast<Player&>(t).unslimify();
  else if (t.graphic) t.graphic->animate(t.dieAnim);
  if (!t.isPlayer) {
    int points = static_cast<Foe&>(t).SP;
    DamageNumber::displayDamage(DamageNumber::SP, points, t);
    // SP is paid at once, up to the maximum: 95 + 10 with a maximum of 100 gives 100.
    Battle::SP = std::min(Battle::maxSP, Battle::SP + points);
    if (Battle::menu) Battle::menu->updatePlayerBars();
  }
  // With AUTOLIFE dispelAll() is skipped, so that AUTOLIFE itself outlasts the fall. SLIME and
  // FREEZE end either way.
  if (!t.has(Status::AUTOLIFE)) t.dispelAll();
  else if (t.isPlayer) Medals::unlock("survivedeath");
  t.status[Status::SLIME] = t.status[Status::FREEZE] = 0;
}

// Picks the motion for a hit that was survived. Frozen targets and defending heroes come first and
// prepare no counter. Then the hardest level is tested before the weaker one. Limits are
// percentages of maxHP: with maxHP 400 and hit2HP 50, damage must be above 200. A hit3HP of 0
// switches that level off.
void flinch(Target& t, double damage) {
  auto strike = [&](double counterChance, const std::string& motion) {
    t.prepareCounter(counterChance);
    if (t.graphic) t.graphic->animate(motion);
  };
  if (t.has(Status::FREEZE)) {
    if (t.graphic) t.graphic->animate("freeze");
  } else if (t.isPlayer && t.has(Status::DEFEND)) {
    if (t.graphic) t.graphic->animate("defhit");
  } else if (t.hit3HP != 0 && damage > t.hit3HP * (t.maxHP / 100.0)) {
    strike(0.75, t.hit3Anim);
  } else if (damage > t.hit2HP * (t.maxHP / 100.0)) {
    strike(0.75, t.hit2Anim);
    if (t.isPlayer) static_cast<Player&>(t).autoBuff();
  } else {
    strike(0.25, t.hitAnim);
  }
}

// What a hit does to one target. The steps below change it one after the other.
struct Impact {
  double damage;  // heals if below 0
  bool infinite;  // the Glitch's: never misses and takes all health, but is counted and shown as 0 damage
  // Noted before scaleDamage() may thaw the target, because evades() and fall() need the earlier
  // state.
  bool wasFrozen;
  int style = DamageNumber::DAMAGE;
  bool newStatus = false;
};

bool evades(const Target& t, const DamageObject& hit, const Impact& impact) {
  if (impact.infinite || impact.wasFrozen || t.has(Status::STUN)) return false;
  // Accuracy 90 against evade 1.2 gives 0.75, so a quarter of such hits miss. A ratio of 100 or
  // more never misses.
  return stage::rules.part() > hit.accuracy / t.getStat(Stats::EVADE) / 100;
}

// Scales the damage by luck, defence, the target's statuses and the element.
void scaleDamage(Target& t, DamageObject& hit, Impact& impact) {
  double& damage = impact.damage;
  // The hit still goes on with damage 0, so statuses and buffs can land on an immortal target.
  if (t.immortal) damage = 0;
  // BRAVE protects its bearer from a drawn critical but not from STAGGER, which makes the hit
  // critical without a draw and is used up by it.
  const bool critical = stage::rules.part() * 100 < hit.critical && !t.has(Status::BRAVE);
  if (critical || t.has(Status::STAGGER)) {
    damage *= 1.5;
    impact.style = DamageNumber::CRITICAL;
    t.status[Status::STAGGER] = 0;
  }
  damage = Target::randomize(damage, hit.randomness);
  if (hit.sender && hit.sender->isPlayer == t.isPlayer) {
    // Friendly fire depends on the sender's level: level 22 gives 1.2. Heroes multiply by it and
    // foes divide by it, so 120 becomes 144 between heroes and 100 between foes.
    const double sameSide = hit.sender->level / 22 + 0.2;
    damage = t.isPlayer ? damage * sameSide : damage / sameSide;
  }
  if (!hit.statusDamage && (hit.type == Stats::ATTACK || hit.type == Stats::MAGIC_ATTACK)) {
    const Stats::Id guard = hit.type == Stats::ATTACK ? Stats::DEFENCE : Stats::MAGIC_DEFENCE;
    // ignoreDef still divides by the defence, but by its base value instead of what getStat()
    // gives.
    damage /= hit.ignoreDef ? t.base[guard] : t.getStat(guard);
  }
  if (t.has(Status::SLIME)) damage *= 2;
  if (t.has(Status::DEFEND) && !hit.statusDamage) damage /= 2;
  // The thaw has to come before takeStatus(), or it would undo a freeze that this hit brings.
  if (t.has(Status::FREEZE) && !hit.statusOnly) {
    damage *= 2;
    t.unfreeze();
    if (!t.isPlayer) Medals::unlock("winteriscoming");
  }
  if (hit.element == Element::ICE || hit.element == Element::WATER)
    t.status[Status::BURN] = t.status[Status::BERSERK] = 0;
  // Values from COUNT on name no real element and skip the resistances.
  if (hit.element < Element::COUNT) {
    // WET is tested before elementDamage(), which takes a turn off it and may end it.
    if (t.has(Status::WET) && hit.statusEffect == Status::FREEZE) hit.statusChance *= 2;
    damage = elementDamage(t, hit, damage, impact.style);
  }
}

bool rolls(double chance) { return stage::rules.part() < chance; }

bool statusLands(const Target& t, const DamageObject& hit) {
  const Status::Id status = hit.statusEffect;
  if (status == Status::NONE || t.has(Status::BLESS) || (Global::slime && status == Status::SLIME)) return false;
  // Chance 50 against resistance 0.5 lands in a quarter of the cases.
  if (!rolls(hit.statusChance * t.getResistance(status) / 100)) return false;
  return !t.has(Status::SLIME) || (status != Status::FREEZE && status != Status::BERSERK);
}

void takeStatus(Target& t, const DamageObject& hit, Impact& impact) {
  if (!statusLands(t, hit)) return;
  const Status::Id status = hit.statusEffect;
  if (status == Status::FREEZE) {
    t.status[Status::DEFEND] = 0;
    t.freeze();
  }
  if (status == Status::SLIME && t.isPlayer && !t.has(Status::SLIME) && static_cast<Player&>(t).slime == Player::HERO) {
    t.status[Status::BERSERK] = 0;
    // Only marks the hero. loseHealth() changes his form at its end, once it is certain that he
    // has survived the hit.
    static_cast<Player&>(t).slime = Player::LANDED;
  }
  if (status == Status::DISPEL) {
    t.dispelGoodStatus();
    t.dispelGoodBuffs();
    impact.newStatus = true;
  } else if (status == Status::DOOM) {
    // DOOM has to pass a second roll, against the resistance to DEATH. With chance 80 and both
    // resistances at 0.5 that is 0.4 times 0.4, or 0.16. A running DOOM keeps its count.
    if (t.has(Status::DOOM) || !rolls(hit.statusChance * t.getResistance(Status::DEATH) / 100)) return;
    t.status[Status::DOOM] = hit.statusDegree;
    impact.newStatus = true;
  } else if (status == Status::DEATH) {
    if (t.immortal) return;
    // Replaces the scaled damage and leaves the killing to loseHealth(), so MORALE can still save
    // the target.
    impact.damage = t.maxHP;
    impact.style = DamageNumber::DEATH;
    if (!t.isPlayer) Medals::unlock("deathpenalty");
  } else if (status < Status::COUNT) {
    // Degrees add up to at most 9: 7 turns and 4 more give 9.
    t.status[status] = std::min(9, t.status[status] + hit.statusDegree);
    impact.newStatus = true;
  }
}

void takeBuff(Target& t, const DamageObject& hit) {
  // A buffEffect from COUNT on means no buff and must not be used as an index.
  if (hit.buffEffect >= Stats::COUNT || !rolls(hit.buffChance * t.getResistance(hit.buffEffect) / 100)) return;
  t.buff(hit.buffEffect, hit.buffDegree);
  t.buffHP();
}

// The damage that a dark double takes brings its next limit break nearer.
void provoke(Target& t, double damage) {
  if (!t.zombieMode || t.isPlayer || t.zombieLimit) return;
  // Counts in percent of maxHP: 50 damage at maxHP 200 adds 25. Nothing is added while a limit
  // break is still waiting.
  t.zombieAggro += t.maxHP ? damage / t.maxHP * 100 : 0;
  if (t.zombieAggro < t.zombieAggroMax) return;
  DamageNumber::displayDamage(DamageNumber::LIMIT, 0, t);
  t.zombieLimit = true;
  t.zombieAggro = 0;
}

void loseHealth(Target& t, Impact& impact) {
  // Has to be read before health changes: MORALE helps only a target that had at least half its
  // health before the hit.
  const bool morale = t.getHpPercent() >= 50 && t.has(Status::MORALE);
  impact.damage = std::floor(impact.damage);
  const int damage = whole(impact.damage);
  t.realHP = impact.infinite && !t.immortal ? 0 : whole(t.realHP - impact.damage);
  recordDamage(t, damage);
  t.addLimit(damage);
  provoke(t, impact.damage);
  // Must come before the test for a fall, so that the target is left with 1 health and flinches
  // instead.
  if (t.realHP <= 0 && morale) {
    t.realHP = 1;
    if (t.isPlayer) Medals::unlock("powerofcourage");
  }
  if (t.realHP <= 0) fall(t, damage, impact.wasFrozen);
  else flinch(t, impact.damage);
  if (t.isPlayer && !t.dead && static_cast<Player&>(t).slime == Player::LANDED) static_cast<Player&>(t).slimify();
}

}  // namespace

int Target::takeHit(DamageObject& hit) {
  // The dead take no hits, and damage below 0 doesn't revive them either.
  if (dead) {
    refreshBars();
    return 0;
  }
  lastAttacker = hit.sender;
  if (graphic) graphic->struckBy = hit.element;
  const bool infinite = std::isinf(hit.damage);
  // Infinity moves into the flag and the damage starts at 0, because infinity times a resistance
  // of 0 would not be a number.
  Impact impact{infinite ? 0 : hit.damage, infinite, has(Status::FREEZE)};
  if (evades(*this, hit, impact)) {
    if (graphic) graphic->animate("evade");
    if (!hit.statusOnly) DamageNumber::displayDamage(DamageNumber::MISS, 0, *this);
    refreshStatus();
    refreshBars();
    return 0;
  }

  scaleDamage(*this, hit, impact);
  // Comes before health is taken, since DEATH sets the damage that loseHealth() subtracts.
  takeStatus(*this, hit, impact);
  takeBuff(*this, hit);
  if (!hit.statusOnly && impact.damage < 0) {
    // The sign is turned, so the healing is shown and returned as a positive number and counts as
    // such in sendHit()'s sum.
    impact.damage = -impact.damage;
    impact.style = DamageNumber::HEAL;
    takeHeal(whole(impact.damage));
  } else if (!hit.statusOnly) {
    loseHealth(*this, impact);
  }

  // A target that has just fallen shows no new status.
  if (impact.newStatus && !dead) DamageNumber::displayStatus(hit.statusEffect, *this);
  if (hit.statusOnly) refreshStatus();
  else DamageNumber::displayDamage(impact.style, impact.damage, *this);
  refreshBars();
  return whole(impact.damage);
}
