#include <gtest/gtest.h>

#include <filesystem>
#include <limits>
#include <random>
#include <set>
#include <thread>

#include "another_process.h"
#include "battle/battle.h"
#include "battle/player.h"
#include "battle/speech.h"
#include "complaints.h"
#include "data/equips.h"
#include "data/foe_kinds.h"
#include "data/items.h"
#include "data/spells.h"
#include "pilot/debug.h"
#include "pilot/pilot.h"
#include "save/record.h"
#include "save/save_data.h"
#include "shell/main.h"
#include "shell/main_menu.h"
#include "stage/digest.h"
#include "stage/mailbox.h"
#include "stage/sound.h"
#include "stage/store.h"
#include "state/events.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "world/map_menu.h"
#include "world/maps.h"
#include "world/npcs.h"

namespace files = std::filesystem;
using stage::Json;

namespace {

// How often the slow tests try. SAVE_TESTS=1000 build/tests --gtest_filter='Save.*' tries more often.
int tries(int usual) {
  const char* wanted = getenv("SAVE_TESTS");
  return wanted ? std::atoi(wanted) : usual;
}

files::path saveFolder() { return files::temp_directory_path() / "saves"; }

class Save : public testing::Test {
 protected:
  const files::path folder = saveFolder();
  void SetUp() override {
    files::create_directories(folder);
    stage::storeFolder(folder);
  }
  void TearDown() override {
    MainMenu::gallery = false;
    stage::storeFolder("");
    files::remove_all(folder);
  }
};

int moneyOf(int slot) { return SaveData::savedGame(SaveData::nameOf(slot))["misc"].at(2).whole(-1); }

void waitForStores() {
  stage::finishStores();
  stage::awaitReplies(5);
  stage::deliver();
}

// Changes the game into one that was played for long: no key of its record is as in a new game.
void playFor(int evenings) {
  Players::getZari();
  Players::getDuzeror();
  Players::getZeviz();
  std::swap(Game::party[0], Game::party[2]);
  Debug::getEquips();
  Equips::FLAIRS[1]->level = 2;
  Debug::maxSkills();
  Debug::getItems();
  Debug::getAP();
  for (Player* hero : Players::PLAYERS) {
    Debug::setLevel(evenings + hero->playerNo, *hero);
    hero->EXP = 7;
    hero->limit = 33.5;
    hero->bonus[Stats::MAGIC_ATTACK] = 104;
    hero->hat = hero->playerNo % 2 ? Equips::MALE_HATS[3] : Equips::FEMALE_HATS[2];
    hero->flair2 = Equips::FLAIRS[std::size_t(hero->playerNo)];
  }
  Spells::learnBonusSpell(*Players::player1, *Spells::find("berserk"));
  Spells::learnBonusSpell(*Players::player1, *Spells::find("rapture"));
  for (auto* marks : {&FieldState::bushData, &FieldState::chestData, &FieldState::keyData, &FieldState::ladderData,
                      &FieldState::rockData, &FieldState::sceneData, &FieldState::torchData})
    (*marks)[33][2] = FieldState::DONE;
  FieldState::foeData[28][1] = FieldState::BEATEN_FOR_NOW;
  FieldState::blockData[38][4] = {3, 7};
  FieldState::switchData[12] = true;
  FieldState::warpData[3] = true;
  FieldState::mapVisits[5][4] = FieldState::inCave = true;
  Game::tempSave = {2, 6, 4, 8};
  MapMenu::completeTip(5);
  MapMenu::tipStartFlag[7] = true;
  Events::happen("OAK_DEFEATED");
  NPCs::ALL_NPCS[3].flag = false;
  NPCs::ALL_NPCS[3].flag2 = true;
  Text::setSpoken(Lines::foes, 17, true);
  Foes::addScan(*Foes::find(std::string_view("SlimeGreen")));
  Options::set(Options::cheats()[13], true);
  SaveData::money = 12480 + evenings;
  SaveData::questNo = 2;
  SaveData::playTime = 5000;
  SaveData::maxDamage = std::numeric_limits<int>::max();  // the most that a blow can be
  SaveData::stepsWalked = 777;
  SaveData::summonPower = 19;
  Items::RARE_FOOD_SHOP[1]->purchased = 3;
  Battle::SP = 21;
}

// Runs this for every single value of a record, with its path.
void eachLeaf(Json& value, const std::string& way, const std::function<void(Json&, const std::string&)>& run) {
  if (!value.isArray() && !value.isObject()) return run(value, way);
  for (std::size_t i = 0; i < value.size(); ++i) {
    std::string next = way + "/" + (value.isObject() ? value.names()[i] : std::to_string(i));
    eachLeaf(const_cast<Json&>(value.at(i)), next, run);
  }
}

}  // namespace

