/*
 * Checks that JSON records outlive failed writes, broken files and a killed process. A write shows
 * in `readStore` at once, while its callback waits for `tick`. Tests therefore call `tick` or
 * `finishStores` before they look at the files a store has written. One test starts the `Part` at
 * its side as another process and kills it in the middle of its work. The last two cover plain
 * file access and the digests.
 */
#include "stage/store.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "another_process.h"
#include "complaints.h"
#include "stage/digest.h"
#include "stage/mailbox.h"

namespace files = std::filesystem;
using stage::Json;

namespace {

// The killed writer uses this too, as both processes must find the same folder.
files::path storesFolder() { return files::temp_directory_path() / "stores"; }

// Takes the folder away after each test, with all that is in it, so no record reaches the next
// one.
class Store : public testing::Test {
 protected:
  const files::path folder = storesFolder();
  void SetUp() override {
    files::create_directories(folder);
    stage::storeFolder(folder);
  }
  void TearDown() override {
    stage::storeFolder("");
    files::remove_all(folder);
  }
  // Goes past the stores, so a file can have contents that no store would write.
  void put(const std::string& file, const std::string& text) { stage::writeFile(folder / file, text); }
};

void tick() {
  stage::awaitReplies(5);
  stage::deliver();
}

// The number stands at both ends of three million equal letters, so a record that is cut off or
// mixed from two can't equal a whole one. 27 gives the letter "b".
Json largeRecord(int number) { return Json::array({number, std::string(3'000'000, char('a' + number % 26)), number}); }

}  // namespace

TEST_F(Store, GivesBackTheNewestRecord) {
  std::vector<int> order;
  for (int i = 0; i < 20; i++)
    stage::writeStore("VDR4file1", Json::object({{"area", i}}),
                      [&order, i](bool saved) { order.push_back(saved ? i : -1); });
  EXPECT_EQ(stage::readStore("VDR4file1")["area"].whole(), 19);
  EXPECT_TRUE(order.empty());  // results are delivered in a tick
  tick();
  // Each of the 20 writes gets its answer, in the order of the calls, even if a newer record has
  // replaced its own.
  EXPECT_EQ(order.size(), 20u);
  EXPECT_TRUE(std::is_sorted(order.begin(), order.end()));
  EXPECT_EQ(stage::readFile(folder / "VDR4file1.json"), R"({"area":19})");

  stage::deleteStore("VDR4file1");
  EXPECT_TRUE(stage::readStore("VDR4file1").isNull());
  stage::finishStores();
  EXPECT_FALSE(files::exists(folder / "VDR4file1.json"));
}

TEST_F(Store, NeverOverwritesWhatItCannotRead) {
  put("read.json", "{\"half\":");
  put("written.json", "the player's own notes");
  EXPECT_TRUE(stage::readStore("read").isNull());
  stage::writeStore("read", 1);
  // Unlike "read", this one wasn't read before, so the write itself must find the foreign text and
  // put it aside.
  stage::writeStore("written", 2);
  stage::finishStores();
  EXPECT_EQ(stage::readFile(folder / "read.broken-1.json"), "{\"half\":");
  EXPECT_EQ(stage::readFile(folder / "written.broken-1.json"), "the player's own notes");
  EXPECT_EQ(stage::readStore("read"), Json(1));
  EXPECT_EQ(stage::readStore("written"), Json(2));
}

TEST_F(Store, WaitsForNobody) {
  ASSERT_EQ(mkfifo((folder / "pipe.json").c_str(), 0600), 0);  // reading it would block for ever
  EXPECT_TRUE(stage::readStore("pipe").isNull());
  // The pipe is renamed like a broken file, and an ordinary file takes its place.
  stage::writeStore("pipe", 1);
  stage::finishStores();
  EXPECT_EQ(stage::readFile(folder / "pipe.json"), "1");
  EXPECT_TRUE(files::exists(folder / "pipe.broken-1.json"));
}

