#include "battle/ui/awards.h"

#include <algorithm>
#include <cmath>

#include "anim/icon_art.h"
#include "battle/battle.h"
#include "battle/player.h"
#include "battle/ui/bars.h"
#include "interface/gui.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/bgm.h"
#include "state/game.h"

using stage::Canvas;
using stage::Matrix;

namespace {

constexpr double wide = 326, firstRow = 73, rowHeight = 33, totals = 206, dropsTop = 252;
constexpr double totalWide = 96;
constexpr int columns = 6, mostDrops = 24;

// With fewer than four heroes the panel begins lower, and its rows with it.
double panelTop() { return rowHeight * std::clamp(4.0 - double(Game::party.size()), 0.0, 3.0); }

class Head : public stage::Clip {
 public:
  explicit Head(std::string name) : Clip(std::move(name)) {
    frames = 5;
    stop();
  }
  void draw(Canvas& canvas) const override {
    if (frame() == 5) return;
    kit::draw(canvas, "portrait", {0, 0, 32, 28});
    drawHead(canvas, frame(), 0, -2.5, 32);
  }
};

// The experience from before or, drawn after it, what was gained. Frame 1 is empty, 101 full.
class ExpBar : public stage::Clip {
 public:
  ExpBar(std::string name, bool gain) : Clip(std::move(name)), gain(gain) {
    frames = 101;
    stop();
  }
  const bool gain;
  void draw(Canvas& canvas) const override {
    const stage::Box box{0, 0, 172, 13};
    if (!gain) return kit::Bar::drawBar(canvas, "exp", box, (frame() - 1) / 100.0);
    auto* base = dynamic_cast<const ExpBar*>(parent()->find(name.substr(0, name.size() - 1)));
    const double from = 1.5 + (base ? base->frame() - 1 : 0) / 100.0 * (box.width - 3);
    if (frame() <= (base ? base->frame() : 0)) return;
    canvas.pushClip({from, 0, box.width - from, box.height});
    kit::Bar::drawBar(canvas, "limit", box, (frame() - 1) / 100.0);
    canvas.pop();
  }
};

class LevelUp : public stage::Clip {
 public:
  explicit LevelUp(std::string name) : Clip(std::move(name)) {
    frames = 17;
    stop();
  }
  void script() override {
    if (frame() == 2) stage::playSound("lvlup");
    if (frame() == frames) stop();
  }
  void draw(Canvas& canvas) const override {
    if (frame() < 2) return;
    const double age = frame() - 2, size = age < 5 ? 0.3 + 0.2 * age : std::max(1.0, 1.3 - (age - 5) * 0.06);
    auto style = kit::heading(17);
    style.align = stage::TextStyle::centre;
    style.colour = stage::rgb(0xffe680);
    canvas.push(Matrix::at(0, 0, size, size));
    kit::write(canvas, 0, -style.size * 0.65, text("battle.levelUp"), style);
    canvas.pop();
  }
};

// The rating: one to four stars, by frame.
class Stars : public stage::Clip {
 public:
  Stars() : Clip("stars") {
    frames = 4;
    stop();
  }
  int age = 0;
  void draw(Canvas& canvas) const override {
    static const auto star = anim::mark("button-skills");
    for (int i = 0; i < 4; ++i) {
      const double x = (i - 1.5) * 42, y = i == 0 || i == 3 ? 3 : 0;
      canvas.picture(star, Matrix::at(x - 19, y - 19, 0.76, 0.76), {0.55f, 0.86f, stage::rgb(0x1c1a38)});
      // Each drops into its place, one after the other.
      const double since = age - 6 * i;
      if (i >= frame() || since <= 0) continue;
      const double size = std::max(0.76, 1.9 - since * 0.19);
      canvas.picture(star, Matrix::at(x - 25 * size, y - 25 * size, size, size), {float(std::min(1.0, since / 4))});
    }
  }
};

// The panel's timeline: it slides in, counts up, and then shows its button.
class AwardFader : public stage::Clip {
 public:
  explicit AwardFader(AwardDisplay& panel) : Clip("fader"), panel(panel) {
    frames = 79;
    label("popin", 2);
    stop();
  }
  void script() override {
    const int now = frame();
    if (now == 1) {
      stop();
      for (const char* hidden : {"done", "cont"}) panel.find(hidden)->visible = false;
      home = panel.x;
    }
    if (now == 3) {
      panel.x = home + 340;
      panel.visible = true;
    }
    if (now == 4) BGM::play(BGM::VICTORY);
    // Moves the foes' bars down, out of the way.
    if (now <= 24) panel.parent()->find("foeBars")->y += 1.2 * now;
    if (now >= 4 && now <= 24) panel.x += (home - panel.x) / 3;
    if (now == 25) panel.x = home;
    if (now >= 20) static_cast<Stars*>(panel.find("stars"))->age = now - 20;
    if (now >= 28 && now <= 77) panel.inc();
    if (now == 78) {
      for (const char* shown : {"done", "cont"}) panel.find(shown)->visible = true;
      panel.listen();
    }
    if (now == 79) stop();
  }

 private:
  AwardDisplay& panel;
  double home = 0;
};

}  // namespace

