/*
 * Runs a battle as a series of small steps. init() sets up stage, menu and heroes; runBattle()
 * then ends the battle, brings a wave or moves the fight on by one action or phase, and teardown()
 * resets it. chooseNext() picks who is next and letNextAct() carries it out. turnPhase is 0 while
 * heroes act, 1 while foes act and 2 for the step that begins the next round. The functions share
 * their state in variables of the namespace, where `foes` and `players` are plain pointers and
 * everyFoe owns the foes.
 */
#include "battle/battle.h"

#include <algorithm>

#include "anim/effect_art.h"
#include "battle/backgrounds.h"
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/skills.h"
#include "battle/speech.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/status_display.h"
#include "data/constants.h"
#include "data/items.h"
#include "data/spells.h"
#include "stage/chance.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"

namespace Battle {
namespace {

// All foes of the battle, fallen ones included: running spells and the counter stack may still point to them.
std::vector<std::unique_ptr<Foe>> everyFoe;

Player* firstHero(bool (*fits)(const Player&)) {
  for (Player* hero : players)
    if (fits(*hero)) return hero;
  return nullptr;
}

// Whether the hero is still shown in ice or as a slime although the status is over.
bool recovers(const Player& hero) {
  if (hero.dead) return false;
  if (hero.slime == Player::SLIME_FORM && !hero.has(Status::SLIME)) return true;
  // recover() sets lastAnim to "stand", which makes this test fail the next time, so the same hero
  // isn't picked again and again.
  return hero.graphic && hero.graphic->freeze && !hero.has(Status::FREEZE) && hero.graphic->lastAnim != "stand";
}

void recover(Player& hero) {
  currentPlayer = &hero;
  if (hero.graphic && hero.graphic->freeze) {
    hero.graphic->go("stand", false);
    hero.graphic->lastAnim = "stand";
    hero.graphic->busy = false;
  } else {
    hero.unslimify();
  }
}

// negativeEffects() of the heroes and positiveEffects() of the foes run here, the opposite pair in
// endFoesPhase(). The loops go over copies, so a change to the lists in between can't upset them.
void endHeroesPhase() {
  turnPhase = 1;
  currentPlayer = nullptr;
  if (standbyPlayer) standbyPlayer->negativeEffectsFade();
  for (Player* hero : std::vector(players)) {
    hero->negativeEffects();
    hero->turnTaken = true;
  }
  for (Foe* foe : std::vector(foes))
    if (foe) foe->positiveEffects();
}

void endFoesPhase() {
  turnPhase = 2;
  if (standbyPlayer) {
    standbyPlayer->positiveEffectsFade();
    if (!standbyPlayer->dead) {
      standbyPlayer->outsideHeal(standbyPlayer->maxHP / 5);
      standbyPlayer->outsideHealMP(standbyPlayer->maxMP / 10);
    }
  }
  for (Player* hero : std::vector(players)) hero->positiveEffects();
  for (Foe* foe : std::vector(foes)) {
    if (!foe) continue;
    if (foe->graphic && foe->graphic->lastAnim == "freeze" && foe->status[Status::FREEZE] == 1)
      foe->graphic->go("stand");
    foe->negativeEffects();
    foe->turnTaken = true;
  }
}

void beginRound() {
  for (Player* hero : players) {
    hero->autoStatus();
    hero->turnTaken = false;
  }
  Global::element = Element::NONE;
  if (standbyPlayer) standbyPlayer->turnTaken = false;
  for (Foe* foe : foes)
    if (foe) foe->turnTaken = false;
  turnPhase = 0;
  selectedTarget = nullptr;
  autoSpellState = 0;
}

// One foe acts per call. When none can, phase 1 closes with endFoesPhase(), which sets phase 2;
// the next call, again finding no foe, begins the new round.
void letFoeAct() {
  currentFoe = nullptr;
  for (Foe* foe : std::vector(foes)) {
    if (!foe || !foe->canTakeTurn()) continue;
    foe->takeTurn();
    if (menu) menu->turnStarted = false;
    currentFoe = foe;
    return;
  }
  if (turnPhase == 1) endFoesPhase();
  else beginRound();
}

void strikeBerserk(Player& hero) {
  selectedTarget = randomFoe();
  targetType = Target::ONE_ENEMY;
  // The special skill needs a level above 0 and a draw below 0.2, one in five. berserkSkill also
  // serves when skillsLimit is empty.
  bool special = hero.berserkSkill && hero.berserkSkill->level > 0 && stage::rules.part() < 0.2;
  Spell* skill = special || hero.skillsLimit.empty() ? hero.berserkSkill : hero.skillsLimit[0];
  if (skill) hero.useSkill(skill);
  // Set even if there was no skill, else the hero would be chosen again in the next step.
  hero.turnTaken = true;
}

// The latest counter comes first, then the hero who was swapped in, then the first hero with a turn left.
void chooseNext() {
  currentPlayer = nullptr;
  // Foes stay on the stack. A hero's counter is dropped if the hero can't move or the attacker is
  // missing or dead, as letNextAct() aims it at lastAttacker.
  std::erase_if(counterStack, [](Target* one) {
    if (!one->isPlayer || (one->canMove() && one->lastAttacker && !one->lastAttacker->dead)) return false;
    one->counter = false;
    return true;
  });
  if (!counterStack.empty()) {
    Target* next = counterStack.back();
    counterStack.pop_back();
    next->counter = false;
    if (next->isPlayer) {
      currentPlayer = static_cast<Player*>(next);
      counterSkill = currentPlayer->getCounterSkill();
      counter = counterSkill != nullptr;
    } else {
      currentFoe = static_cast<Foe*>(next);
      foeCounter = true;
    }
  } else if (swapPlayer) {
    currentPlayer = std::exchange(swapPlayer, nullptr);
  } else {
    currentPlayer = firstHero([](const Player& hero) { return hero.canTakeTurn(); });
  }
}

// At the start of a round the heroes' equipment may cast spells, one in each step of the battle.
void castFromEquipment() {
  while (autoSpellState < int(players.size())) {
    Player* hero = players[autoSpellState];
    // Advanced before the question, so that the next call goes on behind this hero. If the second
    // of three casts, the state is 2 and the next step asks the third.
    ++autoSpellState;
    if (!hero->autoSpell()) continue;
    Skills::setUser(hero);
    currentPlayer = hero;
    autoSpellFlag = true;
    return;
  }
}

// If no hero is left, ends the heroes' phase or lets a foe act.
void letNextAct() {
  // Heroes in need of recover() are dealt with, one per step, before the phase may end. The flags
  // for counters and equipment are cleared as they are used, so each holds for one step.
  if (!currentPlayer && !foeCounter) {
    if (Player* hero = firstHero(recovers)) recover(*hero);
    else if (turnPhase == 0) endHeroesPhase();
    else letFoeAct();
  } else if (counter) {
    counter = false;
    selectedTarget = currentPlayer->lastAttacker;
    targetType = counterSkill->target;
    currentPlayer->useSkill(counterSkill);
  } else if (foeCounter) {
    foeCounter = false;
    if (currentFoe->graphic) Global::monster = currentFoe->graphic->monster;
    selectedTarget = randomPlayer();
    Skills::setUser(currentFoe);
    targetType = Target::ONE_ENEMY;
    currentFoe->counter2();
  } else if (autoSpellFlag) {
    autoSpellFlag = false;  // the equipment has begun to cast
  } else if (currentPlayer->has(Status::BERSERK)) {
    strikeBerserk(*currentPlayer);
  } else {
    menu->startTurn();
    // Makes runBattle() return at once until the flag is cleared again.
    menu->turnStarted = true;
  }
}

void play(Target* one, const char* motion) {
  if (one && one->graphic) one->graphic->animate(motion);
}

template <class One>
One* randomLiving(const std::vector<One*>& side) {
  std::vector<One*> living;
  for (One* one : side)
    if (one && !one->dead) living.push_back(one);
  if (!living.empty()) return living[stage::rules.below(int(living.size()))];
  // With all of them dead, the first one is returned, dead as it is; an empty side gives null.
  return side.empty() ? nullptr : side[0];
}

template <class Side>
int countLiving(const Side& side) {
  return int(std::count_if(side.begin(), side.end(), [](const Target* one) { return one && !one->dead; }));
}

template <class Side>
void setVisible(const Side& side, bool visible) {
  for (Target* one : side) {
    if (!one) continue;
    if (one->graphic) one->graphic->visible = visible;
    if (one->statusDisplay) one->statusDisplay->tint.alpha = visible ? 1 : 0;
  }
}

// Draws foes whose feet are lower in front of the others.
void sortByFeet() {
  std::vector<Foe*> row;
  for (Foe* foe : foes)
    if (foe->graphic) row.push_back(foe);
  std::stable_sort(row.begin(), row.end(), [](Foe* a, Foe* b) { return a->graphic->getY(1) < b->graphic->getY(1); });
  for (Foe* foe : row) {
    // Each foe is raised above those before it, so the one with the largest y ends in front: feet
    // at 120, 80 and 100 are raised in the order 80, 100, 120.
    foe->graphic->toTop();
    if (foe->statusDisplay) foe->statusDisplay->toTop();
  }
}

}  // namespace

Target::Kind Selected::target() const { return spell ? spell->target : item ? item->target : Target::ONE_ENEMY; }

void reset() {
  SP = 0;
  maxSP = whole(Constants::spmStarting);
}

void init(int background) {
  stage = stage::root().make<BattleStage>();
  menu = stage::root().make<BattleMenu>();
  Text::beginBattle();
  Backgrounds::createBackground(background);
  anim::EffectArt::find("");  // reads all effects now, rather than when the first spell is cast
  // The first three of the party fight and the fourth waits. No foes are added here: an empty list
  // counts as beaten, so the first step of runBattle() calls nextWave().
  players.assign(Game::party.begin(), Game::party.begin() + std::min<std::size_t>(3, Game::party.size()));
  standbyPlayer = Game::party.size() > 3 ? Game::party[3] : nullptr;
  for (int i = 0; i < int(players.size()); ++i) players[i]->initBattle(i);
  currentPlayer = players.empty() ? nullptr : players[0];
  menu->updatePlayerBars();
}

Foe* addFoe(std::unique_ptr<Foe> foe) {
  // everyFoe keeps the foe until teardown(), so plain pointers to it stay valid after nextWave()
  // clears `foes`.
  everyFoe.push_back(std::move(foe));
  return everyFoe.back().get();
}

void nextWave() {
  // With their turns marked as taken, no hero is left to choose and the foes go first. The first
  // wave is exempt, and a preemptive strike, tested afterwards, undoes it.
  if (Options::surpriseAttack && wave != 0)
    for (Player* hero : players) hero->turnTaken = true;
  if (Options::preemptiveStrike)
    for (Player* hero : players) hero->turnTaken = false;
  foes.clear();
  if (wave >= int(foeWaves.size()) && !Global::endlessBattle) return winBattle();
  counterStack.clear();
  battles::Wave next = Global::endlessBattle ? battles::generateEndlessBattleWave(true) : foeWaves[wave];
  for (const battles::Entry& entry : next.foes) {
    const FoeKind* kind = Foes::find(entry.kind);
    if (!kind) {
      stage::log("no foe ", entry.kind);
      continue;
    }
    // Picks the level by questNo: 1 gives entry.level, 2 gives later[0], and numbers past the end
    // stay at the last. With two later levels, 3 and 5 both give later[1].
    const std::size_t round = std::min(std::size_t(SaveData::questNo - 1), entry.later.size());
    const int level = round ? entry.later[round - 1] : entry.level;
    foes.push_back(addFoe(std::make_unique<Foe>(*kind, level, entry.x, entry.y, entry.scale)));
  }
  sortByFeet();
  if (menu) menu->updateFoeBars();
  ++wave;
  if (menu) menu->updateWave();
}

void runBattle() {
  if (!stage || !menu || menu->turnStarted || end) return;
  // Asked before the foes, so if both sides fall together it counts against the heroes.
  if (playersDead()) return gameover();
  if (foesDead()) {
    for (Foe* foe : foes)
      if (foe && foe->gone && !foe->unreplacable) foe->removeGraphic();
    return nextWave();
  }

  Spell::SUMMON = Spell::SUMMON2 = false;
  chooseNext();
  if (!currentFoe && !counter) castFromEquipment();
  letNextAct();
}

void teardown() {
  selectedSkill = {};
  selectedTarget = nullptr;
  targetType = Target::ONE_ENEMY;
  counterSkill = nullptr;
  goldPool = experiencePool = abilityPool = 0;
  dropPool.clear();
  playerScore = foeScore = 1;
  wave = turnPhase = autoSpellState = 0;
  end = standbySwitch = counter = foeCounter = autoSpellFlag = false;
  Spells::bonusDamage = 0;
  if (menu) {
    menu->tearDown();
    menu->remove();
  }
  if (stage) stage->remove();
  menu = nullptr;
  stage = nullptr;

  for (Player* hero : players) hero->clearBattleVars();
  if (standbyPlayer) standbyPlayer->clearBattleVars();
  // Writes the order of the battle back to the party, as standby() may have exchanged heroes.
  if (Game::party.size() > 1 && !players.empty()) {
    Game::party.assign(players.begin(), players.end());
    if (standbyPlayer) Game::party.push_back(standbyPlayer);
  }
  players.clear();
  standbyPlayer = currentPlayer = swapPlayer = nullptr;
  currentFoe = nullptr;
  foeWaves.clear();
  foes.clear();
  counterStack.clear();
  Skills::setUser(nullptr);
  // Freed in a later tick: a clip's script that is running now may still use its foe.
  auto gone = std::make_shared<std::vector<std::unique_ptr<Foe>>>(std::move(everyFoe));
  everyFoe.clear();
  // The function does nothing; it only holds the foes, which are freed when it is dropped.
  stage::after(34, [gone] {});
}

void gameover() {
  // A living hero in waiting keeps the battle going: the second hero is dragged out, and standby()
  // makes the exchange later. The newcomer's turn counts as taken.
  if (standbyPlayer && !standbyPlayer->dead) {
    standbySwitch = true;
    selectedTarget = players[std::min<std::size_t>(1, players.size() - 1)];
    standbyPlayer->turnTaken = true;
    play(selectedTarget, "dragout");
    return;
  }
  end = true;
  menu->transition("gameover");
}

void standby() {
  if (!standbySwitch || !selectedTarget || !standbyPlayer) return;
  auto place = std::find(players.begin(), players.end(), selectedTarget);
  if (place == players.end()) return;
  Player* leaving = *place;
  if (leaving->dead) Medals::unlock("stepoverthedead");
  // Read before removeGraphic(), so that it can be handed to the entering hero; -1 if there was no
  // graphic.
  int layer = leaving->graphic ? leaving->graphic->depth() : -1;
  leaving->removeGraphic();
  standbySwitch = false;
  Player* entering = standbyPlayer;
  *place = entering;
  standbyPlayer = leaving;
  entering->initBattle(int(place - players.begin()), layer);
  if (menu) menu->updatePlayerBars();
}

void winBattle() {
  if (Debug::trailerMode) menu->visible = true;
  calculateRating();
  end = true;
  menu->showAwards();
  for (Player* hero : players)
    if (!hero->dead && !hero->has(Status::FREEZE) && !hero->has(Status::SLIME)) play(hero, "cheer");
}

void flee() {
  hidePlayers();
  end = true;
  Game::win = false;
  menu->transition("fadeout");
}

void exit() {
  Game::win = true;
  menu->transition("fadeout");
}

void addDrops(const std::vector<std::pair<Item*, double>>& drops) {
  for (auto& [item, chance] : drops) {
    // The chance is in percent: at 25, draws from 0.25 up win nothing. An item won again raises
    // its count instead of getting a second entry.
    if (stage::rules.part() >= chance / 100) continue;
    auto won =
        std::find_if(dropPool.begin(), dropPool.end(), [&, wanted = item](auto& pair) { return pair.first == wanted; });
    if (won != dropPool.end()) ++won->second;
    else dropPool.emplace_back(item, 1);
  }
}

void calculateRating() {
  // Scores of 12 and 2 give 6; difficulty 1 multiplies by 1 and an average level of 30 by 2, so r
  // is 12 and the rating 2. The limits themselves belong to the lower rating: 10 still gives 1.
  double r = double(playerScore) / foeScore;
  r *= 0.5 + Options::getDifficulty() / 2.0;
  r *= 1 + Players::getAverageLevel() / 30;
  rating = r > 20 ? 4 : r > 15 ? 3 : r > 10 ? 2 : 1;
}

void bonusSpell(double factor) {
  if (currentPlayer) currentPlayer->bonusSpell(factor);
}

Player* randomPlayer() { return randomLiving(players); }
Foe* randomFoe() { return randomLiving(foes); }
int playerCount() { return countLiving(players); }
int foeCount() { return countLiving(foes); }
bool playersDead() { return playerCount() == 0; }
bool foesDead() { return foeCount() == 0; }

void shake(const std::string& kind) {
  if (Options::idleBackgrounds && menu) menu->shake(kind);
}

void hidePlayers() {
  for (Player* hero : players)
    if (hero->graphic && hero->graphic->lastAnim != "jump") play(hero, hero->dead ? "dragout" : "hide");
}

void showPlayers() {
  // Death is tested first, so a dead hero in slime form is dragged in like the other dead.
  for (Player* hero : players)
    play(hero, hero->dead ? "dragin" : hero->slime == Player::SLIME_FORM ? "intro2" : "intro");
}

// These four change only what is seen: hidden combatants still count as living and can be drawn as
// random targets.
void invisiblePlayers() { setVisible(players, false); }
void visiblePlayers() { setVisible(players, true); }
void invisibleFoes() { setVisible(foes, false); }
void visibleFoes() { setVisible(foes, true); }

}  // namespace Battle
