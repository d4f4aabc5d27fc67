#include "battle/player.h"

#include <algorithm>
#include <cmath>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/hit.h"
#include "battle/skills.h"
#include "battle/speech.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/constants.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "interface/gui.h"
#include "stage/chance.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"

Player::Player(int number) {
  const HeroRecord& record = Heroes::record(number);
  playerNo = number;
  isPlayer = true;
  graphicType = record.name;
  monster = record.monster;
  begin(record);
  setStats();
  setEquipGraphics();
  setHPMP();
  levelUp();
}

Equip*& Player::slot(int pos) {
  static constexpr Equip* HeroKit::*slots[] = {&HeroKit::weapon, &HeroKit::hat,    &HeroKit::armor,
                                               &HeroKit::flair1, &HeroKit::flair2, &HeroKit::flair3};
  return this->*slots[std::clamp(pos, 1, 6) - 1];
}

// ---------------------------------------------------------------- growing

void Player::setStats() {
  base = Heroes::record(playerNo).stats;
  base[Stats::ACCURACY] *= Constants::ACC_MOD;
  base[Stats::EVADE] *= Constants::EVA_MOD;
}

void Player::setHPMP() {
  setHP();
  maxMP = realMP = whole(getStat(Stats::MP));
}

void Player::capHPMP() {
  maxHP = whole(getStat(Stats::HP));
  maxMP = whole(getStat(Stats::MP));
  realHP = std::min(realHP, maxHP);
  realMP = std::min(realMP, maxMP);
}

// Always grown from the hero's record, never from the values of the level before.
void Player::levelUp() {
  using namespace Constants;
  while (EXP >= EXPnext) {
    EXP -= EXPnext;
    ++level;
    EXPnext = std::floor(90 * std::pow(expGrowth, level));
  }
  setStats();
  auto grow = [&](Stats::Id id, double growth) { base[id] = std::floor(base[id] * std::pow(growth, level)); };
  grow(Stats::HP, hpGrowth);
  grow(Stats::MP, mpGrowth);
  if (level > 20) base[Stats::MP] = std::floor(base[Stats::MP] / std::pow(mpGrowth2, level - 20));
  setHPMP();
  grow(Stats::ATTACK, attackGrowth);
  grow(Stats::MAGIC_ATTACK, attackGrowth);
  SaveData::summonPower =
      std::floor(defaultSummonPower * std::pow(summonGrowth, std::floor(Players::getAverageLevel())));
  grow(Stats::DEFENCE, defenceGrowth);
  grow(Stats::MAGIC_DEFENCE, defenceGrowth);
  grow(Stats::EVADE, evadeGrowth);
  grow(Stats::ACCURACY, evadeGrowth);
  calculateSP();
  base[Stats::EVADE] *= accMul;
  base[Stats::ACCURACY] *= accMul;
  if (level >= 10) Medals::unlock("level11");
  if (level >= 20) Medals::unlock("level22");
  if (level >= 30) Medals::unlock("level33");
  if (level >= 40) Medals::unlock("level44");
}

std::pair<int, int> Player::addExp(int amount) {
  int before = getExpPercent();
  EXP += amount;
  int after = getExpPercent();
  if (EXP >= EXPnext) levelUp();
  return {before, after};
}

void Player::gainLevels(int count) {
  for (int i = 0; i < count; ++i) {
    EXP += EXPnext;
    levelUp();
  }
}

void Player::calculateSP() {
  Battle::maxSP = whole(Constants::spmStarting + Players::getAverageLevel() * Constants::spmGrowth);
  if (Options::summoner) Battle::maxSP = whole(Battle::maxSP * 1.3);
  Battle::SP = std::min(Battle::SP, Battle::maxSP);
}

void Player::setEquipGraphics() {
  auto skin = [](const Equip* piece) { return piece && piece != Equips::empty ? piece->skin : 2; };
  Players::equips[playerNo] = {skin(weapon), skin(hat), skin(armor), skin(flair1), skin(flair2), skin(flair3)};
}

