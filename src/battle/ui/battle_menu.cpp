#include "battle/ui/battle_menu.h"

#include <algorithm>

#include "anim/target_mc.h"
#include "battle/battle_stage.h"
#include "battle/player.h"
#include "battle/rewards.h"
#include "battle/skills.h"
#include "data/equips.h"
#include "data/items.h"
#include "data/spells.h"
#include "shell/debug.h"
#include "shell/game.h"
#include "stage/stage.h"

BattleMenu::BattleMenu() : Clip("battleMenu") { Game::mode = Game::BATTLE; }

void BattleMenu::tearDown() { lines.clear(); }

// ---------------------------------------------------------------- a hero's turn

void BattleMenu::startTurn() {
  Player* hero = Battle::currentPlayer;
  selectedSkill = {};
  Skills::setUser(hero);
  hero->startTurn();
  currentMenu = "recent";
}

void BattleMenu::selectSkill(Battle::Selected command) {
  selectedSkill = command;
  if (command.target() == Target::AUTO) selectTarget(Battle::currentPlayer);
}

void BattleMenu::selectTarget(Target* target) {
  Player* hero = Battle::currentPlayer;
  if (!hero) return;
  if (Debug::trailerMode) visible = false;
  if (hero->weapon) Global::element = hero->weapon->element;
  Battle::selectedTarget = target;
  hero->turnTaken = true;
  Spell* spell = selectedSkill.spell;
  if (spell && spell == Spells::defend) {
    if (hero->graphic) hero->graphic->animate("defend");
    ++hero->status[Status::DEFEND];
    addToRecent(spell);
  } else if (spell && spell == Spells::skip) {
    addToRecent(spell);
  } else if (spell && spell == Spells::swap) {
    hero->turnTaken = false;
    Battle::swapPlayer = static_cast<Player*>(target);
  } else if (spell && spell == Spells::standby) {
    hero->turnTaken = false;
    Battle::standbySwitch = true;
    if (target->graphic) target->graphic->animate(target->dead ? "dragout" : "hide");
  } else if (spell && spell == Spells::flee) {
    Battle::flee();
  } else if (currentMenu == "item" && selectedSkill.item) {
    hero->useItem(selectedSkill.item);
    --selectedSkill.item->quantity;
  } else if (currentMenu == "equip") {
    if (hero->graphic) hero->graphic->animate("equip");
  } else if (spell) {
    // Costs are read when the skill is already in use, at its user's level.
    hero->useSkill(spell);
    int cost = whole(spell->getStats().MP);
    if (currentMenu == "summon") {
      Battle::SP -= cost;
    } else {
      hero->realMP -= cost;
      addToRecent(spell);
    }
  }
  endTurn();
}

void BattleMenu::quickSwapPlayer(Player& hero) {
  if (Battle::currentPlayer) Battle::currentPlayer->turnTaken = false;
  Battle::selectedTarget = Battle::swapPlayer = &hero;
  endTurn();
}

void BattleMenu::cancelSelection() {
  Spell::SUMMON = false;
  currentMenu = "recent";
}

void BattleMenu::endTurn() {
  turnStarted = false;
  updatePlayerBars();
}

// The newest first; what costs nothing isn't worth a place, but for plain attacks.
void BattleMenu::addToRecent(Spell* spell) {
  Player* hero = Battle::currentPlayer;
  bool plainAttack = !hero->skillsLimit.empty() && spell == hero->skillsLimit[0];
  if (!plainAttack && (spell->MP.empty() || spell->MP[0] == 0)) return;
  auto& recent = hero->recentSkills;
  std::erase(recent, spell);
  recent.insert(recent.begin(), spell);
  if (recent.size() > 6) recent.resize(6);
}

// ---------------------------------------------------------------- displays

void BattleMenu::updatePlayerBars() {}
void BattleMenu::updateFoeBars() {}
void BattleMenu::updateWave() {}

void BattleMenu::say(const std::string& line, const std::string& speaker) { lines.emplace_back(line, speaker); }

void BattleMenu::nextText() {
  if (!lines.empty()) lines.pop_front();
  if (lines.empty() && Battle::stage) Battle::stage->checkBusy();
}

void BattleMenu::transition(const std::string& label) {
  if (label == "gameover") Game::win = false, Game::gameOver = true;
  stage::after(500, [] { Game::endBattle(); });
}

void BattleMenu::showAwards() {
  Rewards::pay();
  stage::after(500, [] { Battle::exit(); });
}

void BattleMenu::shake(const std::string&) {}