TEST_F(Save, HoldsTheWholeGame) {
  playFor(4);
  SaveData::saveGame("file3");
  const Json saved = SaveData::savedGame("file3");
  EXPECT_EQ(SaveData::countFaults(saved), 0);
  EXPECT_EQ(Json::parse(saved.write()), saved);

  Options::clearCheats();
  Main::initState();
  EXPECT_NE(SaveData::writeRecord(true), saved);
  ASSERT_TRUE(SaveData::loadGame(saved));
  const Json again = SaveData::writeRecord(true);
  for (auto& key : saved.names()) EXPECT_EQ(again[key].write() == saved[key].write(), key != "sessions") << key;
  EXPECT_EQ(Game::party[2]->playerNo, 4);
  EXPECT_TRUE(Options::noRareFood);
}

TEST_F(Save, ANewGameKnowsNothingOfTheLast) {
  pilot::Pilot player;
  auto play = [&](const std::string& script) { ASSERT_TRUE(player.run(script)) << player.error; };
  auto record = [] {
    SaveData::playTime = 0;
    Json all = SaveData::writeRecord(true);
    all.remove("sessions");  // no two games have the same
    return all;
  };
  Main::initMore();
  play("newgame\nread");
  const Json first = record();
  play(
      "party Vuza:9 Zari:9 Duzeror:9 Zeviz:9\ndebug items\ndebug equips\ndebug skills\ndebug AP\ndebug money\n"
      "auto on\nbattle SlimeGreen:4 BatFluffy:4\nuntil Game.mode=map 20000\nauto off\nmap 38\nread\nwait 20");
  playFor(4);
  const Json last = record();
  for (const std::string& key : first.names()) EXPECT_NE(last[key].write(), first[key].write()) << key;
  for (std::size_t i = 0; i < first["mapData"].size(); ++i)
    EXPECT_NE(last["mapData"].at(i).write(), first["mapData"].at(i).write()) << i;

  Options::clearCheats();  // they are the player's, not the game's
  play("press mapMenu.strip.quit\nwait 14\npress quit\nwait 30\nnewgame\nread");
  const Json second = record();
  for (const std::string& key : first.names()) EXPECT_EQ(second[key].write(), first[key].write()) << key;
}