bool Player::inParty() const { return std::find(Game::party.begin(), Game::party.end(), this) != Game::party.end(); }

int Player::equipsPercent(Stats::Id id) const {
  int sum = 100;
  for (const Equip* piece : worn())
    if (piece) sum = whole(sum + piece->getStat(id));
  return sum;
}

double Player::getResistance(Element::Id id) const {
  double sum = 0;
  for (const Equip* piece : worn())
    if (piece) sum += piece->resistance(id);
  return (100 - sum) / 100;
}

double Player::getResistance(Status::Id id) const {
  if (id == Status::BERSERK) return 1;
  if (id >= Status::COUNT) return 0;
  double sum = 0;
  for (const Equip* piece : worn())
    if (piece) sum += piece->resistance(id);
  return (100 - sum) / 100;
}

std::string Player::getMp() const {
  if (maxMP >= 1000) return GUI::formatSum(realMP);
  return std::to_string(realMP) + "/" + std::to_string(maxMP);
}
int Player::getMpPercent() const { return maxMP ? int(std::floor(double(realMP) / maxMP * 100)) + 1 : 1; }
int Player::getExpPercent() const { return whole(std::floor(EXP / EXPnext * 100)) + 1; }
int Player::getLimitPercent() const { return int(std::floor(limit + 1)); }

// ---------------------------------------------------------------- on the battle stage

void Player::initBattle(int place, int layer) {
  position = place;
  if (scale != 0) graphicScale = whole(scale);
  if (!dead) realHP = std::max(realHP, 1);  // fell in the last battle and wasn't healed since
  positionGraphic(layer);
}

void Player::positionGraphic(int layer) {
  static constexpr double places[3][2] = {{170, 215}, {120, 275}, {70, 335}};
  auto& place = places[Battle::players.size() == 1 ? 1 : std::clamp(position, 0, 2)];
  if (slime == SLIME_FORM) createSlimeGraphic(place[0], place[1], layer);
  else createGraphic(place[0], place[1], layer);
}

void Player::clearBattleVars() {
  position = 0;
  counter = turnTaken = dead = false;
  lastAttacker = nullptr;
  drainableDamage = 0;
  swapLayers = true;
  graphic = nullptr;
  statusDisplay = nullptr;
  status = Status::getStatusHolder(0);
  buffs = Buff::getBuffHolder();
  slime = HERO;
}

void Player::slimify(int mode) {
  slime = SLIME_FORM;
  if (dead) slime = HERO;
  else if (mode == 0) SpellMC::cast("Slimify");
  else createSlimeGraphic();
}

void Player::createSlimeGraphic(double x, double y, int layer) {
  if (x != 0) {
    x += 20;
  } else if (graphic) {
    x = graphic->getX(1);
    y = graphic->getY(1);
    layer = graphic->depth();
    removeGraphic();
  }
  appearAs("Slime", -0.4, 0.4, x, y, layer);
}

void Player::unslimify() {
  slime = TURNING_BACK;
  Battle::selectedTarget = this;
  SpellMC::cast("Slimify");
  int layer = graphic ? graphic->depth() : -1;
  removeGraphic();
  positionGraphic(layer);
}

// ---------------------------------------------------------------- acting

bool Player::canBeChosen(Kind kind) const {
  switch (kind) {
    case ONE_ANY:
    case ONE_ALLY:
      return !dead;
    case ANY_ALLY:
      return true;
    case READY_ALLY:
      return canTakeTurn();
    case SWAPABLE_ALLY:
      return !turnTaken && !has(Status::FREEZE) && !has(Status::SLIME);
    case DEAD_ALLY:
      return dead;
    default:
      return false;
  }
}

void Player::useSkill(Spell* spell) {
  Battle::selectedSkill = spell;
  Skills::setUser(this);
  ++spell->uses;
  if (graphic) graphic->animate(spell->animationOf(playerNo).text());
}

void Player::castSpell() {
  Spell* spell = Battle::selectedSkill.spell;
  if (!spell) return;
  if (!spell->MC) {
    Battle::targetType = spell->target;
    sendHit(spell->getStats());
  } else {
    SpellMC::cast(spell->MC.text(), this);
  }
}

