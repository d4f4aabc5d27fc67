/*
 * Builds a foe from its kind, scales it to level and difficulty, and plays its turns by running
 * the kind's scripts. The constructor copies the kind's data and calls init(), which levels the
 * numbers and applies the options. In a turn startTurn() sets user and target; the script's steps
 * then arrive at perform() and its questions at answer(), which pass on what they don't handle to
 * performCommon() and battleFact(). Script variables live in `fields`. Summoning sets static flags
 * before the new foe is built, because its constructor reads them.
 */
#include "battle/foe.h"

#include <algorithm>
#include <cmath>

#include "battle/backgrounds.h"
#include "battle/battle.h"
#include "battle/facts.h"
#include "battle/hit.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/damage_number.h"
#include "battle/ui/status_display.h"
#include "data/constants.h"
#include "stage/chance.h"
#include "stage/clock.h"
#include "stage/log.h"
#include "state/debug.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"

Foe::Foe(const FoeKind& made, int level, double x, double y, int scale) : kind(made) {
  graphicType = kind.clip ? std::string(kind.clip->name.text()) : "";
  graphicScale = kind.graphicScale;
  // Draws evenly from firstVariant to lastVariant, both included: 2 to 4 gives 2 + below(3). The
  // draw comes from looks, apart from the rules draws that decide hits and damage.
  monster = kind.firstVariant + stage::looks.below(kind.lastVariant - kind.firstVariant + 1);
  // A foe of the met kind shows its first variant. Clearing Game::met limits this to one foe; a
  // second one of the same kind keeps its drawn variant.
  if (Game::mode == Game::BATTLE && Game::met == &kind) {
    monster = kind.firstVariant;
    Game::met = nullptr;
  }
  // Comes last, so it overrides both choices above. 0 means that the kind has no such variant.
  if (kind.decemberVariant && stage::december()) monster = kind.decemberVariant;
  base = kind.stats;
  hit2HP = kind.hit2HP;
  hit3HP = kind.hit3HP;
  hitAnim = kind.hitAnim;
  hit2Anim = kind.hit2Anim;
  hit3Anim = kind.hit3Anim;
  dieAnim = kind.dieAnim;
  swapLayers = kind.swapLayers;
  immortal = kind.immortal;
  zombieMode = kind.zombieMode;
  unreplacable = kind.unreplacable && !Global::battleMode;
  // The foe gets its own tables, because recalculateElementalResistance() and the resist step
  // change the factors while the kind is const and shared.
  const auto& resistances = Options::extraFoeResistance ? kind.strongerResistances : kind.resistances;
  elementalResistance = resistances.elements;
  statusResistance = resistances.statuses;
  buffResistance = resistances.buffs;
  EXP = whole(kind.EXP);
  AP = whole(kind.AP);
  SP = whole(kind.SP);
  gold = whole(kind.gold);
  for (const FoeKind::Drop& drop : kind.drops) dropList.emplace_back(drop.item, drop.chance);
  // Runs before init(), so steps that need the clip do nothing yet. Base stats set here are still
  // scaled by levelUp(), while a difBonus set here is reset to 0.
  if (Game::mode == Game::BATTLE) play(kind.begins);  // not for foes that the bestiary builds

  // What follows its defeat. `victory` replaces the default onDeath, which unlocks the medals on Game::onDeathList.
  auto later = [](const Script& script) { return [&script] { Events::run(script); }; };
  // later() keeps a reference to the kind's script and nothing of the foe, so it works after the
  // foe is destroyed but needs the kind to live on. There is one onDeath: a later foe with a
  // fitting victory replaces it.
  if (test(kind.victoryWhen) && !kind.victory.empty()) Game::onDeath = later(kind.victory);
  play(kind.medals);
  if (!kind.also.empty()) Game::onDeath2 = later(kind.also);

  init(level, x, y, scale);
  // isHard gets its value in init(), so this can't run earlier. The script works on numbers that
  // are already levelled.
  if (isHard) play(kind.hard);
}

