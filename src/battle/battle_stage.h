// The stage of a battle: background, bodies and spell effects. Its pump, asked once a tick, lets the battle take its
// next step when nobody is busy.
#pragma once
#include <vector>

#include "stage/clip.h"

class SpellMC;
class TargetMC;

class BattleStage : public stage::Clip {
 public:
  BattleStage() : Clip("battleStage") {}

  std::vector<stage::Link<TargetMC>> targetMCs;
  std::vector<stage::Link<SpellMC>> spellMCs;

  // How many are busy; 0 has let the battle go on.
  int checkBusy();

 private:
  int waited = 0;  // ticks; whoever holds the battle for too long is named in the log
};
