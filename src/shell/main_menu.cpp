#include "shell/main_menu.h"

#include <map>

#include "interface/mini_options.h"
#include "interface/question.h"
#include "save/record.h"
#include "save/save_data.h"
#include "shell/minigame.h"
#include "shell/title.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/wrapper.h"
#include "world/map_menu.h"

using stage::Clip;

namespace {

std::map<std::string, std::function<void(MainMenu&, Clip&)>>& pages() {
  static std::map<std::string, std::function<void(MainMenu&, Clip&)>> all;
  return all;
}

stage::Json chosenSave;  // from a file

// Closes, calls `covered`, and opens again.
class Curtain : public Clip {
 public:
  explicit Curtain(std::function<void()> covered) : Clip("curtain") {
    frames = 12;
    hitBox = {-stage::areaX, -stage::areaY, stage::canvasWidth, stage::canvasHeight};
    onPress = [] {};
    at(7, std::move(covered));
    at(12, [this] { remove(); });
  }
  void draw(stage::Canvas& canvas) const override {
    double closed = frame() <= 7 ? frame() / 7.0 : (12 - frame()) / 5.0;
    canvas.fill(hitBox, stage::rgb(0x14122c, closed));
  }
};

}  // namespace

void MainMenu::page(const std::string& name, std::function<void(MainMenu&, Clip&)> build) {
  pages()[name] = std::move(build);
}

MainMenu::MainMenu(bool intro) : Clip("mainMenu") {
  Game::mode = Game::MAIN_MENU;
  Global::battleMode = Global::battleSummit = false;
  static const bool ready = (title::addTitle(), title::addIntro(), title::addSides(), title::addGallery(), true);
  (void)ready;
  show(intro ? SPLASH : TITLE);
}

void MainMenu::fadeTo(const std::string& page) {
  destination = page;
  if (find("curtain")) return;
  make<Curtain>([this] {
    if (Minigame::win) Medals::unlock("starthegame");
    if (destination == START) newGame();
    else show(destination);
  });
}

void MainMenu::show(const std::string& name) {
  auto build = pages().find(name);
  if (build == pages().end()) return stage::log("no page is called ", name);
  if (shown) shown->remove();
  shown = &make<Clip>(name);
  shown->setDepth(0);
  previousMenu = std::exchange(currentMenu, name);
  build->second(*this, *shown);
}

void MainMenu::newGame() {
  stage::Json record;
  if (loadFile == CHOSEN) record = std::exchange(chosenSave, {});
  else if (loadFile) record = SaveData::savedGame(SaveData::nameOf(loadFile));
  if (loadFile && !SaveData::isComplete(record)) {
    loadFile = 0;
    show(CONTINUE);
    Question::tell(*this, text("save.unreadable"));
    return;
  }
  Wrapper::log("Starting game : " + std::to_string(loadFile));
  if (!loadFile) title = 1;
  remove();
  MapMenu::enter();
  if (loadFile) SaveData::loadGame(record);
}

bool MainMenu::beginWith(const std::string& text) {
  auto* menu = static_cast<MainMenu*>(stage::root().find("mainMenu"));
  auto record = SaveData::decode(text);
  if (!menu || !record || !SaveData::isTrustworthy(*record)) return false;
  chosenSave = std::move(*record);
  loadFile = CHOSEN;
  menu->fadeTo(START);
  return true;
}

// ---------------------------------------------------------------- which language?

LanguageSelect::LanguageSelect(std::function<void()> chosen) : Clip("languageSelect") {
  title::valley(*this);
  title::logo(*this);
  static constexpr const char* tones[] = {"red", "blue", "gold", "green", "violet", "teal"};
  for (int i = 0; i < LANGUAGES; ++i) {
    auto& choice = title::button(*this, "", {163.0 + 230 * (i % 3), 262.0 + 62 * (i / 3), 214, 50},
                                 text("language." + std::to_string(i)), tones[i], nullptr, [i, chosen] {
                                   setLanguage(i);
                                   Options::save();
                                   chosen();
                                 });
    choice.name = "language" + std::to_string(i);
    choice.textSize = 22;
    choice.chosen = i == language();  // the language of last time
  }
  title::sequel(*this);
  auto& switches = make<MiniOptions>(false);
  switches.moveTo(893 - stage::areaX, 511 - stage::areaY);
}

void LanguageSelect::wakeIdols() { make<Minigame>().setDepth(2); }  // in front of valley and logo
