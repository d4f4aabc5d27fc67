/*
 * Plays the game's half of a conversation with a wrapper, a second process that keeps its saves. A
 * test that needs a partner starts the Part named "wrapper" at the end, waits for its line
 * "ready", opens the connection and ticks the stage until the expected thing has happened. The
 * partner writes what it hears into a notebook in the temporary folder, and count() reads it back,
 * so the tests see what really crossed the channel. The game's own state is global and carries
 * over from one step to the next.
 */
#include "state/wrapper.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "another_process.h"
#include "complaints.h"
#include "menus/save_menu.h"
#include "pilot/pilot.h"
#include "save/record.h"
#include "save/save_data.h"
#include "shell/main.h"
#include "stage/channel.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"
#include "world/map_menu.h"
#include "world/maps.h"

using stage::Json;

namespace {

// Where the wrapper, another process, notes what it hears.
std::filesystem::path notebook() { return std::filesystem::temp_directory_path() / "heard"; }

// How often the wrapper noted this line: "unlockMedal firstkill", or "file1 12345" for a file and its length.
int count(const std::string& line) {
  // Reads the notebook anew each time and compares entire lines. One that doesn't exist yet gives
  // 0.
  std::ifstream file(notebook());
  int found = 0;
  for (std::string one; std::getline(file, one);) found += one == line;
  return found;
}

class WrapperTest : public testing::Test {
 protected:
  // A "ready" left from an earlier test would end the wait for the wrapper too soon.
  void SetUp() override { std::filesystem::remove(notebook()); }
};

}  // namespace

TEST_F(WrapperTest, FallsSilentWhenNobodyAnswers) {
  Options::enableStores = false;
  Wrapper::open();
  Wrapper::log("STARTING VALDRUNE 4!");
  // No wrapper runs here, so the connection is given up. The stores must come back then, or
  // nothing would keep the medal unlocked below.
  EXPECT_TRUE(tickUntil([] { return !Wrapper::messagesEnabled; }));
  EXPECT_TRUE(Options::enableStores);
  Medals::unlock("firstkill");
  EXPECT_TRUE(stage::readStore("VDR4misc")["savedata"]["medals"].at(0).truth());
}

TEST_F(WrapperTest, KeepsWhatMattersWhileTheLineIsDown) {
  auto text = [](const Json& record) { return std::to_string(SaveData::encode(record).size()); };
  AnotherProcess first("wrapper");
  ASSERT_TRUE(tickUntil([] { return count("ready") == 1; }));
  Wrapper::open();
  ASSERT_TRUE(tickUntil([] { return Wrapper::connected; }));
  Wrapper::startGame();
  SaveData::saveGame("file1");
  const std::string one = "file1 " + text(SaveData::savedGame("file1"));
  Options::trackOptions();
  ASSERT_TRUE(tickUntil([&] { return count(one) == 1 && count("Metric Options: soundOn") == 1; }));

  first.kill();
  // A wrapper that has answered once and then vanishes is only disconnected: messages stay
  // enabled, unlike in the test above, where none ever answered.
  ASSERT_TRUE(tickUntil([] { return !Wrapper::connected; }));
  EXPECT_TRUE(Wrapper::messagesEnabled);
  Medals::unlock("overkill");
  SaveData::money = 5;
  SaveData::saveGame("file1");
  SaveData::money = 1234567;
  SaveData::saveGame("file1");
  SaveData::saveGame("file2");
  for (int i = 0; i < 5; ++i) stage::tick();
  // The second wrapper begins by deleting the notebook, so whatever is counted from here on was
  // heard by it alone.
  AnotherProcess second("wrapper");
  const std::string two = "file2 " + text(SaveData::savedGame("file2"));
  ASSERT_TRUE(tickUntil([&] { return count(two) == 1 && count("unlockMedal overkill") == 1; }));
  // Goes on for at least 40 ms after the first arrivals, so that a message sent twice has time to
  // show up.
  for (int i = 0; i < 40; ++i) {
    stage::tick();
    usleep(1000);
  }
  EXPECT_EQ(count("unlockMedal overkill"), 1);
  EXPECT_EQ(count("file1 " + text(SaveData::savedGame("file1"))), 1);  // only the newest save was sent
  EXPECT_EQ(count(two), 1);
}

