// The pages behind the title's buttons: medals, options, saves, and the wait for saves that come from elsewhere.
#include "data/texts.h"
#include "interface/gui.h"
#include "interface/question.h"
#include "menus/options_page.h"
#include "menus/save_menu.h"
#include "save/save_data.h"
#include "services/links.h"
#include "shell/title.h"
#include "stage/stage.h"
#include "state/medals.h"
#include "state/wrapper.h"

using stage::Clip;

namespace title {
namespace {

// Waits until the wrapper has sent all files, but no longer than five seconds.
class Waiting : public Clip {
 public:
  Waiting() : Clip("waiting") {
    frames = 150;
    auto& dots = make<kit::Dots>();
    dots.moveTo(350, 290);
  }
  void script() override {
    if (frame() == 5) Wrapper::loadAllFiles(true);
    if (frame() == 150 || (frame() > 10 && Wrapper::filesComplete)) {
      stop();
      MainMenu::fadeTo(MainMenu::CONTINUE);
    }
  }
  void draw(stage::Canvas& canvas) const override {
    auto style = kit::heading(26);
    style.align = stage::TextStyle::centre;
    kit::write(canvas, 350, 200, text("title.loading"), style);
  }
};

// Medals tell their conditions where the pointer rests, also when keys have led it there.
class MedalCase : public Clip {
 public:
  MedalCase() { frames = 2; }  // runs its script in every tick
  void script() override { pointer.watch(*this); }

 private:
  RestingPointer pointer;
};

}  // namespace

void medals(Clip& page) {
  auto& ground = panel(page, {140, 22, 720, 516}, "title.medals");
  const auto icons = GUI::createMedals(page.make<MedalCase>());
  GUI::createIconMatrix(icons, 13, 156 - stage::areaX, 46 - stage::areaY, 3);
  auto style = kit::heading(18);
  style.align = stage::TextStyle::centre;
  auto& count = ground.make<kit::Label>(std::to_string(Medals::countMedals()) + "/" + std::to_string(icons.size()),
                                        style, "count");
  count.moveTo(360, 474);
  button(page, "deleteb", {650, 488, 190, 36}, text("title.resetMedals"), "violet", nullptr, [&page] {
    Question::ask(page, text("title.resetMedalsAsk"), [] {
      Medals::resetMedals();
      MainMenu::show(MainMenu::MEDALS);
    });
  }).textSize = 15;
}

void options(Clip& page) {
  auto& ground = panel(page, {160, 48, 680, 456}, "title.options");
  auto& all = ground.make<OptionsPage>([] { MainMenu::show(MainMenu::OPTIONS); });
  all.moveTo(10, 14);
}

void saves(Clip& page) {
  auto& ground = panel(page, {160, 48, 680, 456}, "save.load");
  auto& slots = page.make<SaveMenu>(MainMenu::begin);  // in the page, so that its questions cover all buttons
  slots.moveTo(ground.x + 20, ground.y + 32);
  slots.setDepth(ground.depth() + 1);  // below "Back": keys begin at the first thing
  button(page, "saveHelp", {424, 454, 150, 36}, text("save.help"), "violet", nullptr, [&page] {
    if (Links::has("saveHelp")) return Links::open("saveHelp");
    Question::tell(page, text("save.helpText", {SaveData::exportFolder()}), text("save.help"));
  }).textSize = 15;
  button(page, "backup", {584, 454, 236, 36}, text("title.loadBackup"), "teal", nullptr, [&page] {
    SaveMenu::chooseFile(page);
  }).textSize = 15;
}

void loading(Clip& page) {
  valley(page, 0.6);
  page.make<Waiting>();
}

}  // namespace title
