#include <algorithm>

#include "battle/battle.h"
#include "data/foe_kinds.h"
#include "shell/game.h"
#include "stage/chance.h"

namespace battles {

// Two rows that leave room to run between them. The middle places are taken first.
Wave wave(const std::vector<std::pair<std::string, int>>& foes) {
  static constexpr double places[5][2] = {{480, 215}, {610, 225}, {500, 335}, {640, 340}, {560, 275}};
  static constexpr int order[6][5] = {{}, {4}, {0, 2}, {0, 2, 4}, {0, 1, 2, 3}, {0, 1, 2, 3, 4}};
  Wave made;
  std::size_t count = std::min<std::size_t>(5, foes.size());
  for (std::size_t i = 0; i < count; ++i) {
    auto& place = places[order[count][i]];
    made.foes.push_back({foes[i].first, foes[i].second, place[0], place[1], 0});
  }
  return made;
}

const std::vector<Wave>& endlessMarathon() {
  static const std::vector<Wave> waves{Wave{}};
  return waves;
}

Wave generateEndlessBattleWave(bool next) {
  if (next) ++Global::endlessBattleWave;
  std::vector<std::pair<std::string, int>> foes;
  int count = std::min(5, 2 + Global::endlessBattleWave / 3);
  while (int(foes.size()) < count) {
    const FoeKind* kind = Foes::FOES[stage::rules.below(int(Foes::FOES.size()))];
    if (kind->medals.empty() && kind->victory.empty() && !kind->immortal)
      foes.emplace_back(kind->name.text(), 0);
  }
  return wave(foes);
}

}  // namespace battles
