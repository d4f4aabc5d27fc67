// Old saves keep their meaning. old_save.json never changes: it holds a save of an early version, what that contains by
// name, and the order of the lists on which saves depend. A later format of saves gets a file of its own.
#include <gtest/gtest.h>

#include "battle/battle.h"
#include "battle/player.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/spells.h"
#include "save/save_data.h"
#include "stage/store.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "world/field_state.h"
#include "world/map_menu.h"
#include "world/npcs.h"

using stage::Json;

namespace {

template <class Things, class Tell>
Json byName(const Things& things, Tell tell) {
  Json all = Json::object();
  for (auto& thing : things)
    if (thing) all.set(thing->key, tell(*thing));
  return all;
}

Json marks(const std::map<int, std::map<int, int>>& live) {
  Json all = Json::object();
  for (auto& [screen, things] : live)
    for (auto& [number, mark] : things) all.set(std::to_string(screen) + "/" + std::to_string(number), mark);
  return all;
}

template <class Flags>
Json set(const Flags& flags) {
  Json all = Json::array();
  for (std::size_t i = 0; i < flags.size(); ++i)
    if (flags[i]) all.add(int(i));
  return all;
}

// The present game by the names of things, independent of the format of saves.
Json meaning() {
  Json heroes = Json::object(), events = Json::object(), cheats = Json::object(), people = Json::object();
  for (Player* hero : Game::party) {
    Json worn = Json::array(), skills = Json::array(), bonus = Json::array();
    for (Equip* piece : hero->worn()) worn.add(piece ? piece->key : "");
    for (auto* list : {&hero->skillsSub, &hero->skillsLimit})
      for (Spell* skill : *list)
        if (skill) skills.add(skill->key);
    for (auto stat : {Stats::HP, Stats::ATTACK, Stats::MAGIC_ATTACK, Stats::DEFENCE, Stats::MAGIC_DEFENCE,
                      Stats::ACCURACY, Stats::EVADE})
      bonus.add(hero->bonus[stat]);
    heroes.set(Heroes::record(hero->playerNo).name, Json::object({{"level", hero->level},
                                                                  {"EXP", hero->EXP},
                                                                  {"AP", hero->AP},
                                                                  {"limit", hero->limit},
                                                                  {"bonus", bonus},
                                                                  {"worn", worn},
                                                                  {"skills", skills}}));
  }
  for (auto& event : Events::ALL_EVENTS) events.set(event.name, event.quantity);
  for (auto& one : Options::cheats()) cheats.set(one.key, *one.flag);
  for (auto& one : NPCs::ALL_NPCS) people.set(one.key, Json::array({one.flag, one.flag2}));
  Json visits = Json::array();
  for (auto& row : FieldState::mapVisits) visits.add(set(row));
  Json switches = Json::object();
  for (auto& [number, on] : FieldState::switchData) switches.set(std::to_string(number), on);
  using namespace SaveData;
  return Json::object(
      {{"heroes", heroes},
       {"items", byName(Items::ALL_ITEMS,
                        [](Item& item) {
                          return Json::array({item.quantity, item.purchased});
                        })},
       {"equipment", byName(Equips::ALL_EQUIPS,
                            [](Equip& one) {
                              return Json::array({one.level, one.owned, one.uses});
                            })},
       {"skills", byName(Spells::ALL_SPELLS,
                         [](Spell& one) {
                           return Json::array({one.level, one.owned, one.uses});
                         })},
       {"events", events},
       {"cheats", cheats},
       {"people", people},
       {"field", Json::object({{"place", Json(Game::tempSave)},
                               {"chests", marks(FieldState::chestData)},
                               {"keys", marks(FieldState::keyData)},
                               {"torches", marks(FieldState::torchData)},
                               {"rocks", marks(FieldState::rockData)},
                               {"bushes", marks(FieldState::bushData)},
                               {"ladders", marks(FieldState::ladderData)},
                               {"foes", marks(FieldState::foeData)},
                               {"scenes", marks(FieldState::sceneData)},
                               {"warps", set(FieldState::warpData)},
                               {"switches", switches},
                               {"visits", visits},
                               {"cave", FieldState::inCave},
                               {"tips", set(MapMenu::tipCompleteFlag)}})},
       {"counts", Json::object({{"chests", chestsOpened},
                                {"secrets", secretsFound},
                                {"steps", stepsWalked},
                                {"foes", foesDefeated},
                                {"wounded", playersWounded},
                                {"hardest blow", maxDamage},
                                {"seconds", playTime},
                                {"money", money},
                                {"round", questNo},
                                {"summon points", Json::array({Battle::SP, Battle::maxSP, summonPower})}})},
       {"scanned", Json(Foes::scannedFoes)}});
}

// `now` has to hold everything that `old` holds; it may hold more.
void expectWithin(const Json& now, const Json& old, const std::string& way) {
  if (!old.isObject()) {
    EXPECT_EQ(now.write(), old.write()) << way;
    return;
  }
  for (std::size_t i = 0; i < old.size(); ++i) expectWithin(now[old.names()[i]], old.at(i), way + "/" + old.names()[i]);
}

}  // namespace

TEST(OldSave, MeansWhatItMeant) {
  const auto text = stage::readFile(TESTS "/old_save.json");
  ASSERT_TRUE(text);
  const Json old = *Json::parse(*text);
  ASSERT_TRUE(SaveData::isTrustworthy(old["save"]));
  ASSERT_TRUE(SaveData::loadGame(old["save"]));
  expectWithin(meaning(), old["means"], "");

  // These lists hold flags, which wouldn't show that two of them changed places.
  const std::map<std::string, std::function<std::string(std::size_t)>> orders{
      {"people", [](std::size_t i) { return NPCs::ALL_NPCS[i].key; }},
      {"medals", [](std::size_t i) { return std::string(Medals::MEDALS[i]->id); }},
      {"cheats", [](std::size_t i) { return std::string(Options::cheats()[i].key); }},
      {"switches", [](std::size_t i) { return std::string(Options::SWITCHES[i].name); }}};
  for (auto& [list, nameOf] : orders) {
    EXPECT_GT(old["order"][list].size(), 9u) << list;
    for (std::size_t i = 0; i < old["order"][list].size(); ++i) EXPECT_EQ(nameOf(i), old["order"][list].at(i).text());
  }
}
