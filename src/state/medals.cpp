#include "state/medals.h"

#include <algorithm>

#include "interface/medal_box.h"
#include "services/facade.h"
#include "stage/log.h"
#include "stage/store.h"
#include "state/debug.h"
#include "state/options.h"
#include "state/progress.h"
#include "state/wrapper.h"

using stage::Json;

namespace Medals {
namespace {

Json flags(bool Medal::*which) {
  Json all = Json::array();
  for (const Medal* medal : MEDALS) all.add(medal->*which);
  return all;
}

int faultsIn(const Json& record) {
  int faults = 0;
  auto expect = [&](bool fine) {
    if (!fine) ++faults;
  };
  auto expectNumber = [&](const Json& value, int least, int most) {
    const int number = value.whole();
    expect(value.isNull() || (value.isNumber() && value.number() == number && number >= least && number <= most));
  };
  auto expectFlag = [&](const Json& value) { expect(value.isNull() || value.isBool()); };
  for (auto* key : {"medals", "aces"}) {
    const Json& list = record[key];
    expect(list.isNull() || (list.isArray() && list.size() <= MEDALS.size()));
    for (const Json& one : list) expectFlag(one);
  }
  expectNumber(record["score"], 0, 1000000);
  expectNumber(record["title"], 1, 5);
  expectFlag(record["gallery"]);
  return faults;
}

void take(const Json& record) {
  const Json &medals = record["medals"], &aces = record["aces"];
  const bool whole = medals.isArray();
  MainMenu::gallery = whole && record["gallery"].truth();
  MainMenu::title = whole ? std::clamp(record["title"].whole(1), 1, 5) : 1;
  if (!whole) return;
  for (std::size_t i = 0; i < MEDALS.size(); ++i) {
    MEDALS[i]->unlocked |= medals.at(i).truth();
    if (!aces.isNull()) MEDALS[i]->aced = aces.at(i).truth();
  }
  SaveData::endlessBattlesScore = std::max(0, record["score"].whole());
}

// Merges in what another running copy of the game has stored since.
void learnFromStore() {
  if (!Options::enableStores) return;
  const Json there = stage::readStore("VDR4misc")["savedata"];
  for (std::size_t i = 0; i < MEDALS.size(); ++i) {
    MEDALS[i]->unlocked |= there["medals"].at(i).truth();
    MEDALS[i]->aced |= there["aces"].at(i).truth();
  }
  MainMenu::gallery |= there["gallery"].truth();
  SaveData::endlessBattlesScore = std::max(SaveData::endlessBattlesScore, there["score"].whole());
}

void write() {
  Json now = record();
  Wrapper::sendSave("medals", now);
  VerifyTool::saveDataToService("misc", now);
  if (Options::enableStores) stage::writeStore("VDR4misc", Json::object({{"savedata", std::move(now)}}));
}

}  // namespace

void unlock(std::string_view id) {
  Medal* medal = Debug::trailerMode ? nullptr : find(id);
  if (!medal) return;
  bool changed = false;
  if ((medal->epic || medal->acable) && !medal->aced && isAce()) {
    medal->aced = true;
    changed = true;
  }
  if (!medal->unlocked && !(medal->epic && Options::cheatsOn())) {
    medal->unlocked = true;
    changed = true;
    Wrapper::sendMessage("unlockMedal", {medal->id});
    current = medal;
    MedalBox::announce();
  }
  if (changed) saveMisc();
}

bool isAce() { return !Options::cheatsOn() && Options::difficulty == Options::EPIC && Options::allChallenges(); }

int countMedals() {
  return int(std::count_if(MEDALS.begin(), MEDALS.end(), [](const Medal* medal) { return medal->unlocked; }));
}

void resetMedals() {
  learnFromStore();
  for (Medal* medal : MEDALS) medal->unlocked = medal->aced = false;
  write();
}

Json record() {
  return Json::object({{"medals", sendMedals()},
                       {"aces", flags(&Medal::aced)},
                       {"gallery", MainMenu::gallery},
                       {"score", SaveData::endlessBattlesScore},
                       {"title", MainMenu::title}});
}

Json sendMedals() { return flags(&Medal::unlocked); }

void saveMisc() {
  learnFromStore();
  write();
}

void loadMisc() {
  Json record = stage::readStore("VDR4misc")["savedata"];
  if (int faults = faultsIn(record)) stage::log("the stored medals had ", faults, " wrong values; they were put right");
  take(record);
}

bool loadMisc(const Json& record) {
  if (!record["medals"].isArray() || faultsIn(record)) return false;
  learnFromStore();
  take(record);
  write();
  return true;
}

void addFrom(const Json& save) {
  for (std::size_t i = 0; i < MEDALS.size(); ++i) MEDALS[i]->unlocked |= save["medals"].at(i).truth();
  SaveData::endlessBattlesScore = std::max(SaveData::endlessBattlesScore, save["score"].whole());
  saveMisc();
}

}  // namespace Medals
