#include "battle/target.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/hit.h"
#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/equips.h"
#include "interface/gui.h"
#include "stage/chance.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"

int whole(double value) {
  if (std::isnan(value)) return 0;
  return int(std::clamp(value, double(std::numeric_limits<int>::min()), double(std::numeric_limits<int>::max())));
}

Target::Target()
    : statusResistance(Status::getStatusHolder(100.0)),
      elementalResistance(Element::getElementHolder()),
      buffResistance(Buff::getBuffHolder()),
      buffs(Buff::getBuffHolder()),
      bonus(Buff::getBuffHolder()),
      status(Status::getStatusHolder(0)) {}

bool Target::canTakeTurn() const {
  return !dead && !turnTaken && !has(Status::STUN) && !has(Status::FREEZE) && !has(Status::SLIME);
}

bool Target::canMove() const { return !dead && !has(Status::STUN) && !has(Status::FREEZE); }

// ---------------------------------------------------------------- on the stage

void Target::createGraphic(double x, double y, int layer) {
  const double size = graphicScale / 100.0;
  appearAs(graphicType, zombieMode ? -size : size, size, x, y, layer);
}

void Target::appearAs(const std::string& type, double scaleX, double scaleY, double x, double y, int layer) {
  const Timeline* timeline = Clips::find(type);
  if (!timeline || !Battle::stage) {
    if (!timeline) stage::log("no clip ", type);
    return;
  }
  auto& clip = Battle::stage->make<TargetMC>(*timeline, *this);
  clip.scaleX *= scaleX;
  clip.scaleY *= scaleY;
  clip.moveTo(x - clip.getX(1), y - clip.getY(1));
  if (layer != -1) clip.setDepth(layer);
  graphic = clip;
  Battle::stage->targetMCs.push_back(graphic);
  createStatusDisplay(clip.depth());
}

void Target::createStatusDisplay(int layer) {
  if (!graphic || !Battle::stage) return;
  auto& display = Battle::stage->make<StatusDisplay>(stage::Point{graphic->getX(4), graphic->getY(4)});
  if (layer != -1) display.setDepth(layer + 1);
  statusDisplay = display;
}

void Target::removeGraphic() {
  if (graphic) {
    graphic->stop();
    if (Battle::stage) std::erase(Battle::stage->targetMCs, graphic);
    auto leave = [body = graphic] {
      if (body) body->remove();
    };
    if (isPlayer) leave();
    else stage::after(500, leave);  // what is still seen of a fallen foe fades first
  }
  if (statusDisplay) statusDisplay->remove();
  graphic = nullptr;
  statusDisplay = nullptr;
}

void Target::refreshBars() {
  if (!Battle::menu) return;
  if (isPlayer) Battle::menu->updatePlayerBars();
  else Battle::menu->updateFoeBars();
}

void Target::refreshStatus() {
  if (statusDisplay) statusDisplay->update(*this);
}

// ---------------------------------------------------------------- statistics

// The percentages are divided out last: a product of whole numbers is exact, so that 860 and 15% don't make 988.99.
double Target::getStat(Stats::Id id, double boost) const {
  return base[id] * buffs[id] * (bonus[id] + boost) * equipsPercent(id) / 1e6;
}
double Target::getResistance(Element::Id id) const { return id < Element::COUNT ? elementalResistance[id] : 1; }
double Target::getResistance(Status::Id id) const { return id < Status::COUNT ? statusResistance[id] : 0; }
double Target::getResistance(Stats::Id id) const { return id < Stats::COUNT ? buffResistance[id] : 0; }

int Target::getHpPercent() const { return maxHP ? int(std::floor(double(realHP) / maxHP * 100)) + 1 : 1; }

std::string Target::getHp() const {
  if (isPlayer && maxHP >= 100000) return GUI::formatSum(realHP);
  return std::to_string(realHP) + "/" + std::to_string(maxHP);
}

double Target::randomize(double value, double spread) {
  return value - value * spread / 200 + stage::rules.part() * value * spread / 100;
}

void Target::setHP() {
  maxHP = whole(getStat(Stats::HP));
  realHP = maxHP;
}

void Target::buffHP() {
  maxHP = whole(getStat(Stats::HP));
  realHP = std::min(realHP, maxHP);
  if (Battle::menu) Battle::menu->updatePlayerBars();
}

// ---------------------------------------------------------------- healing

void Target::sendHeal(const DamageObject& hit) {
  double damage = hit.damage * getStat(Stats::MAGIC_ATTACK) / 2;
  if (isPlayer) {
    Equip* hat = static_cast<Player*>(this)->hat;
    if (hat == Equips::nursehat || hat == Equips::magehat) damage *= 2;
  }
  auto heal = [&](Target* one) {
    if (one && !one->dead) one->getHeal(damage, hit.randomness);
  };
  if (Battle::targetType == ONE_ENEMY || Battle::targetType == ONE_ALLY) {
    heal(Battle::selectedTarget);
    return;
  }
  if (isPlayer) {
    for (Player* hero : std::vector(Battle::players)) heal(hero);
    heal(Battle::standbyPlayer);
  } else {
    for (Foe* foe : std::vector(Battle::foes)) heal(foe);
  }
}

void Target::getHeal(double damage, double randomness) {
  int amount = whole(randomize(damage, randomness));
  takeHeal(amount);
  if (Game::mode != Game::BATTLE) return;
  DamageNumber::displayDamage(DamageNumber::HEAL, amount, *this);
  refreshBars();
}

