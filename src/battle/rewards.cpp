/*
 * Adds a battle's pooled ability points, gold, experience and drops to the heroes and the party's
 * stock in a single call, then hands back how far each earner advanced.
 */
#include "battle/rewards.h"

#include <algorithm>

#include "battle/battle.h"
#include "battle/player.h"
#include "data/items.h"
#include "state/options.h"
#include "state/progress.h"

Rewards::Progress Rewards::pay() {
  std::array<Player*, 4> heroes{};
  std::copy(Battle::players.begin(), Battle::players.end(), heroes.begin());
  heroes[3] = Battle::standbyPlayer;
  auto earns = [](const Player* hero) { return hero && (!hero->dead || Options::evenAwards); };

  int sharing = 4;  // the shares of the fallen go to the living
  for (Player* hero : heroes) {
    if (!hero) continue;
    hero->AP += Battle::abilityPool;
    if (!earns(hero)) --sharing;
  }
  SaveData::money = int(std::min<long long>((long long)SaveData::money + Battle::goldPool, SaveData::moneyMax));
  // Each earner is paid the whole pool, so the fallen enlarge it: with one of four down, 300
  // becomes 300 * 4 / 3 = 400. An empty slot still counts as a share.
  if (sharing > 0) Battle::experiencePool = whole(Battle::experiencePool * 4.0 / sharing);

  Progress progress{};
  for (int i = 0; i < 4; ++i)
    if (earns(heroes[i])) progress[i] = heroes[i]->addExp(Battle::experiencePool);
  for (std::size_t i = 0; i < std::min<std::size_t>(24, Battle::dropPool.size()); ++i)
    Battle::dropPool[i].first->quantity += Battle::dropPool[i].second;
  return progress;
}
