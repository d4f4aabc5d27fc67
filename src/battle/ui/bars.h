// The two panels with bars: the heroes' with the party's summon points, and the foes' with the number of the wave and
// four switches. Their height follows the number of combatants.
#pragma once
#include <string>
#include <vector>

#include "interface/panels.h"
#include "stage/clip.h"

class Player;

// A bar that shows its frame: 1 is empty, 101 full, 106 hidden. It glides to a new value and shows a loss for a moment.
class Gauge : public stage::Clip {
 public:
  static constexpr int hidden = 106;
  Gauge(std::string name, std::string kind, double width, double height);
  void show(int frame);
  void draw(stage::Canvas& canvas) const override;

 private:
  double seen() const;
  std::string kind;
  double from = 0;  // the frame shown when the value last changed, and the tick of that
  long since = -1000;
};

// Who stands in this row of a panel: 0 to 2 the fighting heroes, 3 the standby one. Null if nobody does.
Player* heroAt(int row);

class PlayerBars : public stage::Clip {
 public:
  PlayerBars();
  void update();
  // How much lower it can stand than with four heroes.
  double spare() const;
  void draw(stage::Canvas& canvas) const override;

 private:
  struct Slot {
    Gauge *hpBar, *mpBar, *limitBar;
    kit::Label *hpBox, *mpBox;
    stage::Clip *icon, *section, *stats;
    bool ready = false;  // the limit gauge is full
  };
  static void show(Slot& slot, const Player& hero);
  std::vector<Slot> slots;
  double spRow;  // the middle of the summon points, below the last hero
  Gauge* spBar;
  kit::Label* spBox;
};

class FoeBars : public stage::Clip {
 public:
  FoeBars();
  void updateFoes();
  void updateWave();
  // Moves it aside for a list that reaches to this x of the menu.
  void giveWay(double listEnds);
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  static constexpr double home = 552;
  std::vector<Gauge*> foeBar;
  kit::Label* waveBox;
  double goal = home, top = 0;
};
