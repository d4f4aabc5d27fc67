#include "shell/title.h"

#include <cmath>

#include "anim/figure.h"
#include "anim/icon_art.h"
#include "anim/scenery.h"
#include "data/texts.h"
#include "interface/question.h"
#include "services/facade.h"
#include "services/settings.h"
#include "stage/chance.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/bgm.h"
#include "state/options.h"
#include "state/wrapper.h"

using stage::Box;
using stage::Clip;

namespace title {
namespace {

class Valley : public Clip {
 public:
  explicit Valley(double dim) : Clip("valley"), dim(dim) {
    moveTo(-stage::areaX, -stage::areaY);
    touchable = false;
  }
  void draw(stage::Canvas& canvas) const override {
    if (!Scenery::update(scenery, "places/title/background.svg", canvas)) return;
    scenery->draw(canvas);
    static constexpr std::pair<std::uint32_t, double> light[] = {
        {0, 0}, {0xff8a4a, .25}, {0x7a4ad0, .3}, {0xd03a5a, .3}, {0x1a2060, .45}};
    const Box all{0, 0, stage::canvasWidth, stage::canvasHeight};
    if (auto [colour, share] = light[std::clamp(MainMenu::title, 1, 5) - 1]; share > 0)
      canvas.fill(all, stage::rgb(colour, share));
    if (dim > 0) canvas.fill(all, stage::rgb(0x1c1a38, dim));
  }

 private:
  const double dim;
  mutable std::shared_ptr<const Scenery> scenery;
};

// The four heroes and a slime.
class Party : public Clip {
 public:
  Party() : Clip("party") {
    using anim::Figure;
    figures = {{Figure::hero("Zeviz").wear("armour", "armour-m 10"), {86, 452}, 0.92},
               {Figure::hero("Duzeror").wear("armour", "armour-f 12").wear("weapon", "staff 4"), {190, 446}, 0.92},
               {Figure::hero("Zari").wear("armour", "armour-m 14").wear("weapon", "sword 7"), {270, 506}, 1.1},
               {Figure::hero("Vuza").wear("armour", "armour-f 4").wear("weapon", "bow 2"), {140, 520}, 1.02},
               {Figure::foe("Slime", 1), {392, 530}, 0.5}};
    moveTo(-stage::areaX, -stage::areaY);
    touchable = false;
  }
  void draw(stage::Canvas& canvas) const override {
    int start = 0;
    for (auto& [figure, at, size] : figures) {
      canvas.push(stage::Matrix::at(at.x, at.y, size, size));
      figure.draw(canvas, double(stage::ticks() + 37 * start++));
      canvas.pop();
    }
  }

