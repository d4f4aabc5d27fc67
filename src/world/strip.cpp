#include "world/strip.h"

#include <algorithm>

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/progress.h"
#include "world/map_menu.h"
#include "world/maps.h"

using stage::Box;
using stage::Canvas;
using stage::Clip;
using stage::Matrix;

namespace {

class StripGround : public Clip {
 public:
  StripGround() {
    hitBox = {0, 400, 700, 100};
    onPress = [] {};  // presses don't reach what lies below
  }
  void draw(Canvas& canvas) const override { kit::draw(canvas, "strip", 0, 400); }
};

// Heads, bars and money of the party.
class PartyBars : public Clip {
 public:
  PartyBars() : Clip("playerBars") { touchable = false; }
  void refresh() {
    heads.clear();
    for (Player* hero : Game::party) heads.push_back({hero, dressedHero(hero->playerNo)});
  }
  void draw(Canvas& canvas) const override {
    for (std::size_t slot = 0; slot < 4; ++slot) {
      const double left = 6 + 66.0 * double(slot);
      const Box frame{left + 7, 412, 46, 37};
      if (slot >= heads.size()) {
        kit::draw(canvas, "slot-empty", {frame.x, frame.y, frame.width, frame.height});
        continue;
      }
      auto& [hero, figure] = heads[slot];
      kit::draw(canvas, "portrait", frame);
      canvas.push(Matrix::at(frame.x + 6, frame.y + 1.5));
      figure.drawPortrait(canvas, 34);
      canvas.pop();
      auto bar = [&](const char* kind, double top, double height, int percent) {
        kit::Bar::drawBar(canvas, kind, {left, top, 61, height}, std::clamp(percent - 1, 0, 100) / 100.0);
      };
      bar("hp", 448, 8.5, hero->getHpPercent());
      bar("mp", 457, 6.5, hero->getMpPercent());
      bar("limit", 464, 6.5, hero->getLimitPercent());
    }
    canvas.picture(anim::mark("strip.sp"), Matrix::at(5, 480, 0.34, 0.34));
    kit::Bar::drawBar(canvas, "sp", {25, 483, 118, 12}, Battle::maxSP ? double(Battle::SP) / Battle::maxSP : 0,
                      std::to_string(Battle::SP) + '/' + std::to_string(Battle::maxSP));
    canvas.picture(anim::mark("coin"), Matrix::at(150, 480, 0.36, 0.36));
    auto style = kit::number(15);
    style.colour = kit::gold;
    kit::write(canvas, 171, 479, GUI::formatSum(SaveData::money), style);
  }

 private:
  std::vector<std::pair<Player*, anim::Figure>> heads;
};

class StripButton : public kit::Button {
 public:
  StripButton(std::string menu, const char* tone) : Button(67, 40, {}, tone), menu(std::move(menu)) {
    name = this->menu;
    frames = 2;  // runs its script in every tick
  }
  void script() override { hand = !Game::maps->menu.showsScene(); }
  void draw(Canvas& canvas) const override {
    Button::draw(canvas);
    const double down = hand && kit::pointed(*this) && stage::pressed() ? 3 : 0;
    canvas.picture(anim::mark("strip." + menu), Matrix::at(21.5, down, 0.48, 0.48));
    const auto style = kit::onButton(tone, 11.5);
    const std::string& caption = text("strip." + menu);
    // A long word is made narrower, but stays as high as its neighbours.
    const double narrower = std::min(1.0, 60 / stage::measureText(caption, style).width);
    canvas.push(Matrix::at(33.5, 21 + down, narrower, 1));
    kit::write(canvas, 0, 0, caption, style);
    canvas.pop();
  }
  const std::string menu;  // the page that it opens
};

// In two rows. The text of each is strip.NAME, and so is its mark in icons.tsv.
constexpr const char* BUTTONS[] = {"items",  "skills",  "stats", "equips", "forge",   "players",
                                   "medals", "minimap", "goals", "save",   "options", "quit"};

}  // namespace

Strip::Strip(const std::function<void(const std::string&)>& open) : Clip("strip") {
  make<StripGround>();
  make<PartyBars>();
  for (int i = 0; i < 12; ++i) {
    auto& button = make<StripButton>(BUTTONS[i], i < 6 ? "blue" : "violet");
    button.moveTo(275 + 70 * (i % 6), i < 6 ? 410 : 455);
    button.onPress = [open, &button] { open(button.menu); };
  }
  // Deaf at first: after a battle with rich loot, a second press on "Done" lands here.
  Clip* quit = find("quit");
  quit->touchable = false;
  frames = 45;
  at(45, [this, quit] {
    quit->touchable = true;
    stop();
  });
}

void Strip::refresh() { static_cast<PartyBars*>(find("playerBars"))->refresh(); }

void Strip::light(const std::string& page) {
  for (auto& child : children())
    if (auto* button = dynamic_cast<StripButton*>(child.get())) button->chosen = button->menu == page;
}