void Player::useItem(Item* item) {
  Battle::selectedSkill = item;
  Skills::setUser(this);
  Global::itemIcon = item->icon;
  Battle::targetType = item->target;
  if (!graphic) return;
  if (Battle::selectedTarget == this) graphic->animate("itemeat");
  else if (Battle::selectedTarget && !Battle::selectedTarget->isPlayer) graphic->animate("itemthrow");
  else graphic->animate("itempass");
}

// Icon numbers of items that have an effect of their own.
namespace {
enum Drink {
  dispelBad = 183,
  accuracy = 184,
  attack = 185,
  evade = 186,
  magic = 187,
  coffee = 188,
  vigour = 190,
  limitFood = 196
};
enum Thrown { bombIcon = 228, shurikenIcon = 239 };
}  // namespace

void Player::passItem() {
  Item* item = Battle::selectedSkill.item;
  if (!item) return;
  auto serve = [](Target* guest) {
    if (guest && guest->graphic) guest->graphic->animate("itemcatch");
  };
  if (item->icon == coffee) {
    if (Battle::selectedTarget && Battle::selectedTarget->isPlayer)
      static_cast<Player*>(Battle::selectedTarget)->revive(33);
  } else if (item->target == ONE_ALLY) {
    serve(Battle::selectedTarget);
  } else if (item->target == ALL_ALLY) {
    for (Player* hero : Battle::players)
      if (!hero->dead) serve(hero);
  }
}

void Player::throwItem() {
  Item* item = Battle::selectedSkill.item;
  if (item && item->icon == bombIcon) SpellMC::cast("Bomb", this);
  if (item && item->icon == shurikenIcon) SpellMC::cast("Shuriken", this);
}

bool Player::eatItem(Item* item) {
  const bool fighting = Game::mode == Game::BATTLE;
  if (fighting) item = Battle::selectedSkill.item;
  if (!item) {
    if (graphic) graphic->k();
    return false;
  }
  double factor = 1;
  if (fighting && Battle::currentPlayer) {
    Equip* clothes = Battle::currentPlayer->armor;
    if (clothes == Equips::casualshirt || clothes == Equips::shrinemaidendress || clothes == Equips::schooluniform)
      factor = 2;
  }
  const bool healthy = getHpPercent() == 101, rested = getMpPercent() == 101;
  bool effect = true, motion = false;  // `motion`: the clip already plays "heal"
  switch (item->type) {
    case Item::HP:
      effect = !healthy;
      getHeal(item->power * factor, 0);
      motion = true;
      break;
    case Item::PercentHP:
      effect = !healthy;
      getHeal(item->power / 100.0 * maxHP * factor, 0);
      motion = true;
      break;
    case Item::MP:
      effect = !rested;
      getHealMP(item->power * factor, 0);
      motion = true;
      break;
    case Item::HPMP:
      effect = !healthy || !rested;
      getHealMP(item->power / 10.0 * factor, 0);
      getHeal(item->health(maxHP) * factor, 0);
      motion = true;
      break;
    default:
      break;
  }
  switch (item->icon) {
    case attack:
      buff(Stats::ATTACK, 70);
      break;
    case magic:
      buff(Stats::MAGIC_ATTACK, 70);
      break;
    case accuracy:
      buff(Stats::ACCURACY, 70);
      break;
    case evade:
      buff(Stats::EVADE, 70);
      break;
    case dispelBad:
      dispelBadStatus();
      break;
    case vigour:
      buff(Stats::HP, 70);
      getHeal(realHP / 2.0, 0);
      motion = true;
      break;
    case limitFood:
      effect = limit < 100;
      limit = 100;
      if (effect || fighting) Medals::unlock("tastepain");  // in battle it is eaten even with a full gauge
      if (fighting) {
        DamageNumber::displayDamage(DamageNumber::LIMIT, 0, *this);
        refreshBars();
      }
      break;
    default:
      break;
  }
  // Without "heal" the clip has to be released here, or the battle waits for ever.
  if (!motion && graphic) graphic->k();
  return effect;
}