 private:
  struct One {
    anim::Figure figure;
    stage::Point at;
    double size;
  };
  std::vector<One> figures;
};

class Logo : public Clip {
 public:
  Logo() : Clip("logo") { touchable = false; }
  void draw(stage::Canvas& canvas) const override {
    static const stage::Picture logo("places/title/logo.svg");
    canvas.picture(logo, stage::Matrix::at(150 - stage::areaX, 58 - stage::areaY, 0.865, 0.865));
  }
};

class AgeBadge : public Clip {
 public:
  explicit AgeBadge(stage::Point at) : Clip("age") {
    moveTo(at.x, at.y);
    hitBox = {0, 0, 44, 43};
  }
  void draw(stage::Canvas& canvas) const override {
    canvas.fill(hitBox, stage::rgb(0x14301c), 7);
    canvas.fill({2, 2, 40, 39}, stage::rgb(0xf4fff0), 6);
    canvas.fill({4, 4, 36, 35}, stage::rgb(kit::pointed(*this) ? 0x4faa58 : 0x3c8f48), 5);
    auto style = kit::number(15);
    style.align = stage::TextStyle::centre;
    style.outline = stage::rgb(0x14301c);
    kit::write(canvas, 22, 4, "12+", style);
    style.size = 10;
    style.outlineWidth = 0;
    kit::writeIn(canvas, {4, 21, 36, 16}, text("title.age"), style);
  }
};

void titlePage(MainMenu& menu, Clip& page) {
  BGM::play(BGM::ESTAVIUS_PIANO);
  Options::clearCheats();
  valley(page);
  page.make<Party>();
  logo(page);
  auto style = kit::heading(20);
  style.colour = kit::text;
  style.align = stage::TextStyle::centre;
  auto& claim = page.make<kit::Label>(text("title.claim"), style, "claim");
  claim.moveTo(425 - stage::areaX, 158 - stage::areaY);

  auto to = [&menu](const std::string& where) { return [&menu, where] { menu.fadeTo(where); }; };
  button(page, "newGame", {741, 252, 210, 52}, text("title.newGame"), "gold", "title.newGame", [&menu] {
    MainMenu::loadFile = 0;
    menu.fadeTo(MainMenu::START);
  }).textSize = 21;
  button(page, "continue", {751, 315, 190, 42}, text("title.continue"), "blue", "strip.save", [&menu] {
    menu.fadeTo(Options::enableStores || Wrapper::filesComplete ? MainMenu::CONTINUE : MainMenu::LOADING);
  });
  button(page, "medals", {751, 369, 190, 42}, text("title.medals"), "violet", "strip.medals", to(MainMenu::MEDALS));
  button(page, "options", {751, 423, 190, 42}, text("title.options"), "teal", "strip.options", to(MainMenu::OPTIONS));
  button(page, "exit", {751, 477, 190, 42}, text("title.exit"), "red", "strip.quit", [] { Options::exitGame(); });
  sequel(page);
  ageBadge(page, {945 - stage::areaX, 505 - stage::areaY}).onClick = VerifyTool::showAgeTip;

  auto small = kit::number(13);
  small.align = stage::TextStyle::centre;
  auto& version = page.make<kit::Label>(text("title.version") + " 2.0", small, "version");
  version.moveTo(500 - stage::areaX, 534 - stage::areaY);
  if (stage::takeBroken("VDR4misc")) Question::tell(page, text("title.medalsUnreadable"));
}

}  // namespace

void valley(Clip& page, double dim) { page.make<Valley>(dim); }
void logo(Clip& page) { page.make<Logo>(); }
void sequel(Clip& page) {
  if (Settings::value("store").empty()) return;  // nobody sells it yet
  button(page, "sequel", {19, 502, 126, 41}, text("title.sequel"), "violet", "strip.goals", [] {
    VerifyTool::subscribeVDR5();
  }).textSize = 14;
}

Clip& ageBadge(Clip& page, stage::Point at) { return page.make<AgeBadge>(at); }

kit::Button& button(Clip& page, const char* name, const Box& box, const std::string& caption, const char* tone,
                    const char* mark, std::function<void()> use) {
  auto& made = page.make<kit::Button>(box.width, box.height, caption, tone);
  made.name = name;
  made.moveTo(box.x - stage::areaX, box.y - stage::areaY);
  made.textSize = 18;
  if (mark) {
    made.icon = anim::mark(mark);
    made.iconSize = box.height * 0.66;
  }
  made.onUse = std::move(use);
  return made;
}

kit::Panel& panel(MainMenu& menu, Clip& page, const Box& box, const char* caption, const std::string& back) {
  valley(page, 0.45);
  auto& made =
      page.make<kit::Panel>(Box{box.x - stage::areaX, box.y - stage::areaY, box.width, box.height}, text(caption));
  button(page, "back", {box.x + 20, box.y + box.height - 50, 130, 36}, text("word.back"), "red", nullptr,
         [&menu, back] { menu.fadeTo(back); })
      .textSize = 16;
  return made;
}

void addTitle() { MainMenu::page(MainMenu::TITLE, titlePage); }

}  // namespace title
