// The slots of the save page: nothing is overwritten or deleted before the player has agreed, and failures are told.

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include <filesystem>

#include "another_process.h"
#include "complaints.h"
#include "data/texts.h"
#include "interface/panels.h"
#include "pilot/pilot.h"
#include "save/save_data.h"
#include "shell/main.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/medals.h"
#include "state/options.h"

namespace {

class Slots : public testing::Test {
 protected:
  void SetUp() override { play("map 33\nread\nwait 20\npress mapMenu.strip.save\nwait 2"); }
  void play(const std::string& script) {
    pilot::Pilot player;
    ASSERT_TRUE(player.run(script)) << script << ": " << player.error;
  }
  void save(int slot, int money) {
    SaveData::money = money;
    play("press slot" + std::to_string(slot) + "\nwait 20");
  }
  // The money of each slot, -1 for an empty one.
  static std::vector<int> kept() {
    stage::finishStores();
    std::vector<int> all;
    for (int slot = 1; slot <= SaveData::files; ++slot)
      all.push_back(SaveData::savedGame(SaveData::nameOf(slot))["misc"].at(2).whole(-1));
    return all;
  }
  static bool asked() { return stage::root().find("question"); }
  // What the open question is about.
  static std::string subject() {
    const stage::Clip* question = stage::root().find("question");
    const auto* panel = question ? dynamic_cast<const kit::Panel*>(question->children().front().get()) : nullptr;
    return panel ? panel->title : "";
  }
  // The words of the open question or notice.
  static std::string told() {
    const stage::Clip* question = stage::root().find("question");
    for (auto& panel : question ? question->children() : stage::root().children())
      for (auto& part : panel->children())
        if (auto* label = dynamic_cast<const kit::Label*>(part.get())) return label->text;
    return "";
  }
  // What was heard of "saved" and "refused" since this was last asked.
  static std::string answer() {
    std::string all;
    for (auto& sound : stage::soundsPlayed())
      if (sound == "saved" || sound == "refused") all += sound;
    return all;
  }
  using Money = std::vector<int>;
};

// As long as this lives, no file can grow beyond 1000 bytes, as on a full disk.
struct FullDisk {
  rlimit before;
  FullDisk() {
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before);
    const rlimit little{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &little);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before); }
};

}  // namespace

TEST_F(Slots, ChangeOnlyWhenOneSaysSo) {
  for (int slot = 1; slot <= 4; ++slot) save(slot, slot);
  EXPECT_FALSE(asked());
  save(3, 30);
  EXPECT_EQ(subject(), text("save.file") + "3");
  play("press question.no\nwait 15");
  EXPECT_EQ(kept(), (Money{1, 2, 3, 4, -1, -1, -1}));
  save(6, 6);
  save(6, 60);  // "Yes" appears under the pointer
  play("key return\nwait 15\npress slot6.d\nwait 15\nkey right\nkey return\nwait 15");
  EXPECT_FALSE(asked());
  EXPECT_EQ(kept(), (Money{1, 2, 3, 4, -1, 6, -1}));
  save(3, 30);
  play("press question.yes\nwait 15\npress slot2.d\nwait 15\npress question.no\nwait 15");
  EXPECT_EQ(kept(), (Money{1, 2, 30, 4, -1, 6, -1}));
  play("press slot2.d\nwait 15");
  EXPECT_EQ(subject(), text("save.file") + "2");
  play("press question.yes\nwait 15");
  EXPECT_EQ(kept(), (Money{1, -1, 30, 4, -1, 6, -1}));
  save(2, 20);
  EXPECT_FALSE(asked());
  EXPECT_EQ(kept(), (Money{1, 20, 30, 4, -1, 6, -1}));
}

TEST_F(Slots, KeepTheOldSaveOnAFullDisk) {
  answer();  // forgets what other tests heard
  save(1, 1);
  EXPECT_EQ(answer(), "saved");
  Complaints complaints;
  for (int slot : {1, 2}) {
    const FullDisk disk;
    save(slot, 2);
    if (slot == 1) play("press question.yes\nwait 15");
    EXPECT_EQ(told(), text("save.failed"));
    EXPECT_EQ(answer(), "refused");
    play("press question.ok\nwait 15");
  }
  complaints.expect({"file1 couldn't be written", "store VDR4file1 isn't written", "file2 couldn't be written",
                     "store VDR4file2 isn't written"});
  EXPECT_EQ(kept(), (Money{1, -1, -1, -1, -1, -1, -1}));
  save(1, 3);
  play("press question.yes\nwait 15");
  EXPECT_EQ(answer(), "saved");
  EXPECT_EQ(kept()[0], 3);
}

TEST_F(Slots, TellWhatCannotBeDeleted) {
  Complaints complaints;
  save(1, 1);
  stage::finishStores();
  const std::string file = stage::storeFolder() + "/VDR4file1.json";
  std::filesystem::rename(file, file + ".aside");
  std::filesystem::create_directory(file);  // a folder in the place of the save can't be deleted like a file
  play("press slot1.d\nwait 15\npress question.yes\nwait 15");
  EXPECT_EQ(told(), text("save.notDeleted"));
  complaints.expect({"store VDR4file1 can't be read; kept as "});
  std::filesystem::remove(file);
  std::filesystem::rename(file + ".aside", file);
}

// ---------------------------------------------------------------- somebody has started the game twice

TEST(TwoCopies, LoseNothingOfEachOther) {
  Main::start();
  Medals::unlock("firstkill");
  Options::difficulty = Options::EPIC;
  Options::save();
  stage::finishStores();
  ASSERT_TRUE(AnotherProcess("a second copy").endedWell());
  Medals::unlock("overkill");
  Options::music = 10;
  Options::save();
  stage::finishStores();

  for (Medal* medal : Medals::MEDALS) medal->unlocked = medal->aced = false;
  MainMenu::gallery = false;
  Main::start();
  for (auto* won : {"firstkill", "overkill", "lunchtime"}) EXPECT_TRUE(Medals::find(won)->unlocked) << won;
  EXPECT_TRUE(std::exchange(MainMenu::gallery, false));
  EXPECT_EQ(Options::difficulty, Options::EPIC);
  EXPECT_EQ(Options::sound, 20);
  EXPECT_EQ(Options::music, 10);

  // Only a reset takes medals away.
  Medals::resetMedals();
  stage::finishStores();
  Main::start();
  EXPECT_EQ(Medals::countMedals(), 0);
}

const Part copy("a second copy", [] {
  Main::start();
  MainMenu::gallery = true;
  Medals::unlock("lunchtime");
  Options::sound = 20;
  Options::save();
  stage::finishStores();
  return Medals::find("firstkill")->unlocked;
});
