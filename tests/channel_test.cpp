/*
 * Checks how named messages travel, first inside one process and then between two. Each direction
 * has its own name: the test listens on toGame, and the echo part at the end listens on toWrapper
 * in the second process. A sender may pass a callback that learns later whether the message
 * arrived, so the tests wait with tickUntil or deliver() before they look.
 */
#include "stage/channel.h"

#include <gtest/gtest.h>

#include <optional>

#include "another_process.h"
#include "stage/mailbox.h"

using stage::Channel, stage::Json;

namespace {

const std::string toGame = "VDR4toGame-test", toWrapper = "app#Valdrune4:VDR4toWrapper-test";

}  // namespace

TEST(Channel, ToNobodyFailsInTheNextTick) {
  std::optional<bool> delivered;
  // The optional tells "no answer yet" from "failed": it must still be empty after sending and
  // hold false after deliver().
  stage::sendMessage("nobody", "loadOptions", Json::array(), [&](bool arrived) { delivered = arrived; });
  EXPECT_FALSE(delivered);
  stage::deliver();
  EXPECT_EQ(delivered, false);
}

TEST(Channel, HasOneListener) {
  std::vector<std::string> heard;
  Channel first(toGame, [&](const std::string& name, const Json&) { heard.push_back(name); });
  Channel second(toGame, [&](const std::string&, const Json&) { heard.push_back("wrong"); });
  EXPECT_TRUE(first.isOpen());
  EXPECT_FALSE(second.isOpen());
  stage::sendMessage(toGame, "one");
  stage::sendMessage(toGame, "two");
  EXPECT_TRUE(tickUntil([&] { return heard.size() == 2; }));
  EXPECT_EQ(heard, (std::vector<std::string>{"one", "two"}));

  // Sent while first is open, but first closes before deliver(), so the count stays at 2.
  stage::sendMessage(toGame, "too late");
  stage::awaitReplies(5);
  first.close();
  stage::deliver();
  EXPECT_EQ(heard.size(), 2u);
  EXPECT_TRUE(Channel(toGame, {}).isOpen());
  EXPECT_FALSE(Channel("../elsewhere", {}).isOpen());
}

TEST(Channel, TalksToAnotherProcess) {
  const std::string piece(35'000, 'x');
  std::vector<Json> pieces;
  bool ready = false, delivered = false;
  Channel game(toGame, [&](const std::string& name, const Json& arguments) {
    if (name == "ready") ready = true;
    if (name == "meowToStore") pieces.push_back(arguments);
  });
  // game must be listening before this starts, since echo says "ready" just once and asks for no
  // receipt.
  AnotherProcess wrapper("echo");
  ASSERT_TRUE(tickUntil([&] { return ready; }));
  stage::sendMessage(toWrapper, "saveToMeow", Json::array({"options", piece, 0}),
                     [&](bool arrived) { delivered = arrived; });
  ASSERT_TRUE(tickUntil([&] { return pieces.size() == 2 && delivered; }));  // the receipt may come after the echo
  EXPECT_EQ(pieces[0], Json::array({piece, "options", 0}));
  EXPECT_EQ(pieces[1], Json::array({"", "options", -1}));
  EXPECT_TRUE(wrapper.endedWell());

  // A process that is killed leaves its channel to the next one, and until then messages fail.
  AnotherProcess killed("echo");
  ready = false;
  ASSERT_TRUE(tickUntil([&] { return ready; }));
  killed.kill();
  // delivered is still true from the first process, so only this message's failure can turn it
  // false.
  stage::sendMessage(toWrapper, "testConnection", Json::array(), [&](bool arrived) { delivered = arrived; });
  EXPECT_TRUE(tickUntil([&] { return !delivered; }));
  EXPECT_TRUE(Channel(toWrapper, {}).isOpen());
}

const Part echo("echo", [] {
  int sent = 0;
  Channel wrapper(toWrapper, [&](const std::string& name, const Json& arguments) {
    if (name != "saveToMeow") return;
    // Adds 1 for a message that arrived and 0 for one that failed, so the part waits for both
    // answers to be received before it ends.
    const auto count = [&](bool arrived) { sent += arrived; };
    stage::sendMessage(toGame, "meowToStore", Json::array({arguments.at(1), arguments.at(0), arguments.at(2)}), count);
    stage::sendMessage(toGame, "meowToStore", Json::array({"", arguments.at(0), -1}), count);
  });
  stage::sendMessage(toGame, "ready");
  return tickUntil([&] { return sent == 2; });
});
