#include "battle/ui/bars.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/foe.h"
#include "battle/player.h"
#include "battle/ui/battle_menu.h"
#include "interface/icon.h"
#include "interface/mini_options.h"
#include "stage/easing.h"
#include "stage/stage.h"
#include "state/game.h"
#include "state/options.h"

using stage::Canvas;
using stage::Matrix;

// ---------------------------------------------------------------- one bar

Gauge::Gauge(std::string name, std::string kind, double width, double height)
    : Clip(std::move(name)), kind(std::move(kind)) {
  frames = hidden;
  touchable = false;
  hitBox = {0, 0, width, height};
  stop();
}

void Gauge::show(int frame) {
  frame = std::clamp(frame, 1, hidden);
  if (frame == this->frame()) return;
  from = this->frame() == hidden ? frame : seen();
  since = stage::ticks();
  go(frame, false);
}

double Gauge::seen() const { return stage::ease(from, frame(), (stage::ticks() - since) / 24.0); }

void Gauge::draw(Canvas& canvas) const {
  if (frame() == hidden) return;
  const double now = std::clamp((frame() - 1) / 100.0, 0.0, 1.0), was = std::clamp((seen() - 1) / 100, 0.0, 1.0);
  const double filled = std::min(now, was);
  kit::Bar::drawBar(canvas, kind, hitBox, filled);
  if (was <= now + 0.004) return;
  // What is being lost, at the end of the bar.
  const double left = 1.5 + filled * (hitBox.width - 3);
  canvas.pushClip({left, 0, hitBox.width - left, hitBox.height});
  kit::Bar::drawBar(canvas, kind == "foe" ? "limit" : "foe", hitBox, was);
  canvas.pop();
}

// ---------------------------------------------------------------- heroes

namespace {

constexpr double heroesWide = 263;
constexpr double heroRows[] = {17, 47, 76, 106};  // their middles
constexpr double toSp = 25, toEdge = 15;          // from the last hero to the summon points, and on to the lower edge
constexpr double overhead = 5;                    // room for the heads above the upper edge

// Lights the row of a combatant that the pointer aims at.
void drawAim(Canvas& canvas, const stage::Box& row) { canvas.fill(row, stage::rgb(0xffc23c, 0.7), 6); }

bool aimedAt(const Target* one) { return one && Battle::menu && Battle::menu->aimsAt(*one); }

class Head : public stage::Clip {
 public:
  explicit Head(std::string name) : Clip(std::move(name)) {
    frames = 5;
    touchable = false;
    stop();
  }
  bool asleep = false;
  void draw(Canvas& canvas) const override {
    if (frame() == 5) return;
    canvas.fill({0, -1, 31, 28}, kit::ink, 8);
    canvas.fill({2, 1, 27, 24}, stage::rgb(asleep ? 0x4a4f86 : 0x6d86d6), 6);
    canvas.push({}, {asleep ? 0.55f : 1.f});
    drawHead(canvas, frame(), 1.5, -1.5, 28);
    canvas.pop();
  }
};

// A hero's row: a press opens his statistics.
class StatsButton : public stage::Clip {
 public:
  StatsButton(int slot, double y) : Clip("stats" + std::to_string(slot)) {
    this->y = y;
    hitBox = {8, -14, heroesWide - 16, 28};
    onPress = [slot] {
      if (Battle::menu) Battle::menu->showStats(slot);
    };
  }
  void draw(Canvas& canvas) const override {
    if (kit::pointed(*this)) canvas.fill(hitBox, stage::rgb(0xaab4ff, 0.22), 7);
  }
};

// Keeps numbers small and their outline thin, so that the bar behind them shows how full it is.
void fit(kit::Label& label, double room) {
  const double middle = label.y + label.style.size * 0.65;
  label.style = kit::number(13);
  label.style.align = stage::TextStyle::centre;
  label.style.outlineWidth = 1.3;
  const double wide = stage::measureText(label.text, label.style).width;
  if (wide > room) label.style.size *= room / wide;
  label.y = middle - label.style.size * 0.65;
}

kit::Label& number(stage::Clip& in, const std::string& name, double x, double y, double size) {
  auto style = kit::number(size);
  style.align = stage::TextStyle::centre;
  auto& label = in.make<kit::Label>("", style, name);
  label.moveTo(x, y - size * 0.65);
  label.touchable = false;
  return label;
}

}  // namespace

