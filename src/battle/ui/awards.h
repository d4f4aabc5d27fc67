// The panel that shows the rewards of a victory. They are paid at once; it slides in, counts them up, and has the
// button that leaves the battle.
#pragma once
#include <array>
#include <string>

#include "battle/rewards.h"
#include "interface/panels.h"
#include "stage/clip.h"

class AwardDisplay : public stage::Clip {
 public:
  AwardDisplay();
  void popIn();
  void init();  // pays
  void inc();   // one step of counting up
  void listen();
  void draw(stage::Canvas& canvas) const override;

 private:
  struct Slot {
    stage::Clip *icon, *expBar, *gainBar, *lvl;
  };
  void addExp(int slot, double part);
  void write(double part);
  std::array<Slot, 4> slots;
  kit::Label *expBox, *goldBox, *apBox, *cont;
  kit::Button* done;
  stage::Clip *stars, *fader;
  double k = 0;
  Rewards::Progress a{};
  std::array<int, 4> level{};  // as shown: the old one until its bar is full
  double high = 0, homeX = 0;
  int drops = 0;
};
