#include "shell/main.h"

#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/player.h"
#include "battle/speech.h"
#include "data/catalogue.h"
#include "data/foe_kinds.h"
#include "interface/icon.h"
#include "interface/panels.h"
#include "interface/question.h"
#include "interface/steering.h"
#include "menus/save_menu.h"
#include "save/save_data.h"
#include "save/save_transfer.h"
#include "services/facade.h"
#include "shell/debug_numbers.h"
#include "shell/main_menu.h"
#include "stage/mailbox.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "stage/text.h"
#include "stage/window.h"
#include "state/bgm.h"
#include "state/debug.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/wrapper.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/maps.h"
#include "world/npcs.h"

namespace Main {

static bool showIntro = false;  // set by play() for the first title

void start() {
  data::load();
  Options::load();
  Medals::loadMisc();
  showIntro = false;  // tools go straight to the title
}

static void mainLoop() {
  if (!Debug::noMusic) BGM::loop();
  int busyClips = 0;
  // checkBusy also runs the next step of the battle, once nobody on its stage is busy.
  if (Game::mode == Game::BATTLE && Battle::stage) busyClips = Battle::stage->checkBusy();
  Debug::display(busyClips);
}

// The order counts: heroes need their clothes, skills need the heroes, and the party's summon points come last.
void initState() {
  Global::battleState = 0;
  Global::slime = Global::battleMode = Global::battleSummit = Global::endlessBattle = Global::spawnFlag = false;
  Game::mode = Game::MAIN_MENU;
  Equips::init();
  Items::init();
  Players::init();
  Foes::init();
  Foes::scannedFoes.clear();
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
    loop = stage::eachTick(mainLoop);
    stage::every(1000, [] {
      if (SaveData::inGame && Game::mode != Game::MAIN_MENU) ++SaveData::playTime;
    });
  }
}

void initMore() {
  initState();
  MainMenu::open(std::exchange(showIntro, false) && !Debug::skipIntros);
}

void backToTitle() {
  if (stage::root().find("languageSelect")) return;
  if (Battle::stage) Battle::teardown();
  if (Game::maps) Game::maps->menu.teardown();
  if (auto* title = stage::root().find("mainMenu")) title->remove();
  MainMenu::loadFile = 0;
  initMore();
}

// In the background the game stands still, silently, and no play time passes.
static void rest() {
  stage::soundVolume(0);
  stage::musicVolume(0);
  SaveData::inGame = false;
  stage::setStill(true);
}
static void wake() {
  stage::soundVolume(Options::sound / 100.0);
  SaveData::inGame = true;
  stage::setStill(false);
}

// Closing the window loses unsaved progress, so ask first. A second time, while the player can read the question,
// leaves without an answer. A double click doesn't.
static void close() {
  static long shown = 0;  // the tick from which the question could be read
  if (Game::mode == Game::MAIN_MENU) return stage::leave();
  const bool inFront = stage::comeForward(), open = stage::root().find("question.close");
  if (open && inFront && stage::ticks() - shown >= stage::ticksPerSecond) return stage::leave();
  if (!open || !inFront) shown = stage::ticks();
  if (open) return;
  stage::setStill(false);  // a game in the background has to show the question, too
  stage::root().make<Question>("", text("quit.closeAsk"),
                               std::vector<Question::Choice>{{"close", text("quit.yes"), "red", stage::leave},
                                                             {"no", text("quit.no"), "gold", {}}});
}

// Until the player has chosen a language, use the desktop's, or English if the game doesn't speak that one.
static void greet() {
  if (!stage::readStore("VDR4options").isNull()) return;
  for (auto& name : stage::desktopLanguages())
    if (int known = languageNamed(name); known >= 0) return setLanguage(known);
  setLanguage(ENGLISH);
}

static void drawHandAndIcon() {
  stage::Canvas glove;
  kit::draw(glove, "cursor", 0, 0);
  stage::setHand(*stage::compose(glove, {-4, -4, 36, 40}), 4, 4);
  stage::Canvas slime(2.56);
  drawFoe(slime, *Foes::find(std::string_view("SlimeGreen")));
  stage::setIcon(*stage::compose(slime, {0, 0, 50, 50}));
}

// Tells the player now if saves can't be written, not after hours of play.
static void testStores(LanguageSelect& languages) {
  auto tell = [page = stage::Link<LanguageSelect>(languages)](bool written) {
    if (!written && page) Question::tell(*page, text("save.cannotWrite"));
  };
  stage::writeStore(
      "VDR4test", stage::Json::object({{"derp", "this is to check if files can be created on this computer."}}), tell);
}

void play() {
  start();
  greet();
  initState();  // saves that come from outside are tested against it, perhaps before the title is there
  showIntro = true;
  stage::onFullscreen([](bool on) { Options::fullscreenMode = on; });
  Options::initWindow();
  Wrapper::open();
  Wrapper::log("STARTING VALDRUNE 4!");
  SaveData::openTransfer();
  drawHandAndIcon();
  auto& languages = stage::root().make<LanguageSelect>([] {
    stage::root().find("languageSelect")->remove();
    Wrapper::startGame();
    stage::listen(stage::Input::deactivate, [](const stage::Input&) { rest(); });
    stage::listen(stage::Input::activate, [](const stage::Input&) { wake(); });
    initMore();
  });
  if (!stage::hasTypeface()) {  // without a typeface for Chinese, the other languages can still be read
    const auto readable = std::size_t(std::max(1, language()));
    languages.make<Question>("", texts("title.noTypeface")[readable],
                             std::vector<Question::Choice>{{"ok", texts("word.ok")[readable], "gold", {}}});
  }
  steerByKeys();
  stage::listen(stage::Input::quit, [](const stage::Input&) { close(); });
  stage::listen(stage::Input::drop, [](const stage::Input& dropped) {
    if (auto* title = stage::root().find("mainMenu")) SaveMenu::load(*title, dropped.key);
  });
  testStores(languages);
  VerifyTool::open([&languages] { languages.wakeIdols(); });
}

void end() {
  stage::finishStores();
  stage::deliver();        // an autosave is written only when the copy of an older one is safe
  stage::awaitReplies(1);  // up to a second, for the last messages to a wrapper or service
  stage::finishStores();
}

}  // namespace Main