void Foe::init(int entryLevel, double x, double y, int scale) {
  if (Game::mode == Game::BATTLE) {
    // A scale of 0 means that none was given, and the kind's own stays.
    if (scale != 0) graphicScale = scale;
    createGraphic(x, y);
    setHP();
  }
  level = entryLevel;
  if (Global::battleMode) {
    // In battle mode the entry level is an offset from the party's average, with 1 as the least
    // result: offset -3 and average 20 give 17. EXP, gold and AP fall away, SP stays.
    level = std::max(1.0, level + Players::getAverageLevel());
    EXP = gold = AP = 0;
    // A summoned foe takes spawnLevel as it is. Others rise by one level for every five waves:
    // level 17 in wave 7 gives 18.4, which levelUp() floors to 18.
    if (Global::endlessBattle) level = Global::spawnFlag ? Global::spawnLevel : level + Global::endlessBattleWave / 5.0;
  }
  levelUp();
  difBonus = 0;
  isHard = Options::difficulty >= Options::HARD || Global::endlessBattle;

  // Keeps maxHP, base health and current health in step, so the foe starts at full health. The
  // factors combine: 200 health becomes 240 with bulkyFoes, and 180 if feebleFoes is on too.
  auto strengthen = [this](double factor) {
    maxHP = whole(maxHP * factor);
    base[Stats::HP] *= factor;
    realHP = maxHP;
  };
  if (Options::bulkyFoes) strengthen(1.2);
  if (Options::evasiveFoes) base[Stats::EVADE] *= 1.1;
  if (Options::offensiveFoes) {
    base[Stats::ATTACK] *= 1.3;
    base[Stats::MAGIC_ATTACK] *= 1.3;
  }
  if (Options::feebleFoes) strengthen(0.75);
  recalculateElementalResistance();
}

void Foe::levelUp() {
  using namespace Constants;
  // Rounds 2 and 3 of the story raise all foes, except summoned ones: their summoner's level is raised already.
  if (Game::mode != Game::MAP && !Global::battleMode && !spawnedFoe) {
    // The raise flattens differences between levels. Levels 20 and 40 become 39 and 47 in round 2,
    // and 48 and 52 in round 3.
    if (SaveData::questNo == 2) {
      level = 31 + level / 2.5;
      EXP = whole(EXP * 4.5);
    }
    if (SaveData::questNo == 3) {
      level = 44 + level / 5;
      EXP = whole(EXP * 8.0);
    }
  }
  // The divisions above and in init() leave fractions; the formulas below work with whole levels.
  level = std::floor(level);
  // The flag is used up by this one foe. makeFoe() sets it again for the next summons.
  spawnedFoe = false;

  // Each row holds the attack factor, then the health factor, and Options::difficulty is the row's
  // index. Row 2 leaves attack as it is and takes health times 0.9. Endless battles ignore the
  // difficulty here.
  static constexpr double byDifficulty[][2] = {{0.25, 0.5}, {0.5, 0.7}, {1, 0.9}, {1.5, 1.1}, {2, 1.3}};
  static constexpr double endless[2] = {1.5, 1};
  auto [attackFactor, healthFactor] = Global::endlessBattle ? endless : byDifficulty[Options::difficulty];
  // Levels beyond 32, which slow the growth of health, evade and accuracy below: level 40 gives 8,
  // level 30 gives 0.
  const double above = std::max(0.0, level - 32);

  // A reference, so the lines below change the base value itself. setHP() has to follow once it is
  // final.
  double& health = base[Stats::HP];
  health = std::floor(health * std::pow(hpGrowthFoe, level) * healthFactor);
  if (above > 0) health = std::floor(health / std::pow(hpSubFoe, above));
  // Levels are whole by now: health is cut to 0.96 at level 22, 0.92 at 23 and 0.88 from 24 on.
  health *= level > 23 ? 0.88 : level > 22 ? 0.92 : level > 21 ? 0.96 : 1;
  setHP();

  // This is a factor for both attack stats. The bonus for later rounds also reaches summoned foes,
  // which the level raise above leaves out.
  double attack = std::pow(attackGrowthFoe, level) * attackFactor;
  if (SaveData::questNo == 2) attack *= 1.3;
  if (SaveData::questNo >= 3) attack *= 1.5;
  base[Stats::ATTACK] *= attack;
  base[Stats::MAGIC_ATTACK] *= attack;
  // Defences grow in a straight line: doubled at level 25, tripled at level 50.
  for (Stats::Id id : {Stats::DEFENCE, Stats::MAGIC_DEFENCE}) base[id] = std::floor(base[id] + base[id] * level / 25);
  for (Stats::Id id : {Stats::EVADE, Stats::ACCURACY}) {
    base[id] = std::floor(base[id] * std::pow(evadeGrowthFoe, level));
    if (id == Stats::EVADE && Global::endlessBattle) base[id] *= 0.9;
    if (above > 0) base[id] = std::floor(base[id] / std::pow(evadeSubFoe, above));
    base[id] *= accMul;
  }
  gold = whole(std::floor(gold * std::pow(goldGrowth, level)));
  EXP = whole(std::floor(EXP * std::pow(expGrowth2, level)));
  // AP stops growing at level 30; gold and EXP go on.
  AP = whole(std::floor(AP * std::pow(apGrowth, std::min(level, 30.0))));
  // Grows in a straight line, is halved and then rounded up: 10 SP become 6 at level 5 and stay 10
  // at level 25.
  SP = whole(std::ceil((SP + SP * level / 25) / 2));
  if (Options::summoner) SP = whole(SP * 1.3);
  // Has to come after the scaling above, which would otherwise multiply these values. The options
  // in init() still apply to them.
  if (Debug::weakFoes) {
    maxHP = realHP = 3;
    base[Stats::HP] = 3;
    base[Stats::EVADE] = base[Stats::ACCURACY] = 1;
  }
}