void Player::revive(double percent) {
  getHeal(maxHP * percent / 100, 10);
  if (graphic) graphic->animate("revive");
  if (Options::noReviveTurn && !has(Status::AUTOLIFE)) turnTaken = true;
  dead = false;
  status[Status::AUTOLIFE] = 0;
  if (limit >= 100) Text::speech(Text::hints, 7);
  refreshBars();
}

void Player::getHealMP(double damage, double randomness) {
  int amount = whole(randomize(damage, randomness));
  realMP = int(std::min<long long>((long long)realMP + amount, maxMP));
  if (Game::mode != Game::BATTLE) return;
  if (graphic) graphic->animate("heal");
  DamageNumber::displayDamage(DamageNumber::HEAL_MP, amount, *this);
  refreshBars();
}

void Player::outsideHeal(int amount) {
  realHP = std::min(maxHP, realHP + amount);
  refreshBars();
}

void Player::outsideHealMP(int amount) {
  realMP = std::min(maxMP, realMP + amount);
  refreshBars();
}

void Player::buffMP() {
  maxMP = whole(getStat(Stats::MP));
  realMP = std::min(realMP, maxMP);
  refreshBars();
}

// ---------------------------------------------------------------- hit steps

namespace {

struct HitStep {
  int playerNo;  // 0: all
  std::string_view name;
  int stage;
  double percent, drained;  // `drained`: share of the damage that a draining weapon may take back
  bool nextTarget = false;  // takes a new target when this one has fallen
};
constexpr HitStep hitSteps[] = {
    {3, "attack1", 0, 50, 1},
    {0, "attack1", 0, 100, 1},
    {2, "attack2", 0, 100, 1},
    {1, "quickslash", 0, 100, 1},
    {1, "windslash", 0, 100, 0.5},
    {1, "legend", 1, 70 / 8.0, 0.5},
    {1, "legend", 2, 30, 0.5},
    {1, "revenge", 0, 100, 1},
    {1, "unleash", 0, 100, 2},
    {1, "drain", 0, 100, 2},
    {1, "cleaver", 0, 100 / 5.0, 1, true},
    {3, "snipe", 0, 100, 1},
    {3, "doubleshot", 0, 50, 1, true},
    {3, "unloadd", 0, 100 / 6.0, 0.5, true},
    {3, "crush", 0, 100, 0.5},
    {3, "hyperbeam", 0, 100, 1 / 3.0},
};

// Grows with the health that the hero has lost and with the number of fallen heroes.
double revengeDamage(const Player& hero, const Spell& skill) {
  double damage = std::pow(101 - hero.getHpPercent(), 1.3);
  for (const Player* one : Battle::players)
    if (one->dead) damage += 200;
  if (Battle::standbyPlayer && Battle::standbyPlayer->dead) damage += 200;
  return damage * (0.2 + 0.2 * skill.level);
}

}  // namespace

bool Player::isHitStep(std::string_view name) {
  return std::any_of(std::begin(hitSteps), std::end(hitSteps), [&](const HitStep& step) { return step.name == name; });
}

bool Player::hitStep(const std::string& name, int stage) {
  if (playerNo == 3 && name == "unloadd2") {
    buff(Stats::ATTACK, -50);
    return true;
  }
  if (playerNo == 3 && name == "charge") {
    Skills::giveStatus(this, Status::CHARGE, 3);
    return true;
  }
  auto step = std::find_if(std::begin(hitSteps), std::end(hitSteps), [&](const HitStep& s) {
    return s.name == name && s.stage == stage && (!s.playerNo || s.playerNo == playerNo);
  });
  Spell* skill = Battle::selectedSkill.spell;
  if (step == std::end(hitSteps)) return playerNo == 1 && name == "legend";  // other numbers of "legend" do nothing
  if (!skill) return true;
  if (name == "drain") Global::drainFlag = true;
  DamageObject hit = skill->getStats(step->percent);
  if (name == "revenge") hit.damage = revengeDamage(*this, *skill);
  drainableDamage = whole(drainableDamage + sendHit(hit) * step->drained);
  if (name == "legend" && stage == 2) Skills::giveStatus(this, Status::TIRED, 2);
  if (step->nextTarget && Battle::selectedTarget && Battle::selectedTarget->dead)
    Battle::selectedTarget = Battle::randomFoe();
  if (name == "cleaver") resetLimit();
  return true;
}

