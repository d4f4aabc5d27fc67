// The pages about one hero: skills, statistics, equipment. First a bar of heads stands over the menu's button; whoever
// is chosen there gets his page, and the bar stays to change to somebody else.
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
  // Opens this page at once for somebody: "equips", "stats", "skills".
  static void open(MapMenu& menu, const std::string& page, Player& hero);

 protected:
  Player& hero() const;
  virtual void show() = 0;

 private:
  HeroBar* playerSelect;
};

// Who somebody is, and what he is capable of with what he wears.
class HeroPanel : public kit::Panel {
 public:
  HeroPanel();
  void display(const Player& hero);
  // What each statistic would gain or lose, by Stats::Id. Empty: nothing changes.
  std::array<std::string, 8> comparison;
  bool comparing = false;  // keeps room for it
  bool growth = false;     // experience and skill points, too
  const Player* hero = nullptr;
  void draw(stage::Canvas& canvas) const override;
};

// The hero himself, on a round stand, in what he wears.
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
