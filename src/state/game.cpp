#include "state/game.h"

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/player.h"
#include "data/equips.h"
#include "state/bgm.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/wrapper.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"

namespace Game {

void init() { party = {Players::player4}; }

void startBattle() {
  onDeathList.clear();
  fleeable = true;
  gameOver = false;
  skipAutosave = true;
  onDeath2 = nullptr;
  onDeath = [] {
    for (const std::string& medal : onDeathList) Medals::unlock(medal);
  };
  std::shared_ptr<const ScreenLook> look;
  // Coming from the map: copy what the battle needs from it, then take it down.
  if (Maps* field = maps.get(); field && field->screen) {
    const MapScreen& here = *field->screen;
    tempSave = {field->mapX, field->mapY, field->player->cell.x, field->player->cell.y};
    background = MapData::backgroundOf(here, battleNo);
    BGM::play(BGM::track(MapData::musicOf(here, battleNo)));
    respawnable = MapData::returns(here, battleNo);
    foes = &MapData::battleOf(here, battleNo);
    look = std::make_shared<ScreenLook>(here);
    Maps::keyIsDown.clear();
    field->menu.teardown();
  }
  Global::endlessBattle = foes == &battles::endlessMarathon();
  if (Global::endlessBattle) Global::endlessBattleWave = 0;
  Global::spawnFlag = false;
  mode = BATTLE;
  Battle::init(background);
  Battle::stage->field = look;
  if (foes) Battle::foeWaves = *foes;
  Battle::nextWave();
}

void endBattle() {
  BGM::randomize = true;
  Global::slime = false;
  Global::endlessBattle = false;
  const bool fromField = !tempSave.empty();  // read before onDeath runs: completeGame() clears tempSave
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
  if (win && mapNo && !tempSave.empty())
    Maps::foeData[mapNo][battleNo] = respawnable ? Maps::BEATEN_FOR_NOW : Maps::DONE;
  if (win || gameOver)
    Wrapper::count(win ? "Win" : "Lose", "M" + std::to_string(mapNo) + "_B" + std::to_string(battleNo));
  Options::trackOptions();
  fleeable = true;
  foes = nullptr;
  Battle::teardown();
  mode = MAP;
  if (!gameOver && fromField) MapMenu::enter();
}

}  // namespace Game
