#include "shell/main_menu.h"

#include <map>

#include "data/texts.h"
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

namespace MainMenu {
namespace {

const std::map<std::string, void (*)(Clip& page)> pages{
    {TITLE, title::titlePage}, {SPLASH, title::splash},     {INTRO, title::intro},     {CONTINUE, title::saves},
    {LOADING, title::loading}, {MEDALS, title::medals},     {OPTIONS, title::options}, {GALLERY, title::gallery},
    {MUSIC, title::music},     {CONCEPTS, title::concepts}, {FANART, title::fanArt},   {CUTSCENES, title::cutscenes},
    {CREDITS, title::credits}};

stage::Link<Clip> menu, shown;  // the clip that holds everything, and the page in it
std::string destination;        // the page behind the curtain
stage::Json chosenSave;         // from a file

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
    const double closed = frame() <= 7 ? frame() / 7.0 : (12 - frame()) / 5.0;
    canvas.fill(hitBox, stage::rgb(0x14122c, closed));
  }
};

// What loadFile stands for; null for a new game.
stage::Json recordToLoad() {
  if (loadFile == CHOSEN) return chosenSave;
  return loadFile ? SaveData::savedGame(SaveData::nameOf(loadFile)) : stage::Json();
}

void newGame() {
  const stage::Json record = recordToLoad();
  chosenSave = {};
  if (loadFile && !SaveData::isComplete(record)) {
    loadFile = 0;
    show(CONTINUE);
    Question::tell(*menu, text("save.unreadable"));
    return;
  }
  Wrapper::log("Starting game : " + std::to_string(loadFile));
  if (!loadFile) MainMenu::title = 1;
  menu->remove();
  MapMenu::enter();
  if (loadFile) SaveData::loadGame(record);
}

}  // namespace

void open(bool intro) {
  Game::mode = Game::MAIN_MENU;
  Global::battleMode = Global::battleSummit = false;
  menu = stage::root().make<Clip>("mainMenu");
  show(intro ? SPLASH : TITLE);
  if (intro) return;
  // The title fades in. Its buttons answer at once, so this curtain isn't one that fadeTo() waits for.
  Clip& opening = menu->make<Curtain>([] {});
  opening.name = "opening";
  opening.touchable = false;
  opening.go(7);  // closed
}

void fadeTo(const std::string& page) {
  destination = page;
  if (menu->find("curtain")) return;
  menu->make<Curtain>([] {
    if (Minigame::win) Medals::unlock("starthegame");
    if (destination == START) newGame();
    else show(destination);
  });
}

void show(const std::string& name) {
  const auto page = pages.find(name);
  if (page == pages.end()) return stage::log("no page is called ", name);
  if (shown) shown->remove();
  shown = menu->make<Clip>(name);
  shown->setDepth(0);
  page->second(*shown);
}

void begin(int file) {
  loadFile = file;
  if (!SaveData::costsAutosave(recordToLoad())) return fadeTo(START);
  Question::ask(*menu, text("save.noneFree"), [] {
    SaveData::mayReplace = true;
    fadeTo(START);
  });
}

bool beginWith(const std::string& text) {
  auto record = SaveData::decode(text);
  if (!menu || !record || !SaveData::isTrustworthy(*record)) return false;
  chosenSave = std::move(*record);
  begin(CHOSEN);
  return true;
}

}  // namespace MainMenu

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
    choices.push_back(&choice);
  }
  frames = 2;  // runs script() in every tick
  title::sequel(*this);
  auto& switches = make<MiniOptions>(false);
  switches.moveTo(893 - stage::areaX, 511 - stage::areaY);
}

// Marks the language of last time, which options from a wrapper or the cloud may bring while the page is open. Only
// what a press would reach is lit; idols are smashed by pointer, and leave the mark where it is.
void LanguageSelect::script() {
  const bool aimed = std::any_of(children().begin(), children().end(), [](auto& one) {
    return one->name != "minigame" && kit::isOnTop(*one, stage::pointer());
  });
  for (int i = 0; i < LANGUAGES; ++i) choices[std::size_t(i)]->chosen = !aimed && i == language();
}

void LanguageSelect::wakeIdols() { make<Minigame>().setDepth(2); }  // in front of valley and logo