PlayerBars::PlayerBars() : Clip("playerBars") {
  moveTo(3, 350);
  frames = 2;
  stop();
  for (int i = 0; i < 4; ++i) {
    const std::string p = std::to_string(i);
    const double row = heroRows[i];
    auto& button = make<StatsButton>(i + 1, row);
    auto& section = make<stage::Clip>("section" + p);
    auto gauge = [&](const char* name, const char* kind, double left, double width, double height) {
      auto& bar = make<Gauge>(name + p, kind, width, height);
      bar.moveTo(left, row - height / 2);
      return &bar;
    };
    auto& head = make<Head>("icon" + p);
    head.moveTo(11, row - 13);
    Slot slot{gauge("hpBar", "hp", 49, 95, 20),
              gauge("mpBar", "mp", 149, 61, 20),
              gauge("limitBar", "limit", 215, 39, 10),
              &number(*this, "hpBox" + p, 96.5, row, 13),
              &number(*this, "mpBox" + p, 179.5, row, 13),
              &head,
              &section,
              &button};
    if (i == 3)  // the standby hero is dimmed
      for (stage::Clip* part : std::initializer_list<stage::Clip*>{slot.hpBar, slot.mpBar, slot.limitBar, slot.hpBox,
                                                                   slot.mpBox, slot.icon})
        part->tint.alpha = 0.68f;
    slots.push_back(slot);
  }
  spBar = &make<Gauge>("spBar", "sp", 215, 12);
  spBar->x = 38;
  spBox = &number(*this, "spBox", 152, 0, 12);
  update();
}

Player* heroAt(int row) {
  if (row == 3) return Battle::standbyPlayer;
  return row < int(Battle::players.size()) ? Battle::players[row] : nullptr;
}

double PlayerBars::spare() const { return heroRows[3] + toSp - spRow; }

void PlayerBars::update() {
  spRow = heroRows[Battle::standbyPlayer ? 3 : std::clamp(int(Battle::players.size()), 1, 3) - 1] + toSp;
  spBar->y = spRow - 6;
  spBox->y = spRow - 8;
  hitBox = {0, -overhead, heroesWide, spRow + toEdge + overhead};
  if (Battle::players.empty()) return;
  for (int i = 0; i < 4; ++i) {
    Slot& slot = slots[i];
    const Player* hero = heroAt(i);
    for (stage::Clip* part : std::initializer_list<stage::Clip*>{slot.hpBar, slot.mpBar, slot.limitBar, slot.section})
      part->visible = hero != nullptr;
    slot.stats->visible = hero && frame() == 1;  // not once the battle is won
    slot.icon->go(hero ? hero->playerNo : 5, false);
    slot.ready = hero && hero->limit >= 100;
    slot.hpBox->text.clear();
    slot.mpBox->text.clear();
    if (hero) show(slot, *hero);
  }
  spBox->text = text("word.sp") + " " + std::to_string(Battle::SP) + "/" + std::to_string(Battle::maxSP);
  spBar->show(Battle::maxSP ? int(std::floor(double(Battle::SP) / Battle::maxSP * 100)) : 1);
}

void PlayerBars::show(Slot& slot, const Player& hero) {
  slot.hpBar->show(hero.getHpPercent());
  slot.mpBar->show(hero.getMpPercent());
  slot.limitBar->show(hero.getLimitPercent());
  slot.hpBox->text = hero.getHp();
  slot.mpBox->text = hero.getMp();
  fit(*slot.hpBox, 76);
  fit(*slot.mpBox, 46);
  slot.hpBox->style.colour = hero.getHpPercent() <= 26 ? stage::rgb(0xffb4a4) : kit::text;
  static_cast<Head*>(slot.icon)->asleep = hero.dead;
}

