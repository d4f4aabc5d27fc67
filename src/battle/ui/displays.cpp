// The displays of BattleMenu: bars, statistics, awards, and the transitions between map and battle.
#include "battle/foe.h"
#include "battle/ui/awards.h"
#include "battle/ui/bars.h"
#include "battle/ui/battle_menu.h"
#include "battle/ui/foe_stats.h"
#include "battle/ui/hero_sheet.h"
#include "battle/ui/screen_shake.h"
#include "battle/ui/transitions.h"

void BattleMenu::makeDisplays() {
  heroSide = &make<stage::Clip>("heroSide");
  playerBars = heroSide->make<PlayerBars>();
  foeBars = make<FoeBars>();
}

// Over the lists and the speech box.
void BattleMenu::makeOverlays() {
  stats = make<HeroSheet>();
  foeStats = make<FoeStats>();
  awardDisplay = make<AwardDisplay>();
  transitions = make<Transitions>(*this);
}

// The shift goes to heroSide, the parent, because slideBars() writes the y of playerBars itself.
// The two offsets add up, and neither overwrites the other.
void BattleMenu::updatePlayerBars() {
  auto& bars = static_cast<PlayerBars&>(*playerBars);
  bars.update();
  heroSide->y = bars.spare();
}
void BattleMenu::updateFoeBars() { static_cast<FoeBars&>(*foeBars).updateFoes(); }
void BattleMenu::updateWave() { static_cast<FoeBars&>(*foeBars).updateWave(); }

void BattleMenu::giveWay(double listEnds) { static_cast<FoeBars&>(*foeBars).giveWay(listEnds); }

// `in` runs from 0 to 1, and nothing here clamps it. At 1 the bars rest at 350 and 374; at 0 they
// are 190 and 170 lower, at 540 and 544.
void BattleMenu::slideBars(double in) {
  playerBars->y = 350 + (1 - in) * 190;
  foeBars->y = 374 + (1 - in) * 170;
}

// Slots count from 1 but heroAt() from 0, hence the subtraction. Without a hero in that slot,
// whatever the sheet showed before stays as it was.
void BattleMenu::showStats(int slot) {
  const Player* hero = heroAt(slot - 1);
  if (!hero) return;
  auto& sheet = static_cast<HeroSheet&>(*stats);
  sheet.toTop();
  sheet.open();
  sheet.display(*hero);
}

void BattleMenu::hideStats() { static_cast<HeroSheet&>(*stats).close(); }

void BattleMenu::showFoeStats(Foe& foe) {
  auto& panel = static_cast<FoeStats&>(*foeStats);
  if (!panel.visible) panel.open();  // a bubble calls this twice: after a long press, and on release
  panel.display(foe);
}
void BattleMenu::hideFoeStats() { static_cast<FoeStats&>(*foeStats).close(); }

void BattleMenu::transition(const std::string& label) {
  hideStats();
  transitions->go(label);
}

void BattleMenu::showAwards() {
  hideStats();
  auto& panel = static_cast<AwardDisplay&>(*awardDisplay);
  panel.popIn();
  panel.init();
  playerBars->go(2, false);
  updatePlayerBars();
}

// A child called "shake" is used again if there is one, so a new ScreenShake is made just when the
// search comes back empty.
void BattleMenu::shake(const std::string& kind) {
  stage::Clip* shaker = find("shake");
  (shaker ? *shaker : make<ScreenShake>()).go(kind);
}
