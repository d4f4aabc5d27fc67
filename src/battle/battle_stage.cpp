#include "battle/battle_stage.h"

#include "battle/battle.h"
#include "battle/spell_mc.h"
#include "battle/target_mc.h"
#include "battle/ui/battle_menu.h"
#include "stage/log.h"
#include "stage/stage.h"

int BattleStage::checkBusy() {
  if (targetMCs.empty()) return 0;  // nobody has entered yet
  int count = 0;
  const stage::Clip* who = nullptr;
  for (auto& clip : targetMCs)
    if (clip && clip->busy) {
      ++count;
      who = clip.get();
    }
  for (auto& clip : spellMCs)
    if (clip && clip->busy) {
      ++count;
      who = clip.get();
    }
  if (Battle::menu && Battle::menu->speaking()) return ++count;  // the player reads
  waited = count ? waited + 1 : 0;
  if (waited == 30 * stage::ticksPerSecond)
    stage::log("the battle waits for ", who->name, ", frame ", who->frame(), " of \"",
               dynamic_cast<const TargetMC*>(who) ? static_cast<const TargetMC*>(who)->lastAnim : "", "\"");
  if (count == 0) Battle::runBattle();
  return count;
}
