// The battle stage: background, bodies and spell effects. checkBusy() is called once a tick and drives the battle.
#pragma once
#include <memory>
#include <vector>

#include "stage/clip.h"

class SpellMC;
class TargetMC;

class BattleStage : public stage::Clip {
 public:
  BattleStage() : Clip("battleStage") {}

  std::vector<stage::Link<TargetMC>> targetMCs;
  std::vector<stage::Link<SpellMC>> spellMCs;
  // The ScreenLook of the field that the party has left: kept here, it needn't be painted anew after the battle.
  std::shared_ptr<const void> field;

  // The number of busy clips. If there is none, calls Battle::runBattle().
  int checkBusy();

 private:
  int waited = 0;  // ticks since the battle last went on; after 30 seconds the busy clip is logged
};
