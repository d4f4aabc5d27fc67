// What the battle's screen shows of the fight: bars, panels of statistics, awards and the fades between.
#include "battle/battle_stage.h"
#include "battle/foe.h"
#include "battle/rewards.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/screen_shake.h"
#include "battle/ui/hero_sheet.h"
#include "shell/game.h"
#include "stage/stage.h"

void BattleMenu::makeDisplays() {
  playerBars = make<stage::Clip>("playerBars");
  foeBars = make<stage::Clip>("foeBars");
  awardDisplay = make<stage::Clip>("awardDisplay");
  stats = make<HeroSheet>();
  foeStats = make<stage::Clip>("foeStats");
  transitions = make<stage::Clip>("transitions");
  for (auto& hidden : {awardDisplay, stats, foeStats}) hidden->visible = false;
}

void BattleMenu::updatePlayerBars() {}
void BattleMenu::updateFoeBars() {}
void BattleMenu::updateWave() {}

void BattleMenu::showStats(int slot) {
  const Player* hero = slot == 4 ? Battle::standbyPlayer : slot <= int(Battle::players.size()) ? Battle::players[slot - 1] : nullptr;
  if (!hero) return;
  auto& sheet = static_cast<HeroSheet&>(*stats);
  sheet.toTop();
  sheet.open();
  sheet.display(*hero);
}
void BattleMenu::showFoeStats(Foe&) { foeStats->visible = true; }
void BattleMenu::hideFoeStats() { foeStats->visible = false; }

void BattleMenu::transition(const std::string& label) {
  if (label == "gameover") Game::win = false, Game::gameOver = true;
  stage::after(500, [] { Game::endBattle(); });
}

void BattleMenu::showAwards() {
  Rewards::pay();
  stage::after(500, [] { Battle::exit(); });
}

void BattleMenu::shake(const std::string& kind) {
  stage::Clip* shaker = find("shake");
  (shaker ? *shaker : make<ScreenShake>()).go(kind);
}
