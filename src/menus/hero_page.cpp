#include "menus/hero_page.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "battle/hero_figure.h"
#include "battle/player.h"
#include "data/texts.h"
#include "interface/gui.h"
#include "stage/sound.h"
#include "stage/stage.h"

using stage::Canvas;
using stage::Matrix;

// ---------------------------------------------------------------- the bar of heads

namespace {

constexpr double HEAD = 41;
// Vuza (4) stands on the left, then heroes 1 to 3.
int placeOf(int playerNo) { return playerNo % 4; }

}  // namespace

HeroBar::HeroBar(HeroPage& page, double left) : Clip("playerSelect") {
  moveTo(left, 330);
  hitBox = {15, 0, 210, 56};
  onPress = [] { stage::playSound("refused"); };  // a hero outside the party
  for (Player* hero : Players::PLAYERS) {
    auto& head = make<Clip>("p" + std::to_string(hero->playerNo));
    head.hitBox = {0, 0, HEAD, HEAD};
    head.moveTo(24.5 + 49 * placeOf(hero->playerNo), 7);
    head.visible = hero->inParty();
    head.onPress = [&page, hero] {
      stage::playSound("page");
      page.selectPlayer(*hero);
    };
  }
}

void HeroBar::draw(Canvas& canvas) const {
  drawRail(canvas, hitBox);
  for (Player* hero : Players::PLAYERS) {
    const Clip& head = *find("p" + std::to_string(hero->playerNo));
    const bool now = hero->playerNo == chosen;
    canvas.push(Matrix::at(head.x, head.y));
    kit::draw(canvas, now || (head.visible && kit::pointed(head)) ? "slot-chosen" : "slot", {0, 0, HEAD, HEAD});
    canvas.push(Matrix::at(4, 2), {head.visible ? 1.f : 0.3f});
    drawHead(canvas, hero->playerNo, 0, 0, 33);
    canvas.pop();
    canvas.pop();
    if (!now) continue;
    canvas.push(Matrix::at(head.x + HEAD / 2, -7 + std::sin(double(stage::ticks()) / 5)));
    kit::draw(canvas, "arrow", 0, 0, 0.5);
    canvas.pop();
  }
}

HeroPage::HeroPage(MapMenu& menu, double bar) : MenuPage(menu) { playerSelect = &frame->make<HeroBar>(*this, bar); }

Player& HeroPage::hero() const { return *menu.prevPlayer; }

void HeroPage::selectPlayer(Player& chosen) {
  menu.prevPlayer = &chosen;
  playerSelect->chosen = chosen.playerNo;
  show();
}

void HeroPage::open(MapMenu& menu, const std::string& name, Player& hero, std::function<void()> goBack) {
  if (!menu.openMenu(name)) return;
  auto& page = *static_cast<HeroPage*>(menu.openPage());
  page.goBack = std::move(goBack);
  page.selectPlayer(hero);
}

// ---------------------------------------------------------------- numbers

namespace {

class Statistic : public Symbol {
 public:
  Statistic(HeroPanel& panel, Stats::Id id) : Symbol(value(id), {0, 0, 118, 23}), panel(panel), id(id) {
    explain(Stats::getString(id));
    caption = text("stat." + of + ".short");
  }
  void draw(Canvas& canvas) const override {
    kit::draw(canvas, "well", hitBox);
    if (!panel.hero) return;
    canvas.picture(anim::mark(of), Matrix::at(2.5, 2, 0.38, 0.38));
    // From the right: the change, the number, and the caption in what room is left.
    double end = 113;
    const std::string& change = panel.comparison[std::size_t(id)];
    const std::string number = GUI::formatSum(whole(std::floor(panel.hero->getStat(id))));
    // Long numbers are written smaller to fit.
    const double wide = stage::measureText(number, kit::body(14)).width +
                        (change.empty() ? 0 : stage::measureText(change, kit::body(13)).width + 4);
    const double size = std::min(1.0, (end - 23) / wide);
    if (!change.empty()) {
      auto style = kit::body(13 * size);
      style.align = stage::TextStyle::right;
      style.colour = change[0] == '+' ? kit::good : kit::bad;
      kit::write(canvas, end, 2.5 + 8 * (1 - size), change, style);
      end -= stage::measureText(change, style).width + 4;
    }
    if (panel.comparing && size == 1)  // all numbers end at the same place, whether they change or not
      end = std::min(end, std::max(86.0, 25 + stage::measureText(number, kit::body(14)).width));
    auto style = kit::body(14 * size);
    style.align = stage::TextStyle::right;
    kit::write(canvas, end, 1.5 + 9 * (1 - size), number, style);
    const double room = end - stage::measureText(number, style).width - 3 - 24;
    if (room > 0.6 * stage::measureText(caption, kit::caption(11.5)).width)  // or else it would be too small to read
      kit::writeIn(canvas, {24, 2, room, 19}, caption, kit::caption(11.5));
  }

