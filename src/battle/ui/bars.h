// What is left of everybody: the heroes' bars with the party's summon points, and the foes' bars below the number of
// the wave, with four switches. Both panels are as high as there is somebody to show.
#pragma once
#include <string>
#include <vector>

#include "interface/panels.h"
#include "stage/clip.h"

class Player;

// A bar whose frame is what it shows: frame 1 empty, 101 full, 106 not there. It runs after its value, and what was
// just lost stays to be seen for a moment.
class Gauge : public stage::Clip {
 public:
  static constexpr int hidden = 106;
  Gauge(std::string name, std::string kind, double width, double height);
  void show(int frame);
  void draw(stage::Canvas& canvas) const override;

 private:
  double seen() const;
  std::string kind;
  double from = 0;  // where it was when it last changed, and when that was
  long since = -1000;
};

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
  // Lists that reach further than to here, on the menu, push it aside.
  void giveWay(double listEnds);
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  static constexpr double home = 552;
  std::vector<Gauge*> foeBar;
  kit::Label* waveBox;
  double goal = home, top = 0;
};