// Widens weaknesses and leaves factors below 1.1 alone. The else chain lets a factor rise one step
// only: 1.1 becomes 1.5 and is not taken on to 2. A second call would raise it again, so this runs
// once, from init().
void Foe::recalculateElementalResistance() {
  if (!Options::superEffective) return;
  for (double& factor : elementalResistance) {
    if (factor >= 4) factor = 5;
    else if (factor >= 1.8) factor = 2.5;
    else if (factor >= 1.5) factor = 2;
    else if (factor >= 1.1) factor = 1.5;
  }
}

// Pays the rewards into the battle's pools and opens the slot to spawnFoe(). SP is missing here
// because fall() has paid it already. A second call would pay again.
void Foe::die() {
  gone = true;
  Battle::abilityPool += AP;
  Battle::experiencePool += EXP;
  Battle::goldPool += gold;
  Battle::addDrops(dropList);
}

void Foe::castSpell(std::string_view clip) { SpellMC::cast(clip, this); }

bool Foe::isScanned() const {
  // A kind whose CHINESE name starts with "?" counts as nameless too.
  if (!nameless && !kind.fname[CHINESE].starts_with("?")) return Foes::isScanned2(kind);
  Medals::unlock("unkownpowerlevel");
  return true;
}

void Foe::scan() {
  Medals::unlock("zoostudent");
  // isScanned() is asked first: it is true for a nameless foe, so addScan() is not reached for
  // one. The number appears only when addScan() reports success.
  if (!isScanned() && Foes::addScan(kind)) DamageNumber::displayDamage(DamageNumber::SCAN, 0, *this);
  if (Foes::allScanned()) Medals::unlock("zooexpert");
}

// ---------------------------------------------------------------- acting

void Foe::startTurn() {
  // The user must be this foe before a script runs, since answers such as Fact::user and difBonus
  // read it. One random hero is the default target, which target and reach steps may replace.
  Skills::setUser(this);
  Battle::selectedTarget = Battle::randomPlayer();
  Battle::targetType = ONE_ENEMY;
  turnTaken = true;
}

void Foe::takeTurn() {
  startTurn();
  play(kind.turn);
}

void Foe::takeTurn(const FoeKind::Outcome& outcome) {
  startTurn();
  act(outcome);
}

void Foe::act(const FoeKind::Outcome& outcome) {
  if (!graphic) return;
  if (outcome.steps) graphic->getXY(outcome.steps, outcome.offset);
  play(outcome.before);
  // The script just played may have cost the foe its clip, so it is tested again.
  if (!graphic) return;
  graphic->animate(outcome.motion.text());
  if (outcome.then) graphic->action = outcome.then;
}

// For a kind without this routine call() returns false, and nothing happens.
void Foe::counter2() { call(Name("counter2"), 0); }

