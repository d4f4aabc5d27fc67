#include "battle/battles.h"

#include <algorithm>

#include "battle/player.h"
#include "data/foe_kinds.h"
#include "stage/chance.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/progress.h"

namespace battles {

// There is room to run between the foes. None of four or five stands right behind another, whose statuses would hide
// its face.
Wave wave(const std::vector<std::pair<std::string, int>>& foes) {
  static constexpr double places[5][5][2] = {{{575, 285}},
                                             {{490, 250}, {620, 345}},
                                             {{665, 275}, {448, 215}, {530, 345}},
                                             {{465, 222}, {638, 212}, {542, 348}, {718, 345}},
                                             {{602, 250}, {436, 212}, {492, 348}, {752, 212}, {708, 348}}};
  Wave made;
  const std::size_t count = std::min<std::size_t>(5, foes.size());
  for (std::size_t i = 0; i < count; ++i) {
    auto& place = places[count - 1][i];
    made.foes.push_back({foes[i].first, foes[i].second, place[0], place[1], 0});
  }
  return made;
}

const std::vector<Wave>& endlessMarathon() {
  static const std::vector<Wave> waves{Wave{}};
  return waves;
}

// More and stronger foes with every wave; every fifth has a much stronger leader. Foe::init() raises the levels.
Wave generateEndlessBattleWave(bool next) {
  const int beaten = Global::endlessBattleWave;
  if (next) {
    // An endless battle is never won, so the score has to be saved here.
    if (beaten > SaveData::endlessBattlesScore) {
      SaveData::endlessBattlesScore = beaten;
      Medals::saveMisc();
    }
    for (const char* medal : {"endlessbattles1", "endlessbattles2", "endlessbattles3"})
      if (const Medal* won = Medals::find(medal); won && beaten >= won->value) Medals::unlock(medal);
    ++Global::endlessBattleWave;
  }
  auto drawn = [](double least, double most) {
    std::vector<const FoeKind*> fitting;
    for (const FoeKind* kind : Foes::FOES)
      if (kind->medals.empty() && kind->victory.empty() && !kind->immortal && kind->stats[Stats::HP] >= least &&
          kind->stats[Stats::HP] <= most)
        fitting.push_back(kind);
    return std::string(fitting[stage::rules.below(int(fitting.size()))]->name.text());
  };
  // Foe::init() adds the party's average level: begin 3 below it, but not below 1.
  const int level = std::max(-3, 1 - int(Players::getAverageLevel()));
  std::vector<std::pair<std::string, int>> foes;
  if (beaten % 5 == 4) foes.emplace_back(drawn(400, 450 + 60 * beaten), level);
  const std::size_t count = std::size_t(std::min(5, 2 + beaten / 4));
  while (foes.size() < count) foes.emplace_back(drawn(0, 90 + 8 * beaten), level);
  return wave(foes);
}

}  // namespace battles
