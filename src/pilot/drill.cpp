/*
 * Plays one whole battle from a seed. It draws the settings, the party and the waves into the
 * global game state, starts the battle and then ticks the stage until the battle is over or a
 * fault turns up. Whenever the menu waits for a command, the state of all fighters is checked
 * first, and then either the automatic player or a randomly drawn command acts. Logged lines count
 * as faults too. Afterwards the log handler is removed and several of the drawn settings are put
 * back.
 */
#include "pilot/drill.h"

#include <algorithm>
#include <cmath>
#include <sstream>

#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/status_display.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "pilot/auto_player.h"
#include "shell/main.h"
#include "stage/chance.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"

namespace pilot {
namespace {

stage::Chance chance;  // its own: draws here must not shift the game's chances

template <class One>
One draw(const std::vector<One>& from) {
  // The list must not be empty, since there would be no element to return.
  return from[chance.below(int(from.size()))];
}
// Both ends are included: between(2, 3) is 2 + below(2), so 2 or 3.
int between(int least, int most) { return least + chance.below(most - least + 1); }

void drawOptions() {
  for (const Options::Cheat& cheat : Options::cheats()) *cheat.flag = chance.with(0.15);
  Options::difficulty = Options::Difficulty(chance.below(5));
  Options::idleFoes = chance.with(0.7);
  Debug::moreAutoSkills = chance.with(0.1);
  SaveData::questNo = chance.with(0.8) ? 1 : between(2, 3);
  Global::battleMode = chance.with(0.2);
  // The second draw happens only in battle mode, so about 0.2 * 0.3 = 6% of the battles have this
  // set.
  Global::battleSummit = Global::battleMode && chance.with(0.3);
  Global::battleState = chance.with(0.1) ? between(1, 5) : 0;
}

// Puts a random piece into each slot, whether the party owns it or not. A slot keeps what it has
// if the draw gives null or a piece that is already worn, so a piece is never worn twice.
void dress(Player& hero) {
  for (int slot = 1; slot <= 6; ++slot) {
    Equip* piece = draw(wardrobe(hero, slot));
    if (!piece || piece->equipped()) continue;
    piece->level = between(1, piece->maxLevel());
    hero.slot(slot) = piece;
  }
}

void drawParty() {
  for (Spell* spell : Spells::ALL_SPELLS) {
    spell->owned = chance.with(0.6);
    // Level 0 is a possible draw, and skill() and limitBreak() then leave the spell out.
    if (spell->levels()) spell->level = between(0, spell->levels());
  }
  std::vector<Player*> heroes(Players::PLAYERS.begin(), Players::PLAYERS.end());
  Game::party.clear();
  const int count = between(1, 4), level = between(1, 40);
  // Draws again until enough different heroes are in, so there must be at least `count` of them.
  while (int(Game::party.size()) < count) {
    Player* hero = draw(heroes);
    if (hero->inParty()) continue;
    Game::party.push_back(hero);
    // With a level of 10 the hero gains 9 to 13 levels.
    hero->gainLevels(level + chance.below(5) - 1);
    dress(*hero);
    // Six tries, not six skills: a draw that the hero can't use or that is already in use is
    // dropped.
    for (int i = 0; i < 6; ++i) {
      Spell* spell = draw(Spells::BONUS_SKILLS);
      if (spell->playableBy(hero->playerNo) && !Spells::inUseBy(*spell)) Spells::learnBonusSpell(*hero, *spell);
    }
    hero->setHPMP();
    // A full gauge is drawn on purpose in 30% of the cases, as limitBreak() needs 100 and the
    // other draw ends at 99.
    hero->limit = chance.with(0.3) ? 100 : chance.below(100);
  }
  for (Item* item : Items::ALL_ITEMS) item->quantity = chance.below(3);
  Player::calculateSP();
  Battle::SP = chance.below(Battle::maxSP + 1);
}

// Also writes the foes to `who`, as " kind:level" for each one and " |" between waves.
std::vector<battles::Wave> drawWaves(std::string& who) {
  std::vector<battles::Wave> waves(chance.with(0.6) ? 1 : between(2, 3));
  const int level = Global::battleMode ? 0 : int(Players::getAverageLevel());
  for (battles::Wave& wave : waves) {
    std::vector<std::pair<std::string, int>> foes;
    for (int i = between(1, 5); i > 0; --i) {
      const FoeKind& kind = Foes::kinds()[chance.below(int(Foes::kinds().size()))];
      // Never below 0: an average level of 2 and a draw of -4 give 0, not -2.
      foes.emplace_back(kind.name.text(), std::max(0, level + between(-4, 4)));
    }
    wave = battles::wave(foes);
    if (&wave != &waves.front()) who += " |";
    for (auto& [kind, lvl] : foes) who += " " + kind + ":" + std::to_string(lvl);
  }
  return waves;
}

// ---------------------------------------------------------------- random commands, all of them allowed

template <class One>
Target* living(const std::vector<One*>& side) {
  // Skips null entries and the dead; null comes back if nobody is left.
  std::vector<Target*> all;
  for (One* one : side)
    if (one && !one->dead) all.push_back(one);
  return all.empty() ? nullptr : draw(all);
}

// Draws a target of this kind, null for a whole side. False if there is none.
bool aim(Target::Kind kind, Target*& target) {
  std::vector<Target*> heroes;
  target = nullptr;
  switch (kind) {
    case Target::ONE_ENEMY:
    case Target::CENTER_ENEMY:
      target = living(Battle::foes);
      break;
    case Target::ONE_ALLY:
      target = living(Battle::players);
      break;
    case Target::ONE_ANY:
      target = chance.with(0.5) ? living(Battle::foes) : living(Battle::players);
      break;
    // Unlike ONE_ALLY, this may also pick a dead hero.
    case Target::ANY_ALLY:
      target = draw(Battle::players);
      break;
    case Target::DEAD_ALLY:
    case Target::READY_ALLY:
    case Target::SWAPABLE_ALLY:
      for (Player* hero : Battle::players)
        if (hero->canBeChosen(kind)) heroes.push_back(hero);
      if (!heroes.empty()) target = draw(heroes);
      break;
    case Target::AUTO:
      target = Battle::currentPlayer;
      break;
    // The remaining kinds need no single target, so null is a success here, while for the kinds
    // above it means that nobody fits.
    default:
      return true;
  }
  return target != nullptr;
}

// False means that nothing was clicked, so the caller can try something else. The call below needs
// its `pilot::`, because this function hides the one with three parameters.
bool command(const char* menu, Battle::Selected what) {
  Target* target = nullptr;
  if (!what || !aim(what.target(), target)) return false;
  pilot::command(menu, what, target);
  return true;
}

bool tactics(Player&) {
  Spell* spell = draw(std::vector{Spells::defend, Spells::skip, Spells::swap, Spells::standby, Spells::flee});
  if (spell == Spells::standby && (!Battle::standbyPlayer || Battle::players.size() < 2)) return false;
  // Fleeing would cut many battles short, so only a tenth of its draws are carried out.
  if (spell == Spells::flee && (!Game::fleeable || !chance.with(0.1))) return false;
  return command("tactics", spell);
}

// Dresses the hero directly and then clicks only the command, without an entry. If no piece
// changed, it returns false and the turn stays open for another try.
bool changeClothes(Player& hero) {
  HeroKit before = hero;
  dress(hero);
  if (hero.worn() == before.worn()) return false;
  hero.buffHP();
  hero.buffMP();
  pilot::command("equip", {}, &hero);
  return true;
}

// Collects only what the hero can pay for with the current MP, from both skill lists; with SYPHON
// on, no skill is used at all.
bool skill(Player& hero) {
  std::vector<Spell*> all;
  for (auto* list : {&hero.skillsMain, &hero.skillsSub})
    for (Spell* spell : *list)
      if (spell && spell->level > 0 && spell->getStats().MP <= hero.realMP) all.push_back(spell);
  return !hero.has(Status::SYPHON) && !all.empty() && command("skill", draw(all));
}

bool limitBreak(Player& hero) {
  std::vector<Spell*> all;
  for (Spell* spell : hero.skillsLimit)
    if (spell && spell->level > 0 && spell->owned) all.push_back(spell);
  return hero.limit >= 100 && !all.empty() && command("attack", draw(all));
}

// Summons are paid from the SP that the party shares, not from the MP of the hero.
bool summon(Player&) {
  std::vector<Spell*> all;
  for (Spell* spell : Spells::summons)
    if (spell->owned && spell->getStats().MP <= Battle::SP) all.push_back(spell);
  return !all.empty() && command("summon", draw(all));
}

bool item(Player&) {
  std::vector<Item*> all;
  for (Item* food : Items::FOOD_LIST)
    if (food && food->quantity > 0) all.push_back(food);
  return !all.empty() && command("item", draw(all));
}

void commandAnything(Player& hero) {
  using Try = bool (*)(Player&);
  // Skills stand here three times, so a draw picks them with a chance of 3 in 8.
  static const std::vector<Try> ways{skill, skill, skill, limitBreak, summon, item, changeClothes, tactics};
  // A way that isn't possible now returns false and costs nothing. After four such draws the first
  // entry of the limit list is used, which needs no full gauge here.
  for (int i = 0; i < 4; ++i)
    if (draw(ways)(hero)) return;
  Target* target = nullptr;
  if (aim(hero.skillsLimit[0]->target, target)) pilot::command("attack", hero.skillsLimit[0], target);
}

// ---------------------------------------------------------------- what must hold at every step

std::string outOfRange(const Target& one) {
  std::ostringstream out;
  auto within = [&](const char* what, double value, double least, double most) {
    // Written as a negation so that NaN is reported too: every comparison with NaN is false.
    if (!(value >= least && value <= most)) out << " " << what << "=" << value;
  };
  // For the dead both bounds are 0, so any HP left is a fault.
  within("HP", one.realHP, 0, one.dead ? 0 : one.maxHP);
  within("maxHP", one.maxHP, 1, 2e9);
  for (int i = 0; i < Status::COUNT; ++i) within("status", one.status[i], 0, 9);
  for (int i = 0; i < Stats::COUNT; ++i) within("buff", one.buffs[i], 50, 170);
  for (Stats::Id id : {Stats::ATTACK, Stats::MAGIC_ATTACK}) within("attack", one.getStat(id), 0, INFINITY);
  for (Stats::Id id : {Stats::DEFENCE, Stats::MAGIC_DEFENCE, Stats::ACCURACY, Stats::EVADE})
    within(std::string(value(id)).c_str(), one.getStat(id), 1e-9, 1e9);
  if (one.isPlayer) {
    auto& hero = static_cast<const Player&>(one);
    within("MP", hero.realMP, 0, hero.maxMP);
    within("limit", hero.limit, 0, 100);
    within("slime", hero.slime, 0, 4);
  }
  // While the menu waits for a command, everybody has to be back in place.
  if (!one.graphic && !one.dead) out << " no body";
  if (one.graphic && !one.graphic->visible) out << " unseen";
  if (one.graphic && !one.dead) {
    const TargetMC& body = *one.graphic;
    if (body.x != body.ox || body.y != body.oy) out << " not at home";
    if (body.freeze && !one.has(Status::FREEZE)) out << " still in ice";
    if (!one.statusDisplay || !one.statusDisplay->visible || one.statusDisplay->depth() != body.depth() + 1)
      out << " its statuses aren't over it";
  }
  // A command is awaited only after the effects have run, so a dead fighter must no longer hold
  // this status.
  if (one.dead && one.has(Status::AUTOLIFE)) out << " didn't rise again";
  std::string wrong = out.str();
  return wrong.empty() ? "" : one.graphicType + ":" + wrong;
}

// Returns the first fault found, or an empty string. The list of foes may hold null entries, which
// are passed over.
std::string check() {
  for (const Player* one : Battle::players)
    if (auto wrong = outOfRange(*one); !wrong.empty()) return wrong;
  for (const Foe* one : Battle::foes)
    if (auto wrong = one ? outOfRange(*one) : ""; !wrong.empty()) return wrong;
  if (Battle::SP < 0 || Battle::SP > Battle::maxSP) return "SP=" + std::to_string(Battle::SP);
  return "";
}

}  // namespace

Drill drill(std::uint64_t seed) {
  Drill result;
  // All three generators get the seed before anything is drawn, or the battle couldn't be repeated
  // from its number.
  chance.seed(seed);
  stage::rules.seed(seed);
  stage::looks.seed(seed);
  // Has to come before the draws, which write into this fresh state.
  Options::clearCheats();
  Main::initState();
  drawOptions();
  drawParty();
  // Static because Game::foes keeps a pointer to it beyond this function.
  static std::vector<battles::Wave> waves;
  waves = drawWaves(result.who);
  const bool endless = Global::battleMode && chance.with(0.3);
  const double sense = chance.with(0.5) ? 0.9 : 0.1;  // share of turns that the automatic player takes

  stage::onLog([&](const std::string& line) {
    if (result.fault.empty()) result.fault = line;
  });
  Game::foes = endless ? &battles::endlessMarathon() : &waves;
  Game::startBattle();
  const long begin = stage::ticks();
  int phase = 0;
  while (Game::mode == Game::BATTLE && result.fault.empty()) {
    // The phase falls only when a new round begins, for example from 3 back to 0.
    if (Battle::turnPhase < phase) ++result.rounds;
    phase = Battle::turnPhase;
    if (Battle::menu && Battle::menu->speaking()) {
      Battle::menu->nextText();
    } else if (Battle::menu && Battle::menu->turnStarted && Battle::currentPlayer) {
      if (auto wrong = check(); !wrong.empty()) result.fault = wrong;
      // After 60 rounds the heroes flee, even where the menu doesn't offer it.
      if (result.rounds >= 60) pilot::command("tactics", Spells::flee, Battle::currentPlayer);
      else if (chance.with(sense)) playBattle();
      else commandAnything(*Battle::currentPlayer);
    }
    takeRewards();
    stage::tick();
  }
  if (stage::Clip* title = stage::root().find("mainMenu")) title->remove();  // where a lost battle ends
  result.ticks = stage::ticks() - begin;
  // The handler refers to the local `result`, so it must be gone before this function returns.
  stage::onLog({});
  // After a fault the battle is still running and has to be closed here.
  if (Game::mode == Game::BATTLE) Game::endBattle();
  for (Spell* spell : Spells::ALL_SPELLS) spell->owned = spell->startOwned;
  Options::clearCheats();
  Debug::moreAutoSkills = false;
  Options::difficulty = Options::NORMAL;
  return result;
}

}  // namespace pilot