bool Foe::call(Name routine, int number) {
  const FoeKind::Routine* found = kind.routine(routine);
  if (!found) return false;
  // There is one argument for all calls, not a stack: a call step inside the routine replaces it
  // for the rest of the outer routine as well.
  argument = number;
  play(found->script);
  return true;
}

// Lists the living foes in slot order and skips empty slots. It is a list of its own, so a summons
// that fills a slot during a loop doesn't change it.
std::vector<ScriptPlayer*> Foe::everybody() {
  std::vector<ScriptPlayer*> living;
  for (Foe* foe : Battle::foes)
    if (foe && !foe->dead) living.push_back(foe);
  return living;
}

double Foe::answer(const Ask& ask) {
  switch (ask.fact) {
    case Fact::own: {
      // find() leaves the map as it is, and an unset variable reads as 0. operator[] would create
      // it at 0, and climb() could then no longer start its threshold at 100.
      auto found = fields.find(ask.name.id());
      return found == fields.end() ? 0 : found->second;
    }
    case Fact::clip:
      return graphic ? graphic->field(ask.name) : 0;
    case Fact::argument:
      return argument;
    case Fact::unspawned:
      return unspawned;
    // Inside `each`, the acting foe's difBonus counts, not that of the foe in the loop.
    case Fact::difBonus:
      if (Skills::user && !Skills::user->isPlayer) return static_cast<Foe*>(Skills::user)->difBonus;
      return difBonus;
    default:
      return battleFact(ask, this, graphic.get());
  }
}

void Foe::strike(const Step& step) {
  // The step must carry at least one set of hit words; only the first is used.
  const HitWords& words = step.hit.front();
  auto given = [&](const Amount& amount, double otherwise) {
    return amount.given() ? this->amount(amount) : otherwise;
  };
  DamageObject hit;
  // A magic step counts as a magic attack whatever type its words name.
  hit.type = step.op == Op::magic ? Stats::MAGIC_ATTACK : words.type;
  hit.damage = given(words.damage, step.op == Op::custom ? 0 : 30);
  // takeHit() recognises an infinite hit by std::isinf, so infinity must pass unrounded. A custom
  // hit keeps its fraction.
  if (step.op != Op::custom && !std::isinf(hit.damage)) hit.damage = whole(hit.damage);
  // Drawn once per strike, so all targets of it meet the same element.
  hit.element = words.anyElement ? Element::ELEMENTS[stage::rules.below(Element::COUNT)] : words.element;
  hit.elementDegree = whole(given(words.elementDegree, 0));
  hit.statusEffect = words.status;
  hit.statusDegree = whole(given(words.statusDegree, 0));
  hit.statusChance = whole(given(words.statusChance, 0));
  hit.buffEffect = words.buff;
  hit.buffDegree = whole(given(words.buffDegree, 0));
  hit.buffChance = whole(given(words.buffChance, 0));
  hit.accuracy = given(words.accuracy, 100);
  hit.critical = whole(given(words.critical, 10));
  hit.randomness = whole(given(words.randomness, 10));
  hit.statusOnly = words.statusOnly;
  const int dealt = sendHit(hit);
  // A step that names an own field stores the sum over all targets there: hits of 40 and 25 and
  // one miss give 65.
  if (step.ask.fact == Fact::own && step.ask.name) fields[step.ask.name.id()] = dealt;
}

// Chooses the target. False if the party has no hero at the place that the step names.
bool Foe::aim(const Step& step) {
  int place = 0;
  switch (Aim(step.id)) {
    case Aim::hero:
      Battle::selectedTarget = Battle::randomPlayer();
      return true;
    case Aim::foe:
      Battle::selectedTarget = Battle::randomFoe();
      return true;
    case Aim::self:
      Battle::selectedTarget = this;
      return true;
    case Aim::slot:
      place = argument;
      break;
    case Aim::place:
      // Scripts count places from 1, the party list from 0: place 2 means players[1]. The slot
      // case above takes its argument as an index unchanged.
      place = whole(value(step, 0, 1)) - 1;
      break;
  }
  // On failure the earlier target stays selected, and perform() calls leave().
  if (place < 0 || place >= int(Battle::players.size())) return false;
  Battle::selectedTarget = Battle::players[place];
  return true;
}