TEST_F(Save, FromOutsideIsRefusedWholeForOneBadValue) {
  playFor(3);
  const Json before = SaveData::writeRecord(true);
  ASSERT_TRUE(SaveData::isTrustworthy(before));
  int leaves = 0;
  std::map<std::string, int> seen;  // by list; the first four values of each are enough
  Json record = before;
  eachLeaf(record, "", [&](Json& leaf, const std::string& way) {
    if (++seen[way.substr(0, way.rfind('/'))] > 4) return;
    const Json good = leaf;
    std::vector<Json> bad{"a text", Json::object({{"a", 1}}), -1e9, 1e300};
    if (!good.isBool()) {
      bad.push_back(0.5);
      bad.push_back(true);
    }
    if (good.isNull()) bad = {"a text"};
    for (const Json& wrong : bad) {
      // These may have fractions: the limit gauge, bonuses, summon power and the hardest blow.
      if (wrong == Json(0.5) &&
          (way.find("playerData") != way.npos || way.find("misc/3") != way.npos || way.find("gameStats/5") != way.npos))
        continue;
      leaf = wrong;
      EXPECT_FALSE(SaveData::isTrustworthy(record)) << way << " " << wrong.write();
    }
    leaf = good;
    ++leaves;
  });
  EXPECT_GT(leaves, 150);

  // Records that lack a key, and values that are possible but don't fit together.
  for (auto& key : before.names()) {
    Json cut = before;
    cut.remove(key);
    bool optional = key == "blocks" || key == "cheats" || key == "textFlags" || key == "questNo" || key == "sessions" ||
                    key == "area" || key == "equipUsage" || key == "spellUsage" || key == "rareItemCosts";
    EXPECT_EQ(SaveData::isTrustworthy(cut), optional && key[0] != 'e' && key != "spellUsage" && key != "rareItemCosts")
        << key;
  }
  struct Change {
    const char* what;
    std::function<void(Json&)> make;
  };
  auto hero = [](Json& r, std::size_t i) -> Json& { return const_cast<Json&>(r["playerData"].at(i)); };
  for (auto& [what, make] : std::vector<Change>{
           {"a hero twice",
            [](Json& r) {
              r.set("party", Json::array({4, 1, 1, 2}));
            }},
           {"a fifth hero",
            [](Json& r) {
              r.set("party", Json::array({4, 1, 2, 5}));
            }},
           {"heroes without data", [](Json& r) { r.set("playerData", Json::array({r["playerData"].at(0)})); }},
           {"a hat for a sword",
            [&](Json& r) { const_cast<Json&>(hero(r, 0).at(3)).set(0, Equips::MALE_HATS[1]->ID); }},
           {"more experience than the level has room for", [&](Json& r) { hero(r, 1).set(5, 1e12); }},
           {"so many kiwis that one more would be less than none",
            [](Json& r) { const_cast<Json&>(r["itemQuantities"]).set(0, 2147483647); }},
           {"a screen that isn't there", [](Json& r) { const_cast<Json&>(r["mapData"]).set(0, 50); }},
           {"thousands of sessions",
            [](Json& r) {
              r.set("sessions", std::vector<Json>(5000, Json::array({1, 1})));
            }},
           {"an unknown foe", [](Json& r) { r.set("scans", Json::array({"foes::Nobody"})); }},
           {"a thing that isn't a foe", [](Json& r) { r.set("scans", Json::array({"SlimeGreen"})); }},
           {"marks of an unknown screen",
            [](Json& r) {
              const_cast<Json&>(r["mapData"]).set(6, Json::object({{"999", Json::object()}}));
            }},
           {"a number that isn't one", [](Json& r) {
              const_cast<Json&>(r["mapData"]).set(6, Json::object({{"33x", Json::object()}}));
            }}}) {
    Json changed = before;
    make(changed);
    EXPECT_FALSE(SaveData::isTrustworthy(changed)) << what;
  }
  EXPECT_EQ(SaveData::writeRecord(true), before);  // testing a record changes nothing
  SaveData::sessions.resize(5000);
  EXPECT_TRUE(SaveData::isTrustworthy(SaveData::writeRecord(true))) << "a game that was loaded as often";
}

TEST_F(Save, MangledTextsNeverGetIn) {
  playFor(2);
  const Json before = SaveData::writeRecord(true);
  const std::string plain = before.write(), text = SaveData::encode(before);
  std::mt19937 chance(4);
  auto below = [&](std::size_t n) { return std::size_t(chance() % n); };
  int accepted = 0, total = tries(600);
  for (int i = 0; i < total; ++i) {
    std::string mangled = i % 3 ? plain : text;
    for (std::size_t wounds = 1 + below(3); wounds; --wounds) {
      std::size_t at = below(mangled.size()), length = 1 + below(40);
      switch (below(5)) {
        case 0:
          mangled[at] = char(below(256));
          break;
        case 1:
          mangled.erase(at, length);
          break;
        case 2:
          mangled.resize(at + 1);
          break;
        case 3:
          mangled.insert(at, mangled.substr(below(mangled.size()), length));
          break;
        case 4:
          mangled.insert(at, std::string(length, "0123456789[]{},\":-eE"[below(20)]));
          break;
      }
    }
    auto record = SaveData::decode(i % 3 ? stage::toBase64(mangled) : mangled);
    // What still passes must load without a fault.
    if (record && SaveData::isTrustworthy(*record)) accepted += SaveData::countFaults(*record) == 0;
  }
  EXPECT_LT(accepted, total / 4);
  EXPECT_EQ(SaveData::writeRecord(true), before);
  for (const std::string foreign : {"", "hello", "eyJhIjoxfQ==", "bnVsbA==", "W10="})
    EXPECT_FALSE(MainMenu::beginWith(foreign));
}

