#include "world/map_menu.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "battle/player.h"
#include "data/items.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "menus/pages.h"
#include "menus/save_menu.h"
#include "shell/main.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_player.h"
#include "world/map_text.h"
#include "world/maps.h"
#include "world/splash.h"
#include "world/strip.h"
#include "world/things.h"
#include "world/treasure_box.h"

using stage::Box;
using stage::Canvas;
using stage::Clip;
using stage::Matrix;

namespace {

// Where the game area's corner lies in the menu's own units.
constexpr double LEFT_EDGE = 83, TOP_EDGE = -405;

auto& builders() {
  static std::map<std::string, std::function<void(MapMenu&, Clip&)>> all;
  return all;
}

// The wood or rock that the land is set in. It changes with the theme of the screen.
class Rim : public Clip {
 public:
  explicit Rim(const MapMenu& menu) : Clip("rim"), menu(menu) {
    moveTo(LEFT_EDGE - stage::areaX, TOP_EDGE - stage::areaY);
    touchable = false;
  }
  void draw(Canvas& canvas) const override { menu.maps->drawRim(canvas); }

 private:
  const MapMenu& menu;
};

// The brass moulding over the rim.
class Frame : public Clip {
 public:
  Frame() : Clip("frame") {
    moveTo(LEFT_EDGE, TOP_EDGE);
    touchable = false;
  }
  void draw(Canvas& canvas) const override { kit::drawFrame(canvas); }
};

// Draws the heads of the hero and of foes over the frame when they stand in the upper rows, where the field's window
// would cut them off. An open page darkens them like the field; panels that reach that far up hide them, and so do the
// pictures of scenes. Above the speech box they look out.
class Heads : public Clip {
 public:
  Heads(const MapMenu& menu, const MapText& story) : menu(menu), story(story) {
    moveTo(LEFT_EDGE, TOP_EDGE);
    touchable = false;
    viewport = {0, -stage::areaY, 700, stage::areaY};
  }
  void draw(Canvas& canvas) const override {
    const Maps& maps = *menu.maps;
    if (story.showsPicture()) return;
    stage::Tint tint;
    if (const Clip* page = menu.openPage()) {
      const Clip* panels = page->find("ground");
      if (!panels) return;
      if (!panels->children().empty()) {
        if (panels->hitBox.y < 60) return;
        tint = {1, page->tint.alpha * float(kit::shade.a) / 255, kit::shade};
      }
    }
    for (auto& one : maps.things->children()) {
      if (!one->visible || !standsHigh(*one)) continue;
      // Whoever goes north out of the screen, or slides with it, fades over the frame.
      const double beyond = std::max(FOOT - one->y, 0.0) + std::max(-maps.y, 0.0);
      canvas.pushLayer(float(std::max(1 - beyond / CELL_HEIGHT, 0.0)));
      canvas.push(Matrix::at(maps.x + one->x, maps.y + one->y), tint);
      one->draw(canvas);
      canvas.pop();
      canvas.pop();
    }
  }

 private:
  bool standsHigh(const Clip& one) const {
    if (const auto* hero = dynamic_cast<const MapPlayer*>(&one)) return hero->cell.y <= 1;
    const auto* foe = dynamic_cast<const MapFoe*>(&one);
    return foe && foe->cell.y <= 2 && !menu.maps->isDark();  // the night doesn't reach beyond the field
  }
  const MapMenu& menu;
  const MapText& story;
};

// A tip on what to do next. It stands beside the strip, where it covers nothing, and a hand points at the button that
// it is about.
class FieldTip : public Clip {
 public:
  FieldTip(const MapMenu& menu, std::string words, const Clip& button)
      : Clip("tipBubble"), menu(menu), words(std::move(words)), button(button) {
    touchable = false;
    moveTo(LEFT_EDGE + 711, TOP_EDGE + 492);
    style.size = 12.5;
    style.width = 116;
  }
  void draw(Canvas& canvas) const override {
    if (menu.isTalking()) return;
    const double high = stage::measureText(words, style).height + 18;
    kit::draw(canvas, "tip", {0, -high, style.width + 20, high});
    kit::write(canvas, 11, 8 - high, words, style);
    const stage::Point foot = fromCanvas(button.toCanvas({40, 30}));
    const double hop = 4 * std::abs(std::sin(double(stage::ticks()) / 6));
    kit::draw(canvas, "cursor", foot.x, foot.y + hop);
  }

