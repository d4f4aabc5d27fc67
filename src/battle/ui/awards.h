// The panel that shows the rewards of a victory. They are paid at once; it slides in, counts them up, and has the
// button that leaves the battle.
#pragma once
#include <array>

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
  std::array<Slot, 4> slots;
  kit::Label *expBox, *goldBox, *apBox, *cont;
  kit::Button* done;
  stage::Clip *stars, *fader;
  double k = 0;                // the part that has been counted up, 0 to 1
  Rewards::Progress a{};       // experience before and after
  std::array<int, 4> level{};  // as shown: the old one until its bar is full
  double foot = 0;             // the panel's lower edge
  int drops = 0;

  // Show the sums and a hero's experience when this part is counted up.
  void write(double part);
  void addExp(int slot, double part);
};