TEST_F(Save, OwnFaultsArePutRight) {
  playFor(1);
  Json record = SaveData::writeRecord(false);
  const_cast<Json&>(record["misc"]).set(2, 2e9);
  const_cast<Json&>(record["mapData"]).set(0, 77);
  record.set("questNo", "three");
  // An unknown weapon, a hat in place of the armour, and no flair.
  auto& worn = const_cast<Json&>(record["playerData"].at(0).at(3));
  worn.set(0, 500);
  worn.set(1, Players::player4->hat->ID);
  worn.set(3, Json());
  Main::initState();
  Complaints complaints;
  ASSERT_TRUE(SaveData::loadGame(record));
  complaints.expect({"the save had 6 wrong values"});
  EXPECT_EQ(SaveData::money, SaveData::moneyMax);
  EXPECT_EQ(SaveData::questNo, 1);
  EXPECT_EQ(Game::tempSave, (std::vector<int>{1, 6, 4, 8}));
  const Player* wearer = Game::party[0];
  const HeroRecord& first = Heroes::record(wearer->playerNo);
  EXPECT_EQ(wearer->weapon, first.weapon);
  EXPECT_EQ(wearer->armor, first.armor);
  EXPECT_EQ(wearer->flair1, Equips::empty);

  // An incomplete record can't be loaded, and changes nothing.
  record.remove("npcFlags");
  const Json before = SaveData::writeRecord(true);
  EXPECT_FALSE(SaveData::loadGame(record));
  EXPECT_EQ(SaveData::writeRecord(true), before);
}

TEST_F(Save, ComesFromOlderVersionsOfTheGame) {
  playFor(1);
  Json record = SaveData::writeRecord(false);
  for (auto* key : {"spellLevels", "spellOwnage", "spellUsage", "equipLevels", "itemQuantities", "eventData"}) {
    Json shorter = Json::array();
    for (std::size_t i = 0; i + 5 < record[key].size(); ++i) shorter.add(record[key].at(i));
    record.set(key, shorter);
  }
  record.set("blocks", Json::array({Json::array({4, 3})}));
  record.remove("sessions");
  EXPECT_TRUE(SaveData::isTrustworthy(record));
  Main::initState();
  ASSERT_TRUE(SaveData::loadGame(record));
  EXPECT_EQ(Spells::ALL_SPELLS.back()->level, 0);
  EXPECT_FALSE(Spells::ALL_SPELLS.back()->owned);
  EXPECT_EQ(Equips::ALL_EQUIPS.back()->level, 1);
  EXPECT_FALSE(FieldState::blockDataLoad[0].inside()) << "its screen may look different now";
}

TEST_F(Save, AutosaveWaitsTwoMinutes) {
  SaveData::playTimeAtLoad = 1000;
  for (auto [time, saves] : {std::pair(1120, false), {1121, true}}) {
    SaveData::playTime = time;
    SaveData::saveGame();
    EXPECT_EQ(!SaveData::savedGame("autosave").isNull(), saves) << time;
  }
}