// Only the worm's tail, which is in slot 1; any other foe there is left alone.
void Foe::moveTail(Name motion) {
  Foe* tail = Battle::foes.size() > 1 ? Battle::foes[1] : nullptr;
  if (!tail || tail->dead || !tail->graphic || tail->kind.clip->name != Name("Sandtail")) return;
  tail->graphic->animate(motion.text());
  // Its clip plays the same motion to hide and to die: `action` tells it to hide.
  if (motion == Name(tail->dieAnim)) tail->graphic->action = motion;
}

void Foe::perform(const Step& step) {
  auto number = [&](std::size_t i, double otherwise = 0) { return whole(value(step, i, otherwise)); };
  switch (step.op) {
    case Op::play:
      if (step.name) {
        if (graphic) graphic->animate(step.name.text());
      } else {
        // The script has left its draw in its own variable r, and a play step without a motion
        // acts out the outcome for that number. An r that was never set counts as 0.
        static const Name r("r");
        // Without an outcome for this draw, the foe loses its turn.
        if (const auto* outcome = kind.outcome(whole(fields[r.id()]))) act(*outcome);
      }
      break;
    case Op::hit:
    case Op::magic:
    case Op::custom:
      strike(step);
      break;
    case Op::slime:
      Skills::slimeAttack();
      break;
    case Op::slime2:
      Skills::slimeAttack2();
      break;
    case Op::pound:
      Skills::groundPound(number(0, 20));
      break;
    case Op::reach:
      // Decides whom the following hits reach, until another reach step or the next startTurn().
      Battle::targetType = Kind(step.id);
      break;
    case Op::target:
      if (!aim(step)) leave();
      break;
    case Op::cast:
      if (!step.names.empty()) castSpell(step.names[stage::rules.below(int(step.names.size()))].text());
      break;
    case Op::spawn: {
      std::vector<const FoeKind*> kinds;
      for (Name name : step.names)
        if (const FoeKind* one = Foes::find(name)) kinds.push_back(one);
      // Without a level the summoned foe gets this one's. Names of no known kind have been
      // dropped, and an empty list fails like a full field; the script can ask for the result as
      // Fact::unspawned.
      unspawned = !spawnFoe(kinds, number(0, level), number(1));
      break;
    }
    case Op::buff:
      buff(Stats::Id(step.id), value(step, 0));
      break;
    case Op::give:
      Skills::giveStatus(this, Status::Id(step.id), number(0));
      break;
    case Op::heal:
      getHeal(value(step, 0), value(step, 1));
      break;
    case Op::sendheal: {
      DamageObject heal;
      heal.damage = value(step, 0);
      heal.randomness = number(1);
      sendHeal(heal);
      break;
    }
    case Op::clearbad:
      dispelBadStatus();
      dispelBadBuffs();
      break;
    case Op::counter:
      // The flag keeps the foe from being queued twice.
      if (!counter) Battle::counterStack.push_back(this);
      counter = true;
      break;
    case Op::resist:
      // The values come in this order: fire, ice, thunder. In the kind's opening script init()
      // still recalculates them; later they stay as given.
      elementalResistance[Element::FIRE] = value(step, 0);
      elementalResistance[Element::ICE] = value(step, 1);
      elementalResistance[Element::THUNDER] = value(step, 2);
      break;
    case Op::tail:
      moveTail(step.name);
      break;
    case Op::ladder:
      climb(number(0));
      break;
    case Op::medal:
      // Handled before performCommon() can see the step, because that would unlock the medal at
      // once.
      Game::onDeathList.emplace_back(step.name.text());  // unlocked once the battle is won
      break;
    case Op::dies:
      dieAnim = step.name.text();
      break;
    case Op::nameless:
      nameless = true;
      break;
    case Op::noflight:
      Game::fleeable = false;
      break;
    case Op::background:
      Backgrounds::fadeTo(number(0));
      break;
    case Op::k:
      if (graphic) graphic->k();
      break;
    case Op::set:
      if (step.ask.fact == Fact::own) {
        // Own variables live in `fields`, and a new one starts at 0: the first "+=1" gives 1.
        const double by = value(step, 0);
        double& field = fields[step.ask.name.id()];
        field = changed(step, field, by);
      } else {
        assign(step, value(step, 0), this, graphic.get());
      }
      break;
    case Op::call:
      call(step.name, number(0));
      break;
    default:
      if (!performCommon(step, [&](std::size_t i, double otherwise) { return value(step, i, otherwise); }))
        stage::log(kind.name.text(), " can't do step ", int(step.op), " of line ", step.line);
  }
}