// ---------------------------------------------------------------- the limit gauge

bool Player::hasLimitSkill() const {
  return std::any_of(skillsLimit.begin() + std::min<std::size_t>(1, skillsLimit.size()), skillsLimit.end(),
                     [](const Spell* skill) { return skill && skill->level > 0; });
}

void Player::addLimit(int damage) {
  if (limit >= 100 || !hasLimitSkill()) return;
  static constexpr double byDifficulty[] = {3.2, 1.6, 1, 0.9, 0.8};
  double factor = Global::endlessBattle ? 1 : byDifficulty[Options::difficulty];
  if (Options::unlimited) factor *= 1.5;
  if (hasLimit()) limit += damage / std::pow(1.15, level) * factor / 2 / (level / 9 + 1);
  if (limit < 100) return;
  if (realHP > 0) Text::speech(Text::hints, 7);  // who falls by the same blow is told when he rises
  limit = 100;
  DamageNumber::displayDamage(DamageNumber::LIMIT, 0, *this);
}

void Player::resetLimit() {
  limit = 0;
  Medals::unlock("limitbreak");
  refreshBars();
}

// ---------------------------------------------------------------- what equipment does by itself

namespace {
double luck() { return Options::extraAttacks ? 1.33 : 1; }
}  // namespace

void Player::bonusSpell(double percent) {
  if (!weapon) return;
  for (const Equip::Special& special : weapon->specials) {
    if (special.code != Equip::CAST) continue;
    if (stage::rules.part() >= (0.15 + weapon->level / 5.0 * 0.25) * percent * luck()) continue;
    if (!Battle::selectedSkill.spell) continue;
    Spells::bonusDamage = whole(Battle::selectedSkill.spell->getStats().damage * special.factor);
    Battle::selectedSkill = special.spell;
    castSpell();
  }
}

bool Player::autoSpell() {
  for (Equip* piece : worn()) {
    if (!piece) continue;
    for (const Equip::Special& special : piece->specials) {
      if (special.code != Equip::SUMMON) continue;
      if (!Debug::moreAutoSkills && stage::rules.part() >= luck() * (0.1 + piece->level / 5.0 * 0.15)) continue;
      Spell* spell = special.spell;
      Battle::selectedSkill = spell;
      if (spell == Spells::catsword) Spell::SUMMON = true;
      Spell::SUMMON2 = true;
      Battle::targetType = spell->target;
      bool atFoes = spell->target == ONE_ENEMY || spell->target == ALL_ENEMY || spell->target == CENTER_ENEMY;
      if (atFoes) Battle::selectedTarget = Battle::randomFoe();
      else Battle::selectedTarget = Battle::randomPlayer();
      Skills::setUser(this);  // before castSpell(): the effect reads the user
      castSpell();
      return true;
    }
  }
  return false;
}

void Player::autoBuff() {
  for (Equip* piece : worn()) {
    if (!piece) continue;
    for (const Equip::Special& special : piece->specials)
      if (special.code == Equip::BUFF) buff(special.stat, 5 + piece->level * 5);
  }
}

void Player::autoStatus() {
  if (dead) return;
  for (Equip* piece : worn()) {
    if (!piece) continue;
    for (const Equip::Special& special : piece->specials)
      if (special.code == Equip::STATUS && stage::rules.part() < special.chance / 3 * piece->level) {
        addStatus(special.status, special.count);
        DamageNumber::displayStatus(special.status, *this);
      }
  }
}

double Player::elementalBoost(Element::Id element) const {
  if (weapon)
    for (const Equip::Special& special : weapon->specials)
      if (special.code == Equip::BOOST && special.element == element) return 1 + 0.2 + weapon->level / 5.0 * 0.3;
  return 1;
}