TEST_F(Save, AnAutosaveThatIsStillNeededIsCopiedFirst) {
  using Money = std::vector<int>;  // in file 1, 2, 3, 4 and the autosave; -1 for none
  auto kept = [] {
    Money all;
    for (int slot : {1, 2, 3, 4, SaveData::autosave}) all.push_back(moneyOf(slot));
    return all;
  };
  auto playOn = [&](int money, int seconds = 121) {
    SaveData::money = money;
    SaveData::playTime = SaveData::playTimeAtLoad + seconds;
    SaveData::saveGame();
    waitForStores();  // the older one
    waitForStores();
    return kept();
  };
  auto load = [](int slot) {
    const Json record = SaveData::savedGame(SaveData::nameOf(slot));
    Main::initState();
    SaveData::loadGame(record);
  };
  EXPECT_EQ(playOn(1), (Money{-1, -1, -1, -1, 1}));
  EXPECT_EQ(playOn(2), (Money{-1, -1, -1, -1, 2}));
  Main::initState();
  EXPECT_EQ(playOn(3), (Money{2, -1, -1, -1, 3})) << "a new game";
  SaveData::completeGame();
  EXPECT_EQ(playOn(4), (Money{2, 3, -1, -1, 4})) << "a new round";
  EXPECT_EQ(SaveData::fileOfLastRound(), 2);
  load(SaveData::autosave);
  EXPECT_EQ(playOn(5), (Money{2, 3, -1, -1, 5}));
  load(1);
  EXPECT_EQ(playOn(6), (Money{2, 3, 5, -1, 6})) << "the first story again";
  load(3);
  EXPECT_EQ(playOn(7), (Money{6, 3, 5, -1, 7})) << "two players in turn need a file each";

  // An older file is loaded twice, and each time the autosave was further on.
  SaveData::saveGame("file4");
  playOn(8, 900);
  load(4);
  EXPECT_EQ(playOn(9, 500), (Money{6, 3, 8, 7, 9}));
  load(4);
  EXPECT_EQ(playOn(10), (Money{6, 3, 8, 7, 10})) << "what got furthest is kept";
  EXPECT_EQ(moneyOf(5), 9) << "and what was played last";
  load(3);
  EXPECT_EQ(playOn(11), (Money{6, 3, 8, 7, 11})) << "a copy that is played stays as it is";
  EXPECT_EQ(moneyOf(5), 10) << "two copies are enough";
  playOn(12, 4000);
  load(4);
  playOn(13, 5000);
  load(4);
  playOn(14);
  load(4);
  EXPECT_EQ(playOn(15), (Money{6, 3, 12, 7, 15}));
  EXPECT_EQ(moneyOf(5), 13);
  EXPECT_EQ(moneyOf(6), 14) << "no hour of play is replaced";
  EXPECT_FALSE(SaveData::isFilled(7));

  // With all files full, the player decides.
  load(2);
  EXPECT_FALSE(SaveData::costsAutosave({}));
  for (int slot = 1; slot <= SaveData::files; ++slot) SaveData::saveGame(SaveData::nameOf(slot));
  EXPECT_TRUE(SaveData::costsAutosave({}));
  EXPECT_FALSE(SaveData::costsAutosave(SaveData::savedGame("autosave")));
  EXPECT_EQ(playOn(16).back(), 15);
  SaveData::mayReplace = true;
  EXPECT_EQ(playOn(17).back(), 17);

  // Nothing is lost if a file is further on than the autosave.
  SaveData::playTime += 5;
  SaveData::saveGame("file7");
  EXPECT_FALSE(SaveData::costsAutosave({}));
  Main::initState();
  EXPECT_EQ(playOn(18).back(), 18);

  load(7);
  SaveData::completeGame();
  EXPECT_EQ(SaveData::fileOfLastRound(), 0) << "whether this round may save itself is asked first";

  // A victory is saved unasked if a file is close to it.
  for (auto& [seconds, saved, file] : {std::tuple(1700, 20, 7), {2000, 19, 0}}) {
    load(SaveData::autosave);
    SaveData::saveGame("file7");
    playOn(19, seconds);
    SaveData::completeGame();
    EXPECT_EQ(playOn(20).back(), saved) << seconds;
    SaveData::mayReplace = true;
    playOn(21);
    EXPECT_EQ(SaveData::fileOfLastRound(), file) << "whether it has the old story's end";
  }
}