void PlayerBars::draw(Canvas& canvas) const {
  kit::draw(canvas, "panel", hitBox);
  if (slots[3].section->visible)
    for (double left = 46; left < 252; left += 7) canvas.fill({left, 91, 4, 1.5}, stage::rgb(0x8f97d8, 0.6));
  canvas.picture(anim::mark("strip.sp"), Matrix::at(17, spRow - 9, 0.36, 0.36));
  for (int i = 0; i < int(Battle::players.size()); ++i)
    if (aimedAt(Battle::players[i])) drawAim(canvas, {8, heroRows[i] - 14, heroesWide - 16, 28});
  for (int i = 0; i < 4; ++i) {
    if (!slots[i].ready) continue;  // full limit gauges glow
    const double glow = 0.35 + 0.3 * std::sin(double(stage::ticks()) / 6 + i);
    canvas.fill({212, heroRows[i] - 8, 45, 16}, stage::rgb(0xffd667, std::round(glow * 12) / 12), 8);
  }
}

// ---------------------------------------------------------------- foes

namespace {

constexpr double foesWide = 145, foesHigh = 122, switchesTop = 89;

}  // namespace

FoeBars::FoeBars() : Clip("foeBars") {
  moveTo(home, 374);
  frames = 2;  // so that script() runs in every tick
  for (int i = 0; i < 5; ++i) {
    foeBar.push_back(&make<Gauge>("foeBar" + std::to_string(i), "foe", 108, 8));
    foeBar.back()->x = 25;
    foeBar.back()->show(Gauge::hidden);
  }
  auto style = kit::heading(16);
  style.align = stage::TextStyle::centre;
  waveBox = &make<kit::Label>("", style, "waveBox");
  waveBox->x = foesWide / 2;
  auto& switches = make<MiniOptions>();
  switches.moveTo(12, switchesTop);
  updateFoes();
  Options::save();  // at the start of every battle
}

void FoeBars::updateFoes() {
  for (std::size_t i = 0; i < foeBar.size(); ++i) {
    if (Options::noFoeHPbars) {
      foeBar[i]->show(Gauge::hidden);
    } else if (i < Battle::foes.size() && Battle::foes[i]) {
      const Foe& foe = *Battle::foes[i];
      const int least = foe.realHP > 0 ? 4 : 1;  // three pixels, so that nobody who still fights seems to be gone
      foeBar[i]->show(std::clamp(foe.getHpPercent(), least, 101));
    }
  }
  // The lowest bar is always just above the switches.
  const auto shown =
      std::count_if(foeBar.begin(), foeBar.end(), [](auto* bar) { return bar->frame() != Gauge::hidden; });
  const double apart = shown == 5 ? 11 : 13.5, first = switchesTop - apart * double(shown);
  for (std::size_t i = 0; i < foeBar.size(); ++i) foeBar[i]->y = first + double(i) * apart;
  top = first - 34;
  waveBox->y = top + 9;
  hitBox = {0, top, foesWide, foesHigh - top};
}

void FoeBars::giveWay(double listEnds) {
  goal = std::max(home, listEnds + 3);
  const double edge = stage::canvasWidth - stage::areaX;
  if (goal + foesWide > edge) goal = edge + 10;  // it doesn't fit beside the list: leave the screen completely
}

void FoeBars::script() { x = std::abs(goal - x) < 1 ? goal : x + (goal - x) / 3; }

void FoeBars::updateWave() {
  std::string wave = std::to_string(Battle::wave) + "/" + std::to_string(Battle::foeWaves.size());
  if (Global::endlessBattle) wave = std::to_string(Global::endlessBattleWave);
  waveBox->text = text("battle.wave", {wave});
}

void FoeBars::draw(Canvas& canvas) const {
  kit::draw(canvas, "panel", hitBox);
  for (std::size_t i = 0; i < foeBar.size(); ++i) {
    if (foeBar[i]->frame() == Gauge::hidden) continue;
    auto style = kit::number(11);
    if (i < Battle::foes.size() && aimedAt(Battle::foes[i])) {
      drawAim(canvas, {9, foeBar[i]->y - 2, foesWide - 18, 12});
      style.colour = kit::gold;
    }
    kit::write(canvas, 13, foeBar[i]->y - 4, std::to_string(i + 1), style);
  }
}