AwardDisplay::AwardDisplay() : Clip("awardDisplay") {
  x = 386;  // beside the notice of a medal
  visible = false;
  stars = &make<Stars>();
  stars->moveTo(wide / 2, panelTop() + 42);
  for (int i = 0; i < 4; ++i) {
    const std::string p = std::to_string(i);
    Slot& slot = slots[i];
    slot.icon = &make<Head>("icon" + p);
    slot.expBar = &make<ExpBar>("expBar" + p, false);
    slot.gainBar = &make<ExpBar>("expBar" + p + "2", true);
    slot.lvl = &make<LevelUp>("lvl" + p);
    const double row = panelTop() + firstRow + rowHeight * i;
    slot.icon->moveTo(15, row);
    for (stage::Clip* bar : {slot.expBar, slot.gainBar}) bar->moveTo(56, row + 8);
    slot.lvl->moveTo(142, row + 14);
  }
  auto box = [this](const char* name, int place) {
    auto style = kit::number(14);
    style.align = stage::TextStyle::centre;
    auto& label = make<kit::Label>("", style, name);
    label.moveTo(62 + 101 * place, totals + 5);
    return &label;
  };
  expBox = box("expBox", 0);
  goldBox = box("goldBox", 1);
  apBox = box("apBox", 2);
  done = &make<kit::Button>(112, 36, text("battle.done"), "gold");
  done->name = "done";
  done->x = wide - 126;
  done->textSize = 16;
  done->onUse = [this] {
    done->visible = cont->visible = false;
    Battle::exit();
  };
  auto style = kit::caption(12);
  style.width = 176;
  cont = &make<kit::Label>(text("battle.continue"), style, "cont");
  cont->x = 18;
  fader = &make<AwardFader>(*this);
}

// From now on a press anywhere works like the button.
void AwardDisplay::listen() {
  const stage::Point corner = fromCanvas({0, 0});
  hitBox = {corner.x, corner.y, stage::canvasWidth, stage::canvasHeight};
  hand = false;
  onPress = [this] {
    if (done->visible) done->onUse();
  };
}

void AwardDisplay::popIn() { fader->go("popin"); }

void AwardDisplay::init() {
  stars->go(Battle::rating, false);
  for (int i = 0; i < 4; ++i) level[i] = heroAt(i) ? int(heroAt(i)->level) : 0;
  a = Rewards::pay();
  for (int i = 0; i < 4; ++i) addExp(i, 0);
  write(1);  // the whole sums, to find the text size at which they fit
  for (kit::Label* box : {expBox, goldBox, apBox})
    if (double width = stage::measureText(box->text, box->style).width; width > totalWide - 8) {
      box->style.size *= (totalWide - 8) / width;
      box->y = totals + 14 - box->style.size * 0.65;
    }
  write(0);
  std::vector<Icon*> icons;
  for (auto& [item, count] : Battle::dropPool) {
    if (icons.size() == mostDrops) break;
    icons.push_back(&GUI::createIcon(*this, item, {}, {.mode = Icon::DROP, .number = count}));
  }
  drops = int(icons.size());
  GUI::createIconMatrix(icons, columns, 10, dropsTop);
  const int rows = (drops + columns - 1) / columns;
  const double buttonTop = drops ? dropsTop + 51 * rows + 4 : totals + 38;
  done->y = buttonTop;
  cont->y = buttonTop + 8;
  foot = buttonTop + 50;
  y = std::round((500 - foot - panelTop()) / 2);
  hitBox = {0, panelTop(), wide, foot - panelTop()};
}

void AwardDisplay::write(double part) {
  auto counted = [&](int all) { return GUI::formatSum(int(std::floor(all * part + 1e-9))); };
  expBox->text = "+" + counted(Battle::experiencePool) + " " + text("word.exp");
  goldBox->text = text("word.gold") + " " + counted(Battle::goldPool);
  apBox->text = counted(Battle::abilityPool) + " " + text("word.ap");
}

void AwardDisplay::inc() {
  k += 0.02;
  write(k);
  for (int i = 0; i < 4; ++i) addExp(i, k);
}

void AwardDisplay::addExp(int i, double part) {
  const Slot& slot = slots[i];
  const Player* hero = heroAt(i);
  slot.icon->go(hero ? hero->playerNo : 5, false);
  slot.expBar->visible = slot.gainBar->visible = hero != nullptr;
  if (!hero) return;
  const auto [before, after] = a[i];
  if (after == 0) {  // the hero has fallen and earned nothing
    slot.icon->tint.alpha = 0.55f;
    slot.expBar->go(std::clamp(hero->getExpPercent(), 1, 100), false);
    slot.gainBar->visible = false;
    return;
  }
  const int now = int(std::ceil(before + (after - before) * part - 1e-9));
  slot.gainBar->go(std::clamp(now, 1, 101), false);
  slot.expBar->go(std::clamp(before, 1, 100), false);
  if (part < 1 || after < 101) return;
  slot.expBar->go(100, false);
  if (slot.lvl->frame() == 1) slot.lvl->go(2);
  level[i] = int(hero->level);
}

void AwardDisplay::draw(Canvas& canvas) const {
  const double top = panelTop();
  kit::draw(canvas, "panel", {0, top, wide, foot - top});
  kit::drawRibbon(canvas, wide / 2, top - 14, text("battle.victory"), 19);
  auto style = kit::number(12);
  for (int i = 0; i < 4; ++i)
    if (heroAt(i))
      kit::write(canvas, 238, top + firstRow + rowHeight * i + 6, text("word.level") + " " + std::to_string(level[i]),
                 style);
  for (int i = 0; i < 3; ++i) kit::draw(canvas, "well", {14 + 101.0 * i, totals, totalWide, 28});
  if (drops) kit::write(canvas, 14, dropsTop - 19, text("battle.drops"), kit::caption(12));
}