 private:
  const MapMenu& menu;
  const std::string words;
  const Clip& button;
  stage::TextStyle style = kit::body();
};

// The name of the area that the hero has entered, on a ribbon over the frame. It waits until nothing covers the top,
// and hangs to one side if he comes from the north and would be under it.
class Banner : public Clip {
 public:
  Banner(std::string place, const MapText& story, Cell hero)
      : Clip("areaLabel"), place(std::move(place)), story(story) {
    frames = 110;
    touchable = false;
    const bool under = hero.y <= 1 && hero.x > 2 && hero.x < COLUMNS - 3;
    moveTo(LEFT_EDGE + (!under ? 350 : hero.x < COLUMNS / 2 ? 540 : 160), TOP_EDGE);
    at(2, [this] {
      if (this->story.fillsTop()) go(1);
    });
    at(110, [this] { remove(); });
  }
  void draw(Canvas& canvas) const override {
    if (story.fillsTop()) return;
    const double in = std::min(1.0, frame() / 8.0), out = std::min(1.0, (110 - frame()) / 12.0);
    canvas.push(Matrix::at(0, 8 - 26 * (1 - in * (2 - in)), 1, 1), {float(out * in)});
    kit::drawRibbon(canvas, 0, -14, text(place), 17);
    canvas.pop();
  }

 private:
  std::string place;
  const MapText& story;
};

// Closes over the canvas: softly for a warp, like an eye for a battle.
class Curtain : public Clip {
 public:
  explicit Curtain(const MapMenu& menu) : Clip("fader"), menu(menu) {
    moveTo(LEFT_EDGE - stage::areaX, TOP_EDGE - stage::areaY);
    touchable = false;
    frames = 36;
    label("fadeIn", 1);
    label("fadeOut", 14);
    label("fadeOut2", 25);
    for (int end : {13, 24, 36}) at(end, [this] { stop(); });
  }
  void draw(Canvas& canvas) const override {
    const Box all{0, 0, stage::canvasWidth, stage::canvasHeight};
    const int now = frame();
    if (now < 14) return canvas.fill(all, stage::rgb(0x12122a, std::clamp(1 - (now - 1) / 9.0, 0.0, 1.0)));
    if (now < 25) return canvas.fill(all, stage::rgb(0x12122a, std::min(1.0, (now - 13) / 8.0)));
    static const auto eye = stage::Picture::made(
        "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"-500 -500 1000 1000\"><path fill-rule=\"evenodd\" "
        "fill=\"#12122a\" "
        "d=\"M-500 -500H500V500H-500ZM0 -60A60 60 0 1 0 0 60A60 60 0 1 0 0 -60Z\"/></svg>");
    const double closed = std::min(1.0, (now - 24) / 9.0);
    if (now < 27) canvas.fill(all, stage::rgb(0xffffff, 0.5));
    stage::Point at{500, 230};
    if (menu.maps->player) at = fromCanvas(menu.maps->player->toCanvas({0, -28}));
    const double size = std::max(0.0, 14 * std::pow(1 - closed, 2.2));
    if (size < 0.02) return canvas.fill(all, stage::rgb(0x12122a));
    const double reach = 500 * size;
    canvas.push(Matrix::at(at.x, at.y, size, size));
    canvas.picture(eye);
    canvas.pop();
    // Fill the canvas beyond the picture's edges.
    const stage::Colour dark = stage::rgb(0x12122a);
    canvas.fill({0, 0, 1000, at.y - reach + 1}, dark);
    canvas.fill({0, at.y + reach - 1, 1000, 560 - at.y - reach + 1}, dark);
    canvas.fill({0, 0, at.x - reach + 1, 560}, dark);
    canvas.fill({at.x + reach - 1, 0, 1000 - at.x - reach + 1, 560}, dark);
  }