// ---------------------------------------------------------------- calling others

bool Foe::spawnFoe(const std::vector<const FoeKind*>& kinds, int atLevel, int scale) {
  if (kinds.empty()) return false;
  const FoeKind* drawn = kinds[stage::rules.below(int(kinds.size()))];
  // Set before a foe is built because its init() reads both values in endless battles. Withdrawn
  // below if no slot is found.
  Global::spawnFlag = true;
  Global::spawnLevel = atLevel;
  // The first usable slot in this fixed order wins; slots that this battle doesn't have are
  // skipped.
  for (std::size_t slot : {2, 4, 0, 3, 1}) {
    if (slot >= Battle::foes.size()) continue;
    Foe* there = Battle::foes[slot];
    // A slot is usable only if its foe's death has been played and its clip still exists:
    // makeFoe() takes place and depth from that clip. A slot that is null is not filled.
    if (!there || !there->gone || there->unreplacable || !there->graphic) continue;
    makeFoe(int(slot), *drawn, atLevel, scale);
    return true;
  }
  Global::spawnFlag = false;
  return false;
}

void Foe::makeFoe(int slot, const FoeKind& called, int atLevel, int scale) {
  // init() adds the party's average again in battle mode, so it is taken off here: level 25 with
  // average 20 is passed as 5 and comes out as 25.
  if (Global::battleMode) atLevel = whole(atLevel - Players::getAverageLevel());
  // Must be set before the constructor runs, since levelUp() reads and clears it there.
  spawnedFoe = true;
  Foe* old = Battle::foes[slot];
  const TargetMC& body = *old->graphic;
  const int depth = body.depth();
  // Its home: it may have fallen on its way, and still fades there.
  const double x = body.getX(1) + (body.ox - body.x), y = body.getY(1) + (body.oy - body.y);
  // addFoe() takes over ownership; the slot then holds a plain pointer.
  Foe* fresh = Battle::addFoe(std::make_unique<Foe>(called, atLevel, x, y, scale));
  Battle::foes[slot] = fresh;
  if (Options::noGrinding) fresh->EXP = fresh->AP = fresh->gold = 0;
  if (fresh->graphic) fresh->graphic->setDepth(depth);
  if (fresh->statusDisplay) fresh->statusDisplay->setDepth(depth + 1);
  // The newcomer counts as having had its turn.
  fresh->turnTaken = true;
  // Done only now because `body` refers to this clip, and its place and depth were needed above.
  old->removeGraphic();
  if (Battle::menu) Battle::menu->updateFoeBars();
}

// Summons two foes when health falls to a threshold of the ladder. Several thresholds passed at once count as one.
void Foe::climb(int number) {
  // The number selects the ladder and the variable that goes with it, so only 0 and 1 are valid.
  const FoeKind::Ladder& ladder = kind.ladders[number];
  static const Name lowest[] = {Name("ladder1"), Name("ladder2")};
  // Remembers the lowest threshold passed so far and starts at 100.
  double& passed = fields.try_emplace(lowest[number].id(), 100).first->second;
  std::vector<const FoeKind*> called;
  for (int threshold : ladder.health) {
    // With thresholds 70 then 40 and health at 35 percent, both pass in one call, 40 is remembered
    // and one list remains. A later call at 35 percent does nothing. While five foes stand, the
    // threshold isn't marked, so a later call can still use it.
    if (getHpPercent() > threshold || passed <= threshold || Battle::foeCount() >= 5) continue;
    if (number == 1 && Global::battleState == 5) continue;
    passed = threshold;
    if (!ladder.lists.empty()) called = ladder.lists[stage::rules.below(int(ladder.lists.size()))];
    // Below 30 percent the second ladder's last list replaces the one just drawn.
    if (number == 1 && getHpPercent() < 30 && !ladder.last.empty()) called = ladder.last;
  }
  // Each of the two calls draws its own kind from the list and finds its own slot; either may
  // fail.
  for (int i = 0; i < 2 && !called.empty(); ++i) spawnFoe(called, whole(level));
}
