// The waves of foes that a battle consists of: which kinds, how strong, and where they stand.
#pragma once
#include <string>
#include <utility>
#include <vector>

namespace battles {

// One foe of a wave. Its feet are at (x, y) on the battle stage.
struct Entry {
  std::string kind;
  int level = 1;
  double x = 0, y = 0;
  int scale = 0;             // percent; 0: the kind's own size
  std::vector<int> later{};  // levels in rounds 2 and 3 of the story, before Foe::levelUp() raises them
};
struct Wave {
  std::vector<Entry> foes;
};

// Makes a wave of kinds and levels, with places for up to five foes.
Wave wave(const std::vector<std::pair<std::string, int>>& foes);
const std::vector<Wave>& endlessMarathon();
Wave generateEndlessBattleWave(bool next);

}  // namespace battles
