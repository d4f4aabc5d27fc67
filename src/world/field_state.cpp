#include "world/field_state.h"

#include "state/options.h"
#include "world/map_data.h"

int FieldState::mark(const Marks& marks, int screen, int number) {
  auto there = marks.find(screen);
  if (there == marks.end()) return 0;
  auto found = there->second.find(number);
  return found == there->second.end() ? 0 : found->second;
}

bool FieldState::on(int switchId) {
  auto found = switchData.find(switchId);
  return found != switchData.end() && found->second;
}

void FieldState::newGame() {
  for (Marks* marks :
       {&chestData, &keyData, &torchData, &rockData, &bushData, &ladderData, &foeData, &sceneData, &feltWalls})
    marks->clear();
  blockData.clear();
  blockDataLoad.clear();
  switchData.clear();
  warpData = {true};
  mapVisits = {};
  mapVisits[6][1] = true;  // where Vuza lives
  inCave = false;
  MapData::initMapVars();
}

void FieldState::respawnFoes() {
  constexpr int endlessRoom = 120, bossRoom = 122;  // in these rooms foes return even with noGrinding
  for (auto& [screen, foes] : foeData)
    if (!Options::noGrinding || screen == endlessRoom || screen == bossRoom)
      std::erase_if(foes, [](auto& foe) { return foe.second == BEATEN_FOR_NOW; });
}
