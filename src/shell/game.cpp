#include "shell/game.h"

#include "battle/battle.h"
#include "battle/player.h"
#include "data/equips.h"
#include "save/medals.h"

namespace Game {

void init() { party = {Players::player4}; }

void startBattle() {
  onDeathList.clear();
  fleeable = true;
  skipAutosave = true;
  onDeath2 = nullptr;
  onDeath = [] {
    for (const std::string& medal : onDeathList) Medals::unlock(medal);
  };
  Global::endlessBattle = foes == &battles::endlessMarathon();
  if (Global::endlessBattle) Global::endlessBattleWave = 0;
  mode = BATTLE;
  Battle::init(background);
  if (foes) Battle::foeWaves = *foes;
  Battle::nextWave();
}

void endBattle() {
  Global::slime = false;
  Global::endlessBattle = false;
  for (auto* done : {&onDeath, &onDeath2}) {
    auto run = std::exchange(*done, nullptr);
    if (!win || !run) continue;
    run();
    Medals::saveMisc();
  }
  if (win)
    for (Player* hero : Battle::players)
      for (Equip* piece : hero->worn())
        if (piece) ++piece->uses;
  fleeable = true;
  foes = nullptr;
  Battle::teardown();
  mode = MAP;
}

}  // namespace Game
