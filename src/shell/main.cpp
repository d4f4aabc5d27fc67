#include "shell/main.h"

#include "anim/panels.h"
#include "battle/battle.h"
#include "battle/player.h"
#include "battle/text.h"
#include "data/catalogue.h"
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
  stage::root().make<MainMenu>();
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