void Target::takeHeal(int amount) {
  realHP = int(std::min<long long>((long long)realHP + amount, maxHP));
  if (Game::mode == Game::BATTLE && graphic) graphic->animate("heal");
  status[Status::FREEZE] = 0;
}

// ---------------------------------------------------------------- statuses and stat changes

void Target::addStatus(Status::Id id, int turns) {
  if (id >= Status::COUNT) return;
  status[id] = std::min(9, status[id] + turns);
  refreshStatus();
}

void Target::buff(Stats::Id id, double degree) {
  if (dead || id >= Stats::COUNT) return;
  buffs[id] = std::max(50.0, std::min(170.0, buffs[id] + degree));
  if (id == Stats::HP) buffHP();
  refreshStatus();
  if (degree != 0) DamageNumber::displayBuff(id, degree > 0, *this);
}

void Target::dispelBadStatus() {
  for (Status::Id id : Status::NEGATIVES)
    if (id != Status::SLIME && id != Status::FREEZE) status[id] = 0;
  status[Status::BERSERK] = 0;
  refreshStatus();
}

void Target::dispelGoodStatus() {
  for (Status::Id id : Status::POSITIVES)
    if (id != Status::CHARGE) status[id] = 0;
  refreshStatus();
}

void Target::dispelBadBuffs() {
  for (double& percent : buffs) percent = std::max(percent, 100.0);
  refreshStatus();
  buffHP();
}

void Target::dispelGoodBuffs() {
  for (double& percent : buffs) percent = std::min(percent, 100.0);
  refreshStatus();
  buffHP();
}

void Target::dispelAll() {
  dispelBadBuffs();
  dispelGoodBuffs();
  dispelBadStatus();
  dispelGoodStatus();
}

void Target::negativeEffects() {
  auto lower = [&](Stats::Id one, Stats::Id other) {
    buff(one, -10);
    buff(other, -10);
  };
  if (has(Status::WEAKEN)) lower(Stats::ATTACK, Stats::MAGIC_ATTACK);
  if (has(Status::CURSE)) lower(Stats::DEFENCE, Stats::MAGIC_DEFENCE);
  if (has(Status::TIRED)) lower(Stats::EVADE, Stats::ACCURACY);
  Battle::targetType = ALL_ENEMY;

  // Large foes have a lower hit2HP and so lose a smaller share of their health.
  double share = maxHP * (hit2HP / 50.0);
  auto suffer = [&](Element::Id element, double damage) {
    Global::element = element;
    DamageObject hit;
    hit.type = Stats::NONE;
    hit.damage = damage;
    hit.critical = 0;
    hit.accuracy = 99999;
    hit.element = element;
    hit.elementDegree = 100;
    hit.statusDamage = true;
    takeHit(hit);
  };
  if (has(Status::BURN) && !has(Status::FREEZE)) {
    if (!isPlayer && !dead) Medals::unlock("burnbabyburn");
    suffer(Element::FIRE, share * 0.07);
  }
  if (has(Status::VENOM) && !has(Status::FREEZE)) suffer(Element::POISON, share * 0.03 * status[Status::VENOM]);
  if (status[Status::DOOM] == 1) {
    Global::element = Element::DARK;
    DamageObject hit;
    hit.type = Stats::NONE;
    hit.damage = share * 0.25;
    hit.randomness = 0;
    hit.accuracy = 99999;
    hit.statusEffect = Status::DEATH;
    hit.statusChance = 9999;
    hit.statusDamage = true;
    takeHit(hit);
  }
  negativeEffectsFade();
  refreshStatus();
}

void Target::negativeEffectsFade() {
  for (double& percent : buffs)
    if (percent < 100) percent += 5;
  for (Status::Id id : Status::NEGATIVES)
    if (status[id] > 0) --status[id];
  buffHP();
}

void Target::positiveEffects() {
  if (has(Status::REGEN) && !dead) {
    Battle::targetType = ALL_ALLY;
    getHeal(maxHP / 3.0 * (hit2HP / 100.0) * 2, 10);
  }
  positiveEffectsFade();
  refreshStatus();
}

void Target::positiveEffectsFade() {
  for (double& percent : buffs)
    if (percent > 100) percent -= 5;
  for (Status::Id id : Status::POSITIVES)
    if (status[id] > 0) --status[id];
  status[Status::DEFEND] = 0;
  buffHP();
}

void Target::freeze() {
  if (graphic) graphic->freeze = true;
}

void Target::prepareCounter(double chance) {
  if (!isPlayer || !canMove() || has(Status::SLIME)) return;
  if (!lastAttacker || lastAttacker->dead || lastAttacker->isPlayer) return;
  auto* hero = static_cast<Player*>(this);
  Spell* skill = hero->getCounterSkill();
  if (!skill || skill->level <= 0) return;
  if (Debug::moreAutoSkills) chance = 1;
  if (Options::extraAttacks) chance *= 1.33;
  if (stage::rules.part() >= chance * (0.3 + hero->weapon->level / 5.0 * 0.7)) return;
  if (std::find(Battle::counterStack.begin(), Battle::counterStack.end(), this) != Battle::counterStack.end()) return;
  counter = true;
  Battle::counterStack.push_back(this);
}