TEST_F(WrapperTest, TakesOnlyWholeAndSoundFiles) {
  AnotherProcess wrapper("wrapper");
  ASSERT_TRUE(tickUntil([] { return count("ready") == 1; }));
  Wrapper::open();
  ASSERT_TRUE(tickUntil([] { return Wrapper::connected; }));

  SaveData::money = 4321;
  const Json good = SaveData::writeRecord(true);
  Json bad = good;
  bad.set("questNo", 9);
  const std::string text = SaveData::encode(good);
  // The order is text, file, index. On the way to the wrapper the file comes first: saveToMeow
  // carries file, text, index. Pieces count from 0, and -1 closes the file.
  auto send = [](const std::string& name, const std::string& piece, int index) {
    stage::sendMessage("VDR4toGame", "meowToStore", Json::array({piece, name, index}));
  };
  auto arrives = [&](const std::string& name) {
    send("options", "", 0);  // drops a file that has begun
    // Sent last, so that the pieces before it have been dealt with once filesComplete is set. The
    // flag must be lowered by hand for the next call.
    stage::sendMessage("VDR4toGame", "confirmLoad");
    EXPECT_TRUE(tickUntil([] { return Wrapper::filesComplete; }));
    Wrapper::filesComplete = false;
    return SaveData::savedGame(name)["misc"].at(2).whole() == 4321;
  };
  auto inPieces = [&](const std::string& name, const std::string& all) {
    int index = 0;
    // 7000 characters go as pieces 0, 1 and 2 of 3000, 3000 and 1000, followed by the closing -1.
    for (std::size_t at = 0; at < all.size(); at += 3000) send(name, all.substr(at, 3000), index++);
    send(name, "", -1);
  };
  Complaints complaints;
  inPieces("file2", SaveData::encode(bad));
  EXPECT_FALSE(arrives("file2"));
  complaints.expect({"the wrapper's file2 can't be used"});
  send("file2", text, 1);
  send("file2", "", -1);  // without its first piece
  EXPECT_FALSE(arrives("file2"));
  send("file2", text.substr(0, 500), 0);
  send("file2", text.substr(500), 2);
  send("file2", "", -1);  // without a piece in the middle
  EXPECT_FALSE(arrives("file2"));
  inPieces("../file2", text);
  inPieces("file2", text);
  EXPECT_TRUE(arrives("file2"));

  // The game keeps its own file, unless the player asks for the wrapper's.
  Json other = good;
  // Money 1 in place of 4321 lets arrives() tell the two files apart: true means that the game has
  // kept its own.
  const_cast<Json&>(other["misc"]).set(2, 1);
  inPieces("file2", SaveData::encode(other));
  EXPECT_TRUE(arrives("file2"));
  Wrapper::loadAllFiles(true);
  inPieces("file2", SaveData::encode(other));
  // Here false is the wanted outcome: the wrapper's file with money 1 has taken the place of the
  // game's.
  EXPECT_FALSE(arrives("file2"));
}

