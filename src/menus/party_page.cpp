// A card for each hero in the party, with health, equipment and buttons for the hero's pages. Cards can be moved to
// another place: the first hero leads, the fourth stands by in battle.
#include <algorithm>
#include <cmath>

#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "menus/hero_page.h"
#include "menus/items_page.h"
#include "menus/pages.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/game.h"
#include "world/map_player.h"
#include "world/maps.h"

using stage::Canvas;
using stage::Matrix;

namespace {

constexpr double WIDTH = 338, HEIGHT = 163;

class Card;

class PartyPage : public MenuPage {
 public:
  explicit PartyPage(MapMenu& menu) : MenuPage(menu) {
    back->x = 318.5;
    fill();
    release = stage::listen(stage::Input::release, [this](const stage::Input&) { letGo(); });
  }
  ~PartyPage() override { stage::stopListening(release); }
  void script() override;
  void cardMove(int position);  // picks this card up, or puts the one in hand down where the pointer is

 private:
  int release;                         // listener
  stage::Link<stage::Clip> draggable;  // the card in hand
  int carried = 0;                     // its position
  stage::Point taken;                  // where the pointer was when it was picked up

  void fill();
  void letGo();
};

class Card : public kit::Panel {
 public:
  Card(MapMenu& menu, PartyPage& page, int position)
      : Panel({position % 2 ? 9.0 : 353, position > 2 ? 181.0 : 12, WIDTH, HEIGHT}),
        hero(*Game::party[std::size_t(position - 1)]),
        position(position) {
    name = "card" + std::to_string(position);
    std::vector<Icon*> icons;
    for (int slot = 1; slot <= 6; ++slot) {
      icons.push_back(&GUI::createIcon(*this, hero.slot(slot), {}, {.mode = Icon::EQUIP, .tooltipLayer = true}));
      icons.back()->touchable = hero.slot(slot) != Equips::empty;
    }
    GUI::createIconMatrix(icons, 6, 14, 69, 1.8);

    auto party = [&menu] { menu.openMenu("players"); };
    auto open = [this, &menu, party](const char* other) { HeroPage::open(menu, other, hero, party); };
    struct Use {
      const char *name, *caption, *tone;
      std::function<void()> run;
    };
    const Use uses[] = {{"equips", "strip.equips", "blue", [open] { open("equips"); }},
                        {"stats", "party.stats", "blue", [open] { open("stats"); }},
                        {"move", "party.move", "gold", [&page, position] { page.cardMove(position); }},
                        {"skills", "strip.skills", "blue", [open] { open("skills"); }},
                        {"food", "party.food", "green", [&menu, party] { openFood(menu, party); }}};
    std::vector<std::string> captions;
    for (auto& use : uses) captions.push_back(text(use.caption));
    const auto widths = shareRow(captions, 312, 1);
    double left = 13;
    for (std::size_t i = 0; i < std::size(uses); ++i) {
      auto& button = make<kit::Button>(widths[i], 32, captions[i], uses[i].tone);
      button.name = uses[i].name;
      button.moveTo(left, 123);
      button.textSize = 12;
      button.onPress = uses[i].run;
      left += widths[i] + 1;
    }
  }

  void draw(Canvas& canvas) const override {
    Panel::draw(canvas);
    kit::draw(canvas, "portrait", {13, 12, 56, 54});
    canvas.push(Matrix::at(17, 14));
    dressedHero(hero.playerNo).mood(moodOf(hero)).drawPortrait(canvas, 48, heroTicks());
    canvas.pop();
    auto style = kit::heading(17);
    style.colour = kit::text;
    std::string who = nameOf(&hero);
    if (position == 4) who += " (" + text("word.reserve") + ")";
    kit::writeIn(canvas, {76, 10, 118, 24}, who, style);
    style = kit::body(12.5);
    style.colour = kit::gold;
    const std::string level = text("word.level") + " " + std::to_string(whole(hero.level));
    const std::string points = text("word.ap") + " " + GUI::formatSum(hero.AP);
    kit::writeIn(canvas, {76, 32, 70, 17}, level, style);
    // Many points begin further to the left.
    const double left = std::min(
        146.0, std::max(82 + stage::measureText(level, style).width, 201 - stage::measureText(points, style).width));
    kit::writeIn(canvas, {left, 32, 202 - left, 17}, points, style);
    drawGauge(canvas, "exp", {76, 52, 120, 11}, hero.getExpPercent());
    drawGauge(canvas, "hp", {204, 12, 121, 17}, hero.getHpPercent(), text("word.hp") + " " + hero.getHp());
    drawGauge(canvas, "mp", {204, 32, 121, 17}, hero.getMpPercent(), text("word.mp") + " " + hero.getMp());
    drawGauge(canvas, "limit", {204, 52, 121, 11}, hero.getLimitPercent());
  }

 private:
  Player& hero;
  const int position;
};

void PartyPage::fill() {
  clear();
  ground->make<stage::Clip>();  // without a child here the field wouldn't be dimmed
  for (int position = 1; position <= int(Game::party.size()) && position <= 4; ++position) {
    const Card& card = content->make<Card>(menu, *this, position);
    ground->make<stage::Clip>().hitBox = {card.x - 4, card.y - 4, WIDTH + 8, HEIGHT + 8};  // takes presses in the gaps
  }
}

void PartyPage::script() {
  MenuPage::script();
  if (!draggable) return;
  // Keeps the card's own button under the pointer, so that the next press puts the card down.
  const stage::Point at = fromCanvas(stage::pointer());
  draggable->moveTo(at.x - 169, at.y - 138);
}

void PartyPage::cardMove(int position) {
  stage::ignoreDoubleClick();  // it would put the card down at once, or take it up again
  if (!draggable) {
    stage::playSound("press");
    draggable = content->find("card" + std::to_string(position));
    draggable->toTop();
    draggable->tint.alpha = 0.9f;
    carried = position;
    taken = stage::pointer();
    return;
  }
  // Each quarter of the screen stands for a place; in a small party some stand for the nearest one.
  const stage::Point at = fromCanvas(stage::pointer());
  const bool right = at.x > 350, below = at.y > 200;
  static constexpr int places[4][4] = {{1, 1, 1, 1}, {1, 2, 1, 2}, {1, 2, 3, 3}, {1, 2, 3, 4}};
  const int target = places[Game::party.size() - 1][(below ? 2 : 0) + (right ? 1 : 0)];
  draggable = nullptr;
  std::swap(Game::party[std::size_t(carried - 1)], Game::party[std::size_t(target - 1)]);
  if (target != carried) stage::playSound("equip");
  fill();
  menu.updatePlayerBars();
  if (menu.maps->player) menu.maps->player->skin();
}

// Drops a card where the button is released, if it was dragged and not just pressed.
void PartyPage::letGo() {
  const stage::Point now = stage::pointer();
  if (draggable && std::abs(now.x - taken.x) + std::abs(now.y - taken.y) > 40) cardMove(carried);
}

}  // namespace

void addPartyPage() {
  MapMenu::page("players", [](MapMenu& menu, stage::Clip& place) { place.make<PartyPage>(menu); });
}