// Games are begun, played, finished, saved and loaded at random in two windows, and killed between two writes. Whatever
// the game writes by itself, at most two minutes are lost of the game that is played and of the attempt that got
// furthest in its round, and at most half an hour of any other and of a round that has just ended.
TEST_F(Save, WhatTheGameWritesByItselfLosesNothing) {
  struct Moment {
    int before, round, time;
  };
  struct Window {
    std::vector<SaveData::Session> sessions{{}}, lastRound;
    int playTime = 0, playTimeAtLoad = 0;
    std::optional<bool> mayReplace;
    int moment = 0, round = 0;  // what the disk has of this game, or had
    int ended = 0;              // the round before
  };
  for (int seed = 0; seed < tries(2); ++seed) {
    std::mt19937 chance{unsigned(seed)};
    auto below = [&](int n) { return int(chance() % unsigned(n)); };
    std::vector<Moment> moments{{}};  // by the money in the save
    int rounds = 0;
    auto onDisk = [&] {
      std::set<int> all;
      for (int slot = 1; slot <= SaveData::autosave; ++slot)
        for (int one = moneyOf(slot); one > 0; one = moments[std::size_t(one)].before) all.insert(one);
      return all;
    };
    auto needed = [&](const Window& played) {
      std::map<int, int> furthest;
      const std::set<int> there = onDisk();
      for (int one : there) {
        int& best = furthest[moments[std::size_t(one)].round];
        if (moments[std::size_t(one)].time > moments[std::size_t(best)].time) best = one;
      }
      std::set<int> all;
      for (auto& [round, moment] : furthest) all.insert(moment);
      for (int one : {played.moment, moneyOf(SaveData::autosave)})
        if (there.count(one)) all.insert(one);
      if (played.ended) std::erase_if(all, [&](int one) { return moments[std::size_t(one)].round == played.ended; });
      return all;
    };
    auto begin = [&](Window& window, int slot) {
      const Json record = slot ? SaveData::savedGame(SaveData::nameOf(slot)) : Json();
      const bool costs = SaveData::costsAutosave(record);
      if ((slot && record.isNull()) || (costs && below(2))) return;
      SaveData::init();
      if (costs) SaveData::mayReplace = true;
      if (slot) SaveData::loadGame(record);
      window.moment = slot ? SaveData::money : 0;
      window.round = slot ? moments[std::size_t(window.moment)].round : ++rounds;
      window.ended = 0;
    };
    for (int slot = 1; slot <= SaveData::autosave; ++slot) SaveData::deleteGame(slot);
    Window windows[2];
    for (int step = 0; step < 100; ++step) {
      Window& window = windows[below(2)];
      SaveData::sessions = window.sessions;
      SaveData::lastRound = window.lastRound;
      SaveData::playTime = window.playTime + 1 + below(400);
      SaveData::playTimeAtLoad = window.playTimeAtLoad;
      SaveData::mayReplace = window.mayReplace;
      const int slot = 1 + below(SaveData::files), what = window.round ? below(12) : 0;
      if (what == 0) begin(window, 0);
      if (what == 1) begin(window, slot);
      if (what == 2) begin(window, SaveData::autosave);
      if (what == 3) SaveData::deleteGame(slot);
      if (what == 4 && !below(3)) {
        SaveData::completeGame();
        window.moment = 0;
        window.ended = std::exchange(window.round, ++rounds);
      }
      if (what > 4) {
        const bool byHand = what == 5, agreed = SaveData::mayReplace.value_or(false);
        const std::set<int> before = onDisk(), precious = needed(window);
        const int now = SaveData::money = int(moments.size());
        moments.push_back({window.moment, window.round, SaveData::playTime});
        if (!SaveData::saveGame(byHand ? SaveData::nameOf(slot) : "autosave")) SaveData::mayReplace = !below(3);
        for (int write = 0; write < 2; ++write) {
          stage::finishStores();
          const std::set<int> after = onDisk();
          if (!byHand && !agreed) {
            for (int one : before) {
              int left = one;
              while (left && !after.count(left)) left = moments[std::size_t(left)].before;
              const int lost = moments[std::size_t(one)].time - moments[std::size_t(left)].time;
              ASSERT_LE(lost, precious.count(one) ? 120 : 1800)
                  << "seed " << seed << ", step " << step << ", write " << write;
            }
          }
          if (!below(5)) stage::forgetLetters();  // killed
          stage::deliver();
        }
        if (onDisk().count(now)) window.moment = now;
      }
      window = {SaveData::sessions,   SaveData::lastRound, SaveData::playTime, SaveData::playTimeAtLoad,
                SaveData::mayReplace, window.moment,       window.round,       window.ended};
    }
  }
}

TEST_F(Save, ByHandIntoTheFileOfACopyKeepsTheAutosave) {
  SaveData::playTime = 1000;
  SaveData::saveGame();
  const Json older = SaveData::savedGame("autosave");
  SaveData::completeGame();
  SaveData::saveGame();
  SaveData::saveGame("file1");
  waitForStores();
  EXPECT_EQ(SaveData::savedGame("autosave"), older);
  SaveData::saveGame();
  waitForStores();
  EXPECT_TRUE(SaveData::isFilled(2));
  EXPECT_NE(SaveData::savedGame("autosave"), older);
}