 private:
  HeroPanel& panel;
  Stats::Id id;
  std::string caption;
};

}  // namespace

HeroPanel::HeroPanel() : Panel(MenuPage::LEFT, text("stats.title")) {
  name = "sheet";
  for (int i = 0; i < Stats::COUNT; ++i) {
    auto& statistic = make<Statistic>(*this, Stats::STATS[std::size_t(i)]);
    statistic.moveTo(i % 2 ? 135 : 13, 77 + i / 2 * 26);
  }
  auto add = [this](auto id, std::size_t i, double top) {
    auto& cell = make<Resistance>(id);
    cell.moveTo(13 + double(i % 6) * Resistance::COLUMN, top + double(i / 6) * Resistance::ROW);
    return &cell;
  };
  for (std::size_t i = 0; i < elements.size(); ++i) elements[i] = add(Element::ELEMENTS[i], i, 209);
  for (std::size_t i = 0; i < statuses.size(); ++i) statuses[i] = add(Status::RESISTANCE[i], i, 288);
}

void HeroPanel::display(const Player& shown) {
  hero = &shown;
  for (std::size_t i = 0; i < elements.size(); ++i) elements[i]->set(shown.getResistance(Element::ELEMENTS[i]));
  for (std::size_t i = 0; i < statuses.size(); ++i) statuses[i]->set(shown.getResistance(Status::RESISTANCE[i]));
}

void HeroPanel::draw(Canvas& canvas) const {
  Panel::draw(canvas);
  if (!hero) return;
  kit::draw(canvas, "portrait", {15, 18, 50, 48});
  canvas.push(Matrix::at(19, 20));
  dressedHero(hero->playerNo).drawPortrait(canvas, 42);
  canvas.pop();
  auto style = kit::heading(20);
  style.colour = kit::text;
  kit::write(canvas, 74, 17, nameOf(const_cast<Player*>(hero)), style);
  style = kit::body(14);
  style.colour = kit::gold;
  kit::write(canvas, 75, 44, text("word.level") + " " + std::to_string(whole(hero->level)), style);
  if (growth) {
    style.align = stage::TextStyle::right;
    kit::write(canvas, 251, 22, text("word.ap") + " " + GUI::formatSum(hero->AP), style);
    drawGauge(canvas, "exp", {150, 45, 102, 17}, hero->getExpPercent(),
              text("word.exp") + " " + std::to_string(hero->getExpPercent() - 1) + "%");
  }
  style = kit::body(14);
  style.colour = kit::gold;
  const std::string& title = text("equips.resistances");
  kit::write(canvas, 15, 185, title, style);
  const double from = 15 + stage::measureText(title, style).width + 12;
  canvas.fill({from, 194, 251 - from, 2}, stage::rgb(0x6a70b8, 0.7), 1);
}

void HeroFigure::drawStand(Canvas& canvas) { kit::draw(canvas, "stand", 0, 0); }

void HeroFigure::draw(Canvas& canvas) const {
  drawStand(canvas);
  canvas.push(Matrix::at(0, 0, size, size));
  figure.draw(canvas, heroTicks());
  canvas.pop();
}