 private:
  const MapMenu& menu;
};

}  // namespace

void MapMenu::page(const std::string& name, std::function<void(MapMenu&, Clip&)> build) {
  builders()[name] = std::move(build);
}

MapMenu& MapMenu::enter() {
  auto& menu = stage::root().make<MapMenu>();
  Game::maps = menu.maps;
  return menu;
}

MapMenu::MapMenu() : Clip("mapMenu") {
  if (builders().empty()) addPages();
  moveTo(-LEFT_EDGE, -TOP_EDGE);
  rim = &make<Rim>(*this);
  view = &make<Clip>("view");
  view->moveTo(LEFT_EDGE, TOP_EDGE);
  view->viewport = {0, 0, 700, 400};
  maps = &view->make<Maps>(*this);
  strip = &make<Strip>([this](const std::string& page) {
    if (showsScene()) return textbox->attention();
    if (isTalking()) maps->clearText(true);
    openMenu(page);
  });
  strip->moveTo(LEFT_EDGE, TOP_EDGE);
  make<Frame>();
  const int overFrame = int(children().size());
  pages = &make<Clip>("pages");
  textbox = &make<MapText>(*this);
  make<Heads>(*this, *textbox).setDepth(overFrame);
  splash = &make<Splash>();
  curtain = &make<Curtain>(*this);
  onRightPress = [this] {
    closeMenus();
    maps->clearText();
  };
}

void MapMenu::script() {
  if (tornDown || frame() != 1) return;
  Game::mode = Game::MAP;
  SaveData::inGame = true;
  updatePlayerBars();
  startTips();
}

void MapMenu::teardown() {
  if (std::exchange(tornDown, true)) return;
  maps->teardown();
  Game::maps = nullptr;
  remove();
}

void MapMenu::quit(bool leave) {
  closeMenus();
  if (!leave) return;
  teardown();
  MainMenu::loadFile = 0;
  Main::initMore();
}

void MapMenu::quitFromGameOver() {
  Game::win = false;
  Game::gameOver = true;
  Game::tempSave.clear();
  Game::endBattle();
  MainMenu::loadFile = 0;
  Main::initMore();
}

// ---------------------------------------------------------------- pages

bool MapMenu::openMenu(const std::string& name) {
  if (SaveMenu::busy) return false;
  stage::ignoreDoubleClick();  // a second press on the same button would close the page, or open it again
  hideTip();
  clearMenus();
  maps->halt();
  if (name == "goals") completeTip(5);
  if (name == "options") completeTip(4);
  if (currentMenu == name) {
    currentMenu.clear();
    return false;
  }
  hideBanner();
  currentMenu = name;
  stage::playSound("page");
  if (auto page = builders().find(name); page != builders().end()) page->second(*this, pages->make<Clip>(name));
  strip->light(name);
  return true;
}

stage::Clip* MapMenu::openPage() const {
  const Clip* page = pages->children().empty() ? nullptr : pages->children().back().get();
  return page && !page->children().empty() ? page->children().front().get() : nullptr;
}

void MapMenu::clearMenus() {
  GUI::removeIcons();
  pages->removeChildren();
  splash->rest();
  hideTreasure();
  strip->light("");
}

void MapMenu::closeMenus() {
  if ((currentMenu.empty() && !treasurebox) || SaveMenu::busy) return;
  stage::ignoreDoubleClick();  // a second press would also walk the hero
  currentMenu.clear();
  clearMenus();
  maps->highlight();
}

