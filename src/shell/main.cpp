#include "shell/main.h"

#include "anim/panels.h"
#include "battle/battle.h"
#include "battle/player.h"
#include "battle/text.h"
#include "data/catalogue.h"
#include "menus/map_menu.h"
#include "save/medals.h"
#include "save/save_data.h"
#include "shell/debug.h"
#include "shell/events.h"
#include "shell/bgm.h"
#include "shell/game.h"
#include "shell/main_menu.h"
#include "shell/options.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "stage/window.h"
#include "world/map_data.h"
#include "world/maps.h"
#include "world/npcs.h"

namespace Main {

void start() {
  data::load();
  Options::load();
  Medals::loadMisc();
  stage::log("STARTING VALDRUNE 4!");
}

// The order counts: heroes need their clothes, skills need the heroes, and the party's summon points come last.
void initState() {
  Global::battleState = 0;
  Global::slime = Global::battleMode = Global::battleSummit = Global::spawnFlag = false;
  Game::mode = Game::MAIN_MENU;
  Equips::init();
  Items::init();
  Players::init();
  Foes::init();
  Events::init();
  Spells::init();
  Game::init();
  NPCs::init();
  FieldState::newGame();
  MapData::area.clear();
  Game::tempSave.clear();
  std::fill(MapMenu::tipStartFlag.begin(), MapMenu::tipStartFlag.end(), false);
  std::fill(MapMenu::tipCompleteFlag.begin(), MapMenu::tipCompleteFlag.end(), false);
  SaveData::init();
  Text::resetText();
  Battle::reset();
  static int loop = 0;
  if (!stage::runs(loop)) {
    loop = stage::eachTick([] {
      if (!Debug::noMusic) BGM::loop();
      Debug::display();
    });
    stage::every(1000, [] {
      if (SaveData::inGame && Game::mode != Game::MAIN_MENU) ++SaveData::playTime;
    });
  }
}

void initMore() {
  initState();
  auto& title = stage::root().make<MainMenu>();
  MainMenu::newGame = [&title] {
    title.remove();
    MapMenu::enter();
  };
}

void play() {
  start();
  stage::Canvas glove;
  kit::draw(glove, "cursor", 0, 0);
  stage::setHand(*stage::compose(glove, {-4, -4, 36, 40}), 4, 4);
  stage::root().make<LanguageSelect>([] {
    stage::root().find("languageSelect")->remove();
    initMore();
  });
}

}  // namespace Main