// Without stores, the wrapper keeps the saves. The game waits for its answers.
TEST_F(WrapperTest, KeepsAllForAGameWithoutStores) {
  pilot::Pilot player;
  auto play = [&](const std::string& script) { EXPECT_TRUE(player.run(script)) << script << ": " << player.error; };
  // Ticks at a pace at which the other process can answer.
  auto wait = [](auto happened) {
    // Gives up after 400 ticks of 5 ms, about two seconds.
    for (int tick = 0; tick < 400 && !happened(); ++tick) {
      usleep(5000);
      stage::tick();
    }
    return happened();
  };
  auto wrapper = std::make_unique<AnotherProcess>("wrapper");
  ASSERT_TRUE(tickUntil([] { return count("ready") == 1; }));
  Options::enableStores = false;
  Wrapper::open();
  ASSERT_TRUE(tickUntil([] { return Wrapper::connected; }));
  Wrapper::startGame();
  Options::difficulty = Options::EPIC;
  Options::save();
  play("map 33\nread\nwait 20\ndebug money\npress mapMenu.strip.save\nwait 2");
  stage::root().find("saveMenu.slot2")->onPress();
  EXPECT_TRUE(SaveMenu::busy);
  EXPECT_FALSE(stage::root().find("slot2"));
  Game::maps->menu.closeMenus();  // the page needn't stay open for that
  EXPECT_TRUE(wait([] { return !SaveMenu::busy; }));
  EXPECT_TRUE(stage::root().find("slot2.d"));

  // The next start.
  SaveData::saveDataList = {};
  // Differs from what was saved, so that the checks below can tell a value brought by the wrapper
  // from one that merely stayed in memory.
  Options::difficulty = Options::EASY;
  setLanguage(SPANISH);
  stage::clear();
  Main::initMore();
  play("press continue\nwait 14");
  EXPECT_TRUE(stage::root().find("mainMenu.loading2"));
  ASSERT_TRUE(wait([] { return stage::root().find("slot2.d"); }));
  EXPECT_EQ(Options::difficulty, Options::EPIC);
  EXPECT_EQ(language(), SPANISH);  // what the player has just chosen stays
  play("wait 14\npress slot2\nwait 30\nexpect Maps.screen=33\nexpect SaveData.money=100200");

  // Without the wrapper the game goes on, and the old save stays.
  wrapper.reset();
  Complaints complaints;
  play("debug money\npress mapMenu.strip.save\nwait 2\npress slot2\nwait 2\npress question.yes");
  EXPECT_TRUE(wait([] { return !SaveMenu::busy; }));
  complaints.expect({"file2 couldn't be written"});
  play("press question.ok\nwait 2");
  EXPECT_EQ(SaveData::savedGame("file2")["misc"].at(2).whole(), 100200);
  SaveData::saveDataList = {};
}

TEST_F(WrapperTest, KeepsOptionsTogetherWithTheGame) {
  AnotherProcess wrapper("wrapper");
  ASSERT_TRUE(tickUntil([] { return count("ready") == 1; }));
  Wrapper::open();
  ASSERT_TRUE(tickUntil([] { return Wrapper::connected; }));
  Options::difficulty = Options::EPIC;
  Options::save();
  Options::difficulty = Options::EASY;
  Options::load();
  EXPECT_EQ(Options::difficulty, Options::EPIC);
}

// The wrapper: notes messages in a file, keeps the game's files, and sends them back when asked.
const Part wrapper("wrapper", [] {
  std::filesystem::remove(notebook());
  std::map<std::string, std::string> files;
  // Every line ends with endl, which flushes it, since the tests read the file while this process
  // still runs.
  std::ofstream notes(notebook(), std::ios::app);
  stage::Channel channel("app#Valdrune4:VDR4toWrapper", [&](const std::string& name, const Json& said) {
    if (name == "traceLog") notes << said.at(0).text() << std::endl;
    if (name == "unlockMedal") notes << name << ' ' << said.at(0).text() << std::endl;
    // A wrapper without files stays silent: it doesn't even send confirmLoad.
    if (name == "loadAllFiles" && !files.empty()) {
      for (auto& [file, text] : files)
        for (int index : {0, -1})
          stage::sendMessage("VDR4toGame", "meowToStore", Json::array({index ? "" : text, file, index}));
      stage::sendMessage("VDR4toGame", "confirmLoad");
    }
    if (name != "saveToMeow") return;
    const std::string file = said.at(0).text();
    // Piece 0 starts the file afresh, so an older or interrupted version leaves nothing behind.
    // The text of the closing piece is appended too.
    if (said.at(2).whole() == 0) files[file].clear();
    files[file] += said.at(1).text();
    if (said.at(2).whole() != -1) return;
    notes << file << ' ' << files[file].size() << std::endl;
    stage::sendMessage("VDR4toGame", "confirmSave");
  });
  // Written only once the channel exists, so whoever waits for this line can be heard.
  notes << "ready" << std::endl;
  // The condition never holds: the wrapper serves until it's killed or tickUntil gives up.
  return tickUntil([] { return false; });
});