void MapMenu::showShop(const std::string& wares, const std::string& behindCounter) {
  shop = wares;
  keeper = behindCounter;
  currentMenu.clear();
  openMenu("shop");
}

void MapMenu::updatePlayerBars() {
  for (Player* hero : Game::party) hero->capHPMP();
  if (SaveData::money >= 1000000) Medals::unlock("millionaire");
  strip->refresh();
}

// ---------------------------------------------------------------- talk

void MapMenu::showText(const std::string& key, int emotion) { textbox->show(key, emotion); }
void MapMenu::talkTo(NPC& npc) { textbox->talk(npc); }
void MapMenu::playScene(const std::vector<Page>& all) { textbox->scene(all); }
void MapMenu::sayBunny() { showText("word.slimeBunny"); }
bool MapMenu::isTalking() const { return textbox->visible; }
bool MapMenu::showsScene() const { return isTalking() && maps->busy; }
const std::string& MapMenu::said() const { return textbox->words; }
bool MapMenu::hasMore() const { return textbox->more; }
void MapMenu::dropPages() { textbox->more = false; }
void MapMenu::moreText() { textbox->moreText(); }

// ---------------------------------------------------------------- rewards

void MapMenu::showTreasure(const Goods& goods, Treasure mode, const Goods& paid) {
  stage::ignoreHammering();  // the box would be closed unread
  currentMenu.clear();
  clearMenus();
  if (mode != WANTED)
    for (auto& good : goods) good.give();
  treasurebox = &make<TreasureBox>(goods, mode, paid);
  treasurebox->name = "treasurebox";
  treasurebox->moveTo(LEFT_EDGE + 2, TOP_EDGE + 498 - treasurebox->hitBox.height);  // over the portraits
  treasurebox->setDepth(textbox->depth() + 1);
}

bool MapMenu::showsTreasure() const { return bool(treasurebox); }
void MapMenu::hideTreasure() {
  if (treasurebox) treasurebox->remove();
}

// ---------------------------------------------------------------- tips

void MapMenu::startTips() {
  if (!Options::showTips || MainMenu::gallery) return;
  auto have = [](const char* item, int count) { return Items::find(item)->quantity >= count; };
  const int beaten = SaveData::foesDefeated;
  // By the number of the tip.
  const bool due[] = {Players::player4->AP > 50 && Players::player1->AP > 50 && beaten >= 20,
                      (have("wood", 3) || have("iron", 2) || have("tentacle", 2)) && beaten >= 40,
                      (have("honeycomb", 1) || have("ham", 1) || have("beef", 1)) && beaten >= 200,
                      beaten >= 60,
                      true,
                      beaten >= 120,
                      beaten >= 80,
                      beaten >= 100};
  for (std::size_t i = 0; i < std::size(due); ++i)
    if (due[i]) tipStartFlag[i] = true;
}

void MapMenu::hideTip() {
  if (Clip* shown = find("tipBubble")) shown->remove();
}

void MapMenu::showTipBubbles() {
  if (!Options::showTips) return hideTip();
  if (isTalking() || maps->busy || !currentMenu.empty() || find("tipBubble")) return;
  // The button that each tip is about.
  static constexpr const char* about[] = {"skills", "forge", "items", "save", "options", "goals", "equips"};
  for (std::size_t i = 0; i < std::size(about); ++i) {
    if (!tipStartFlag[i] || tipCompleteFlag[i]) continue;
    make<FieldTip>(*this, text("tip." + std::to_string(i)), *strip->find(about[i])).setDepth(textbox->depth());
    return;
  }
}

// ---------------------------------------------------------------- looks

void MapMenu::hideBanner() {
  if (banner) banner->remove();
}

void MapMenu::showBanner(const std::string& place) {
  hideBanner();
  banner = &make<Banner>("place." + place, *textbox, maps->player->cell);
  banner->setDepth(splash->depth());
}

void MapMenu::fade(const std::string& how) { curtain->go(how); }
