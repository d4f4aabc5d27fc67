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
  const stage::Clip* last = nullptr;
  auto countBusy = [&](const auto& clips) {
    for (auto& clip : clips)
      if (clip && clip->busy) {
        ++count;
        last = clip.get();
      }
  };
  countBusy(targetMCs);
  countBusy(spellMCs);
  if (Battle::menu && Battle::menu->speaking()) return count + 1;  // the player reads
  waited = count ? waited + 1 : 0;
  if (waited == 30 * stage::ticksPerSecond) {
    const auto* body = dynamic_cast<const TargetMC*>(last);
    stage::log("the battle waits for ", last->name, ", frame ", last->frame(), " of \"", body ? body->lastAnim : "",
               "\"");
  }
  if (count == 0) Battle::runBattle();
  return count;
}