TEST_F(Save, ClosingTheWindowWaitsForBothWrites) {
  SaveData::playTime = 1000;
  SaveData::saveGame();
  SaveData::completeGame();
  SaveData::money = 7;
  SaveData::saveGame();
  Main::end();
  EXPECT_TRUE(SaveData::isFilled(1)) << "the old story";
  EXPECT_EQ(moneyOf(SaveData::autosave), 7);
}

TEST_F(Save, OfEarlierVersionsLoseNothingEither) {
  struct Early {
    int time;
    double story = 0;  // the first versions had none
    bool kept = false;
  };
  auto save = [](const Early& one) {
    SaveData::playTime = one.time;
    Json record = SaveData::writeRecord(false);
    record.remove("sessions");
    if (one.story) record.set("story", one.story);
    if (one.kept) record.set("kept", true);
    return record;
  };
  struct Row {
    Early autosave, loaded;
    bool copied;
  };
  for (auto& [autosave, loaded, copied] : {Row{{5000}, {5000}, false},
                                           {{5000}, {6000}, true},
                                           {{5000, 3e9}, {6000, 3e9}, false},
                                           {{5000, 3e9}, {6000, 4e9}, true},
                                           {{6000, 3e9}, {5000, 3e9}, true},
                                           {{5000, 3e9}, {6000, 3e9, true}, true}}) {
    SaveData::deleteGame(2);
    SaveData::keepGame("autosave", save(autosave));
    SaveData::keepGame("file1", save(loaded));
    Main::initState();
    SaveData::loadGame(SaveData::savedGame("file1"));
    SaveData::playTime += 121;
    SaveData::saveGame();
    waitForStores();
    EXPECT_EQ(SaveData::isFilled(2), copied) << autosave.time << " " << loaded.time << " " << loaded.story;
    EXPECT_EQ(SaveData::savedGame("file1")["gameStats"].at(6).whole(), loaded.time);
  }
}

TEST_F(Save, WithAllFilesFullTheVictoryIsAskedAboutBeforeTheEnding) {
  for (int slot = 1; slot <= SaveData::autosave; ++slot) {
    SaveData::playTime += 121;
    SaveData::keepGame(SaveData::nameOf(slot), SaveData::writeRecord(true));
  }
  const Json older = SaveData::savedGame("autosave");
  pilot::Pilot player;
  auto win = [&](const std::string& presses) {
    Main::initState();
    SaveData::playTime = 1;
    SaveData::completeGame();
    ASSERT_TRUE(player.run("map 13\n" + presses + "\nwait 8\nexpect Maps.talking=true")) << player.error;
  };
  win("press question.yes");
  EXPECT_TRUE(player.run("load 8\nwait 60\nexpect Maps.talking=true")) << "closed in the ending: " << player.error;

  SaveData::keepGame("autosave", older);
  win("key return\nwait 36\nkey space\nwait 36\nkey space\nwait 8\nexpect Maps.talking=false\nkey right\nkey return");
  while (Game::maps->menu.isTalking() && Game::maps->menu.said() != text("save.byHand")) Game::maps->menu.moreText();
  EXPECT_TRUE(player.run("expect Maps.talking=true\nread\nmap 14 9 0\nwait 8\nexpect Maps.talking=false"))
      << player.error;

  SaveData::mayReplace.reset();
  Options::keyboard = true;
  EXPECT_TRUE(player.run("key up 60\nexpect Maps.screen=11\nexpect Maps.y=9\npress question.no")) << player.error;
  SaveData::mayReplace.reset();
  EXPECT_TRUE(player.run("map 33\nwait 40\nexpect Maps.talking=false\npress question.yes\nwait 8")) << player.error;
  EXPECT_TRUE(player.run("expect Maps.talking=true\nload 8\nwait 60\nexpect Maps.talking=true")) << player.error;
}

TEST_F(Save, AnInterruptedEndingComesOnceMore) {
  SaveData::playTime = 1000;
  SaveData::completeGame();
  SaveData::saveGame();
  pilot::Pilot player;
  for (const std::string talks : {"true", "false"})
    EXPECT_TRUE(player.run("load 8\nwait 60\nexpect Maps.talking=" + talks + "\nread")) << player.error;
}