TEST_F(Store, TellsWhenSavingFailed) {
  put("file", "");
  stage::storeFolder(folder / "file");  // no folder can be made there
  Complaints complaints;
  std::vector<bool> news;
  // Only "fine" is a proper name, and it fails for want of a folder.
  for (const std::string name : {"fine", "../escape", "a/b", "", ".hidden"})
    stage::writeStore(name, 1, [&](bool saved) { news.push_back(saved); });
  tick();
  EXPECT_EQ(news, std::vector<bool>(5, false));
  complaints.expect({"not a name for a store: ../escape", "not a name for a store: a/b",
                     "not a name for a store: ", "not a name for a store: .hidden", "store fine can't be read"});
  // From `folder / "file"`, the name "../escape" would lead here.
  EXPECT_FALSE(files::exists(folder / "escape.json"));
}

TEST_F(Store, StaysWholeWhenTheGameIsKilledWhileWriting) {
  // Half-written files of an earlier run are deleted, but not new ones: another copy may be writing them.
  put("large.json.AB12CD", "[1, \"aa");
  put("large.json.EF34GH", "[1, \"aa");
  files::last_write_time(folder / "large.json.AB12CD", files::file_time_type::clock::now() - std::chrono::hours(2));
  int last = -1;
  for (int round = 0; round < 6; round++) {
    AnotherProcess writer("write until killed");
    const auto started = files::file_time_type::clock::now();
    // A file from the round before is older than `started`, so this waits for a record by the new
    // writer.
    while (!files::exists(folder / "large.json") || files::last_write_time(folder / "large.json") < started)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // From 0 to 35 milliseconds, so that the kill meets the writer at different points.
    std::this_thread::sleep_for(std::chrono::milliseconds(7 * round));
    writer.kill();
    const Json record = stage::readStore("large");
    const int number = record.at(0).whole(-1);
    // The writer goes on from the stored number, so a round that lost the record would fall back.
    // An unreadable one gives -1 and fails in the first round too.
    EXPECT_GT(number, last);
    EXPECT_EQ(record, largeRecord(number));
    last = number;
  }
  EXPECT_FALSE(files::exists(folder / "large.json.AB12CD"));
  EXPECT_TRUE(files::exists(folder / "large.json.EF34GH"));
}

const Part writer("write until killed", []() -> bool {
  stage::storeFolder(storesFolder());
  // Without a record this begins at 0. There is no end condition; the test kills the process.
  for (int number = stage::readStore("large").at(0).whole(-1) + 1;; number++) {
    stage::writeStore("large", largeRecord(number));
    stage::finishStores();
  }
});

TEST(File, ReadsOnlyOrdinaryOnes) {
  EXPECT_FALSE(stage::readFile("/dev/zero"));
  EXPECT_FALSE(stage::readFile("/tmp"));
  EXPECT_FALSE(stage::readFile("/no/such.meow"));
  // The program's own file is an ordinary one, but longer than the 10 given here.
  EXPECT_FALSE(stage::readFile("/proc/self/exe", 10));
  EXPECT_FALSE(stage::writeFile("/no/such.meow", "text"));
}

TEST(Digest, FollowsThePublishedForms) {
  // The length is needed because the text begins with a zero byte: 1 + 1 + 3 bytes in UTF-8.
  const std::string all("\0\xff猫", 5);
  EXPECT_EQ(stage::toBase64(all), "AP/njKs=");
  EXPECT_EQ(stage::fromBase64("AP/n\r\njKs="), all);
  // In turn: a group cut short, padding in the middle, too much padding, and twice characters
  // outside the alphabet.
  for (const std::string broken : {"AP/", "AP/njK==s", "A===", "{\"a\":1}", "AP_n"})
    EXPECT_FALSE(stage::fromBase64(broken)) << broken;
  EXPECT_EQ(stage::md5("abc"), "900150983cd24fb0d6963f7d28e17f72");
  EXPECT_EQ(stage::toBase64(stage::hmacSha1("Jefe", "what do ya want for nothing?")), "7/zfauXrL6LSdBbV8YTfnCWafHk=");
}
