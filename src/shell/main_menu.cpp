#include "shell/main_menu.h"

#include <cmath>
#include <map>

#include "anim/figure.h"
#include "anim/icon_art.h"
#include "anim/panels.h"
#include "data/texts.h"
#include "shell/bgm.h"
#include "shell/game.h"
#include "shell/options.h"
#include "stage/stage.h"

using stage::Clip;

namespace {

std::map<std::string, std::function<void(MainMenu&, Clip&)>>& pages() {
  static std::map<std::string, std::function<void(MainMenu&, Clip&)>> all;
  return all;
}

// The valley below the castle, in the light that the story has come to.
class Valley : public Clip {
 public:
  Valley() : Clip("valley") {
    x = -stage::areaX;
    y = -stage::areaY;
  }
  void draw(stage::Canvas& canvas) const override {
    static const stage::Picture valley("places/title/background.svg");
    canvas.picture(valley);
    static constexpr std::pair<std::uint32_t, double> light[] = {{0, 0}, {0xff8a4a, .25}, {0x7a4ad0, .3}, {0xd03a5a, .3}, {0x1a2060, .45}};
    if (auto [colour, share] = light[std::clamp(MainMenu::title, 1, 5) - 1]; share > 0)
      canvas.fill({0, 0, stage::canvasWidth, stage::canvasHeight}, stage::rgb(colour, share));
  }
};

// The four, and a slime that wants to come along.
class Party : public Clip {
 public:
  Party() : Clip("party") {
    figures = {{anim::Figure::hero("Zeviz").wear("armour", "armour-m 10"), {86, 452}, 0.92},
               {anim::Figure::hero("Duzeror").wear("armour", "armour-f 12").wear("weapon", "staff 4"), {190, 446}, 0.92},
               {anim::Figure::hero("Zari").wear("armour", "armour-m 14").wear("weapon", "sword 7"), {270, 506}, 1.1},
               {anim::Figure::hero("Vuza").wear("armour", "armour-f 4").wear("weapon", "bow 2"), {140, 520}, 1.02},
               {anim::Figure::foe("Slime", 1), {392, 530}, 0.5}};
    x = -stage::areaX;
    y = -stage::areaY;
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
  Logo() : Clip("logo") {}
  void draw(stage::Canvas& canvas) const override {
    static const stage::Picture logo("places/title/logo.svg");
    double breath = std::sin(double(stage::ticks()) / 40) * 2;
    canvas.picture(logo, stage::Matrix::at(147 - stage::areaX, 75 - stage::areaY + breath, 0.782, 0.782));
  }
};

kit::Button& button(Clip& page, const char* name, double x, double y, const char* key, const char* tone, int icon,
                    std::function<void()> use, double width = 190, double height = 42) {
  auto& made = page.make<kit::Button>(width, height, text(key), tone);
  made.name = name;
  made.x = x - stage::areaX;
  made.y = y - stage::areaY;
  made.textSize = 18;
  if (icon) made.icon = anim::icon(icon);
  made.onUse = std::move(use);
  return made;
}

void titlePage(MainMenu& menu, Clip& page) {
  BGM::play(BGM::ESTAVIUS_PIANO);
  Options::clearCheats();
  page.make<Valley>();
  page.make<Party>();
  page.make<Logo>();
  auto style = kit::heading(20);
  style.colour = kit::text;
  style.align = stage::TextStyle::centre;
  auto& claim = page.make<kit::Label>(text("title.claim"), style, "claim");
  claim.x = 425 - stage::areaX;
  claim.y = 158 - stage::areaY;

  auto to = [&menu](const std::string& where) { return [&menu, where] { menu.fadeTo(where); }; };
  button(page, "newGame", 741, 252, "title.newGame", "gold", 0, [&menu] {
    MainMenu::loadFile = 0;
    menu.fadeTo(MainMenu::START);
  }, 210, 52).textSize = 21;
  button(page, "continue", 751, 315, "title.continue", "blue", 0, to(MainMenu::CONTINUE));
  button(page, "medals", 751, 369, "title.medals", "violet", 0, to(MainMenu::MEDALS));
  button(page, "options", 751, 423, "title.options", "teal", 0, to(MainMenu::OPTIONS));
  button(page, "exit", 751, 477, "title.exit", "red", 0, [] { Options::exitGame(); });

  auto small = kit::number(13);
  small.align = stage::TextStyle::centre;
  auto& version = page.make<kit::Label>(text("title.version") + " 2.0", small, "version");
  version.x = 500 - stage::areaX;
  version.y = 534 - stage::areaY;
}

// Closes, lets the page change, and opens again.
class Curtain : public Clip {
 public:
  Curtain(std::function<void()> covered) : Clip("curtain") {
    frames = 12;
    hitBox = {-stage::areaX, -stage::areaY, stage::canvasWidth, stage::canvasHeight};
    at(7, std::move(covered));
    at(12, [this] { remove(); });
  }
  void draw(stage::Canvas& canvas) const override {
    double closed = frame() <= 7 ? frame() / 7.0 : (12 - frame()) / 5.0;
    canvas.fill(hitBox, stage::rgb(0x14122c, closed));
  }
};

}  // namespace

void MainMenu::page(const std::string& name, std::function<void(MainMenu&, Clip&)> build) { pages()[name] = std::move(build); }

MainMenu::MainMenu() : Clip("mainMenu") {
  Game::mode = Game::MAIN_MENU;
  Global::battleMode = Global::battleSummit = false;
  pages().try_emplace(TITLE, titlePage);
  show(TITLE);
}

void MainMenu::fadeTo(const std::string& page) {
  destination = page;
  if (find("curtain")) return;
  make<Curtain>([this] {
    if (destination == START) {
      auto begin = newGame;
      if (begin) begin();
    } else {
      show(destination);
    }
  });
}

void MainMenu::show(const std::string& name) {
  auto build = pages().find(name);
  if (build == pages().end()) return;
  if (shown) shown->remove();
  shown = &make<Clip>(name);
  shown->setDepth(0);
  currentMenu = name;
  build->second(*this, *shown);
}

// ---------------------------------------------------------------- which language?

LanguageSelect::LanguageSelect(std::function<void()> chosen) : Clip("languageSelect") {
  make<Valley>();
  make<Logo>();
  static constexpr const char* tones[] = {"red", "blue", "gold", "green", "violet", "teal"};
  for (int i = 0; i < LANGUAGES; ++i) {
    auto& choice = make<kit::Button>(220, 52, text("language." + std::to_string(i)), tones[i]);
    choice.name = "language" + std::to_string(i);
    choice.x = 270 + 240 * (i % 2) - stage::areaX;
    choice.y = 290 + 68 * (i / 2) - stage::areaY;
    choice.textSize = 22;
    choice.onUse = [i, chosen] {
      setLanguage(i);
      Options::save();
      chosen();
    };
  }
}
