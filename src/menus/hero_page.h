// Base of the pages about one hero: skills, statistics, equipment. At first a page shows only a bar of heads above the
// menu's button. Choosing a head shows that hero; the bar stays, to change to another one.
#pragma once
#include <array>
#include <string>

#include "anim/figure.h"
#include "interface/symbols.h"
#include "menus/menu_page.h"

class HeroPage;
class Player;

// Heroes outside the party are faint, and can't be chosen.
class HeroBar : public stage::Clip {
 public:
  HeroBar(HeroPage& page, double x);
  int chosen = 0;
  void draw(stage::Canvas& canvas) const override;
};

class HeroPage : public MenuPage {
 public:
  // `bar`: where the bar of heads begins.
  HeroPage(MapMenu& menu, double bar);
  void selectPlayer(Player& hero);
  // Opens the page "equips", "stats" or "skills" with this hero chosen. `goBack`: see MenuPage.
  static void open(MapMenu& menu, const std::string& page, Player& hero, std::function<void()> goBack);

 protected:
  Player& hero() const;
  virtual void show() = 0;

 private:
  HeroBar* playerSelect;
};

// A hero's portrait, level, statistics and resistances, as changed by equipment.
class HeroPanel : public kit::Panel {
 public:
  HeroPanel();
  void display(const Player& hero);
  void draw(stage::Canvas& canvas) const override;

  const Player* hero = nullptr;
  // What each statistic would gain or lose, by Stats::Id. Empty: nothing changes.
  std::array<std::string, 8> comparison;
  bool comparing = false;  // leaves room for `comparison`
  bool growth = false;     // shows experience and ability points, too

 private:
  std::array<Resistance*, Element::COUNT> elements;
  std::array<Resistance*, Status::RESISTANCE.size()> statuses;
};

// The hero's figure on a round stand, with the current equipment.
class HeroFigure : public stage::Clip {
 public:
  explicit HeroFigure(anim::Figure figure, double size = 1) : Clip("graphic"), figure(std::move(figure)), size(size) {
    touchable = false;
  }
  anim::Figure figure;
  void draw(stage::Canvas& canvas) const override;
  static void drawStand(stage::Canvas& canvas);

 private:
  double size;
};