void Player::combineWeaponEffects(DamageObject& hit) const {
  if (!weapon) return;
  Global::element = weapon->element;
  if (hit.element == Element::WEAPON) {
    hit.element = weapon->element;
    hit.elementDegree = whole(hit.elementDegree * weapon->elementDegree / 100.0);
  }
  if (hit.statusEffect == Status::WEAPON) {
    for (const Equip* lender : {flair1, flair2, flair3, weapon}) {
      if (!lender || lender->statusEffect == Status::NONE) continue;
      hit.statusEffect = lender->statusEffect;
      hit.statusDegree = whole(hit.statusDegree * lender->getStatusDegree() / 100);
      hit.statusChance = whole(hit.statusChance * lender->getStatusChance() / 100);
      if (lender->statusEffect == Status::RANDOM) {
        Equip::Drawn drawn = Equip::randomStatus();
        hit.statusEffect = drawn.status;
        hit.statusDegree = drawn.count;
      }
      break;
    }
  }
  if (hit.buffEffect == Stats::WEAPON && weapon->buffEffect != Stats::NONE) {
    hit.buffEffect = weapon->buffEffect;
    hit.buffDegree = whole(hit.buffDegree * weapon->getBuffDegree() / 100);
    hit.buffChance = whole(hit.buffChance * weapon->getBuffChance() / 100);
  }
}

Spell* Player::getCounterSkill() const {
  if (weapon)
    for (const Equip::Special& special : weapon->specials)
      if (special.code == Equip::COUNTER) return special.spell;
  return nullptr;
}

bool Player::drain(bool bySkill) {
  if (drainableDamage <= 0 || !weapon) return false;
  auto weaponDrains = [&](Equip::Code what) { return !weapon->specials.empty() && weapon->specials[0].code == what; };
  if (bySkill || weaponDrains(Equip::DRAIN_HP)) drainHP();
  else if (weaponDrains(Equip::DRAIN_MP)) drainMP();
  else return false;
  return true;
}

void Player::drainHP() {
  Battle::targetType = ONE_ALLY;
  getHeal(drainableDamage / 3.0, 0);
  drainableDamage = 0;
}

void Player::drainMP() {
  Battle::targetType = ONE_ALLY;
  getHealMP(drainableDamage / 30.0, 0);
  drainableDamage = 0;
}

// ---------------------------------------------------------------- the party

namespace Players {

void init() {
  static std::vector<std::unique_ptr<Player>> heroes;
  // Emptied first: the constructors below ask for the average level, which mustn't count the old heroes.
  player1 = player2 = player3 = player4 = nullptr;
  std::vector<std::unique_ptr<Player>> fresh;
  Player** places[] = {&player1, &player2, &player3, &player4};
  for (int number = 1; number <= 4; ++number) {
    fresh.push_back(std::make_unique<Player>(number));
    *places[number - 1] = PLAYERS[number - 1] = fresh.back().get();
    Heroes::kits[number - 1] = fresh.back().get();
  }
  Game::party = {player4};
  Skills::setUser(nullptr);
  heroes = std::move(fresh);
}

double getAverageLevel() {
  double sum = 0;
  int count = 0;
  for (const Player* hero : {player1, player2, player3, player4})
    if (hero) {
      sum += hero->level;
      ++count;
    }
  return count ? sum / count : 0;
}

namespace {
void join(Player* hero) {
  if (!hero || hero->inParty()) return;
  Game::party.push_back(hero);
  const HeroRecord& record = Heroes::record(hero->playerNo);
  for (Equip* piece : record.brings) piece->owned = true;
  for (Spell* spell : record.teaches) spell->owned = true;
  if (hero == player3) Medals::unlock("fullparty");
  if (SaveData::questNo == 1) hero->gainLevels(record.joinLevels);
}
}  // namespace

void getZari() { join(player1); }
void getDuzeror() { join(player2); }
void getZeviz() { join(player3); }

}  // namespace Players
