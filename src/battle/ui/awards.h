// What a victory has brought. It is handed out at once; the panel slides in, counts it up and shows who has come
// further, and its button leaves the battle.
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
  std::array<int, 4> level{};  // before
  double high = 0, homeX = 0;
  int drops = 0;
};
