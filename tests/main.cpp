// Tests have a profile, temporary files and channels of their own, so that nobody's saves and medals are touched and
// nothing stays behind. Programs that a test starts share them.
#include "shell/main.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>
#include <utility>

#include "another_process.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "save/save_transfer.h"
#include "services/facade.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "stage/clock.h"
#include "stage/log.h"
#include "stage/picture.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/medals.h"
#include "state/options.h"
#include "state/progress.h"
#include "state/wrapper.h"

namespace {

const struct Profile {
  char folder[32] = "/tmp/valdrune4-tests-XXXXXX";
  bool own = !getenv("VALDRUNE_TESTS") && mkdtemp(folder);
  Profile() {
    setenv("LC_ALL", "C", 1);
    setenv("LANGUAGE", "zh", 1);  // the first start is in Chinese, whatever the desktop's language
    if (!own) return;
    for (auto* name : {"HOME", "TMPDIR", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "VALDRUNE_TESTS"}) setenv(name, folder, 1);
  }
  ~Profile() {
    std::error_code ignored;
    if (own) std::filesystem::remove_all(folder, ignored);
  }
} profile;

// Each test finds the game as it is when it has never been played, whatever ran before it. Whatever the game logs
// during a test is a complaint and fails it; for those that a test provokes, see complaints.h.
struct FreshStart : testing::EmptyTestEventListener {
  int logged = 0;
  void OnTestStart(const testing::TestInfo&) override {
    stage::finishDrawing();  // painters read the environment, which some tests change
    Wrapper::close();
    SaveData::closeTransfer();
    if (Battle::stage) Battle::teardown();
    stage::clear();
    stage::finishStores();
    stage::storeFolder("");
    for (std::string file :
         {"autosave", "file1", "file2", "file3", "file4", "file5", "file6", "file7", "misc", "options"}) {
      stage::deleteStore("VDR4" + file);
      stage::deleteStore("VDR5" + file);
    }
    for (auto* store : {"tag_playerprefs", "VerifyController", "VDR5here"}) stage::deleteStore(store);
    stage::finishStores();
    VerifyTool::close();
    VerifyTool::lastKeyDownTime = 0;
    StandIns::forget();
    Settings::reset();
    stage::setNow(0);
    Options::clearCheats();
    Options::enableStores = Options::applicationFeatures = true;
    SaveData::endlessBattlesScore = 0;
    Medals::resetMedals();
    Main::start();
    static const stage::Json options = Options::record();
    Options::load(options);
    Main::initState();
  }
  void OnTestEnd(const testing::TestInfo&) override {
    EXPECT_EQ(stage::logCount(), std::exchange(logged, stage::logCount())) << "something was logged";
  }
};

}  // namespace

int main(int count, char** words) {
  if (count == 3 && words[1] == AnotherProcess::PLAY) {
    const auto part = Part::all().find(words[2]);
    return part != Part::all().end() && part->second() ? 0 : 1;
  }
  testing::InitGoogleTest(&count, words);
  testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
  const int result = RUN_ALL_TESTS();
  stage::stopDrawing();
  return result;
}