TEST_F(Save, AFullDiskIsToldOnTheRoadOnce) {
  pilot::Pilot player;
  auto enter = [&](int screen) {
    SaveData::playTime = SaveData::playTimeAtLoad + 121;
    stage::soundsPlayed();  // forgets earlier ones
    EXPECT_TRUE(player.run("map " + std::to_string(screen))) << player.error;
    stage::finishStores();
    pilot::tick(5);
    const bool told = Game::maps->menu.said() == text("save.failed");
    const auto sounds = stage::soundsPlayed();
    EXPECT_EQ(std::count(sounds.begin(), sounds.end(), "refused"), told);
    EXPECT_TRUE(player.run("read"));
    return told;
  };
  EXPECT_FALSE(enter(9));
  Complaints complaints;
  stage::writeFile(folder / "full", "");
  stage::storeFolder(folder / "full");  // no folder can be made there
  EXPECT_TRUE(enter(12));
  EXPECT_FALSE(enter(9));
  const std::string failed = "autosave couldn't be written", why = "store VDR4autosave can't be read";
  complaints.expect({failed, why, why, failed, why, why});  // each time it is read first, and then written
}

TEST_F(Save, NextRoundKeepsWhatHeroesAre) {
  playFor(5);
  Text::setSpoken(Lines::hints, 1, true);
  SaveData::chestsOpened = 50;
  MainMenu::loadFile = 3;
  Global::battleState = 5;
  const int maxSP = Battle::maxSP;
  const double level = Players::player4->level;
  SaveData::completeGame();
  EXPECT_EQ(SaveData::questNo, 3);
  EXPECT_TRUE(Medals::find("quest2")->unlocked);
  EXPECT_TRUE(MainMenu::gallery);
  EXPECT_EQ(SaveData::chestsOpened, 0);
  EXPECT_TRUE(Events::happened("CATGOD_DEFEATED"));
  EXPECT_FALSE(Events::happened("OAK_DEFEATED"));
  EXPECT_TRUE(Text::spoken(Lines::hints, 1));
  EXPECT_FALSE(Text::spoken(Lines::foes, 17));
  EXPECT_EQ(Items::stepladder->quantity, 0);
  EXPECT_TRUE(NPCs::ALL_NPCS[3].flag);  // his errand begins anew
  EXPECT_FALSE(NPCs::ALL_NPCS[3].flag2);
  EXPECT_EQ(Players::player4->level, level);
  EXPECT_EQ(Battle::maxSP, maxSP);
  EXPECT_EQ(Global::battleState, 0);
  EXPECT_TRUE(Game::tempSave.empty());
  EXPECT_EQ(MainMenu::loadFile, 0);
}

// ---------------------------------------------------------------- killed while saving

TEST_F(Save, OldOrNewIsThereWhenTheGameIsKilled) {
  std::mt19937 chance(7);
  int last = 0;
  for (int round = 0, rounds = tries(5); round < rounds; ++round) {
    AnotherProcess player("save until killed");
    while (!files::exists(folder / "saving")) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    std::this_thread::sleep_for(std::chrono::microseconds(chance() % 30000));
    player.kill();
    files::remove(folder / "saving");
    const Json record = SaveData::savedGame("file1");
    if (!last && record.isNull()) continue;  // killed before its first save
    ASSERT_TRUE(SaveData::isTrustworthy(record)) << round;
    const int money = record["misc"].at(2).whole();
    EXPECT_GE(money, last);
    last = money;
  }
  EXPECT_GT(last, 0);
  for (auto& file : files::directory_iterator(folder))
    EXPECT_EQ(file.path().string().find("broken"), std::string::npos);
}

const Part player("save until killed", []() -> bool {
  stage::storeFolder(saveFolder());
  Main::start();
  Main::initState();
  playFor(3);
  SaveData::money = SaveData::savedGame("file1")["misc"].at(2).whole();
  for (;;) {
    ++SaveData::money;
    SaveData::saveGame("file1");
    waitForStores();
    stage::writeFile(stage::storeFolder() + "/saving", "now");
  }
});
