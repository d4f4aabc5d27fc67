// The waves of foes that a battle consists of: which kinds, how strong, and where they stand.
#pragma once
#include <string>
#include <utility>
#include <vector>

namespace battles {

// Who stands where. Feet at (x, y) on the battle stage.
struct Entry {
  std::string kind;
  int level = 1;
  double x = 0, y = 0;
  int scale = 0;             // percent; 0: the kind's own size
  std::vector<int> later{};  // its levels in the second and third round of the story, which lift all foes
};
struct Wave {
  std::vector<Entry> foes;
};

// Places for the foes of a wave: where five, or fewer, stand well.
Wave wave(const std::vector<std::pair<std::string, int>>& foes);
const std::vector<Wave>& endlessMarathon();
Wave generateEndlessBattleWave(bool next);

}  // namespace battles
