// The limits that parents set, and the code that lifts them.
#include "services/adolescent_mode.h"

#include <gtest/gtest.h>

#include "data/texts.h"
#include "interface/field.h"
#include "on_overlay.h"
#include "services/preferences.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "stage/clock.h"
#include "stage/http.h"

namespace {

// Drives the time limit, the night hours and the code by scripts of presses, typing and waits, and
// reads titles and texts back from the overlay. A test sets the clock with itIs, switches the mode
// on with switchOn, then plants minutes or a stored code in PlayerPrefs and calls enter, which
// starts the game again on those values. So leave has to come before enter, and the clock before
// both. Waits count ticks, 1800 to a minute of play.
class AdolescentMode : public Overlay {
 protected:
  static void itIs(int hour, int minute, int day = 7) {
    std::tm there{};
    there.tm_year = 124;
    there.tm_mon = 2;
    there.tm_mday = day;
    there.tm_hour = hour;
    there.tm_min = minute;
    there.tm_sec = 1;
    // With -1, mktime finds out itself whether summer time holds, so the hour given is the local
    // hour in any time zone.
    there.tm_isdst = -1;
    stage::setNow(std::mktime(&there));
  }
  // Starts the game anew on the same computer and opens this mode.
  void enter() {
    // The hour is read before the start and set again after it, so the model sees the time the
    // test chose, whatever the start does to the clock.
    const std::time_t now = stage::now();
    play("start");
    stage::setNow(now);
    VerifyQelmAdolescentModel::Instance->startAdolescentModel();
  }
  // Switches the mode on with the code 0420, up to the panel whose button starts the count.
  void switchOn() {
    enter();
    play("press window_button2\npress window_button2\ntype 0420\nkey return\ntype 0420\nkey return");
    // A failed ASSERT leaves only this helper; the test that called it goes on.
    ASSERT_EQ(title(), text("adolescent.on"));
  }
  // Gives the title of the first panel directly inside the current one, or an empty string when
  // there is none, which the tests take to mean that no window is open.
  std::string title() {
    for (auto& clip : panels().currentPanel()->children())
      if (auto* panel = dynamic_cast<kit::Panel*>(clip.get())) return panel->title;
    return "";
  }
  // The result of find is used unchecked, so call this only while the panel for typing a code is
  // there.
  std::string message() { return static_cast<kit::Label*>(stage::root().find("overlay.input_message"))->text; }
  std::string left() {
    // Without the text of the time left the answer is empty, so a test can also expect that no
    // notice is shown.
    auto* words = stage::root().find("overlay.time_text_content");
    return words ? static_cast<kit::Label*>(words)->text : "";
  }
  static std::string minutes(int count) {
    std::string words = text("adolescent.minutes");
    return words.replace(words.find("{0}"), 3, std::to_string(count));
  }
  // Plants the minutes left for today. The save also writes whatever the test put into PlayerPrefs
  // just before.
  static void leave(int minutes) {
    PlayerPrefs::setInt("AntiAddictionTime", minutes);
    PlayerPrefs::save();
  }
};

}  // namespace

TEST_F(AdolescentMode, WantsACodeOfFourDigitsTwice) {
  itIs(12, 0);
  enter();
  EXPECT_EQ(title(), text("service.notice"));
  play("press window_button2\npress window_button0\npress window_button2\npress window_button2");
  EXPECT_EQ(title(), text("adolescent.setCode"));
  const struct {
    const char* written;
    std::string answer;
  } codes[] = {{"", text("adolescent.empty")},
               {"x", text("adolescent.empty")},  // letters aren't accepted
               {"123", text("adolescent.notFour")},
               {"12345", text("adolescent.setCodeText")}};
  // A refused entry has to leave the field empty: with 123 still in it, 12345 would be cut to
  // 1231. Cut to its first four digits it is 1234, the code that the confirmation below accepts.
  for (auto& one : codes) {
    play("type " + std::string(one.written) + "\nkey return");
    EXPECT_EQ(message(), one.answer) << one.written;
  }
  EXPECT_EQ(title(), text("adolescent.confirm"));
  // A confirmation that differs doesn't discard the first entry, so 1234 alone is enough
  // afterwards.
  play("type 1235\nkey return");
  EXPECT_EQ(message(), text("adolescent.differs"));
  play("type 1234\nkey return");
  EXPECT_EQ(title(), text("adolescent.on"));
  // Changing the code takes the old one.
  play("press window_button0\ntype 1235\nkey return");
  EXPECT_EQ(message(), text("adolescent.wrong"));
  // 12x4 doesn't give four digits, and when a code is changed the answer is another text than when
  // it is first set.
  play("type 1234\nkey return\ntype 12x4\nkey return");
  EXPECT_EQ(message(), text("adolescent.notDigits"));
  play("type 9999\nkey return\ntype 9999\nkey return");
  EXPECT_EQ(title(), text("adolescent.on"));
  // Switching off asks for the code as well, and after the change only the new one counts.
  play("press window_button1\ntype 1234\nkey return");
  EXPECT_EQ(message(), text("adolescent.wrong"));
  play("type 9999\nkey return");
  EXPECT_EQ(title(), text("adolescent.mode"));
  enter();
  EXPECT_EQ(title(), text("service.notice"));  // the notice comes only while the mode is off
}

TEST_F(AdolescentMode, KeepsTheCodeThroughTheYears) {
  itIs(12, 0);
  switchOn();
  const std::string kept = PlayerPrefs::getString("AntiAddictionPassword");
  // What is stored must not contain the code as it was typed.
  EXPECT_EQ(kept.find("0420"), kept.npos);
  for (int evening = 0; evening < 2; ++evening) {
    enter();
    play("wait 95\npress button_antiAddiction");
    EXPECT_EQ(title(), text("adolescent.on"));
    // Starting again and opening the mode must leave the stored string exactly as it was.
    EXPECT_EQ(PlayerPrefs::getString("AntiAddictionPassword"), kept);
  }
  const struct {
    std::string kept, code;
  } cases[] = {{kept, "0420"},
               {"0815", "0815"},  // as the first versions kept it
               {"00000000000000000000000000000000$53c2d06b9c125ec7e0031e3f89c7ba3638fe40da", "0000"},
               {"000102030405060708090a0b0c0d0e0f$da2f9ffc81ec9f5359fd1c074f76b5e1fefc7f6f", "1234"},
               {"ffffffffffffffffffffffffffffffff$1495ebf93512f0ad850dede0476e769627515495", "9999"},
               {"5a5a5a5a5a5a5a5a5a5a5a5a5a5a5a5a$318be0765726a87095e2abcf5f51c2f7cd582858", "0420"},
               {"a0a0a0a0a0a0a0a0a0a0a0a0a0a0a0a0$58514c5d45a7492eea3d31c17105b83149bd513f", "1234"}};
  // Each stored string is paired with the code that opens it, so a change in how codes are checked
  // that shuts out strings already stored fails here. With no minutes left the game asks for the
  // code at once; 7777 belongs to none of them.
  for (auto& one : cases) {
    PlayerPrefs::setBoolean("AntiAddictionOpen", true);
    PlayerPrefs::setString("AntiAddictionPassword", one.kept);
    leave(0);
    enter();
    play("type 7777\nkey return");
    EXPECT_EQ(message(), text("adolescent.wrong")) << one.kept;
    play("type " + one.code + "\nkey return");
    EXPECT_EQ(shown(), "blank_panel") << one.kept;
  }
  // A mode without a valid code is ignored: nobody could ever switch it off.
  for (auto* broken : {"", "12", "$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$$"}) {
    PlayerPrefs::setBoolean("AntiAddictionOpen", true);
    PlayerPrefs::setString("AntiAddictionPassword", broken);
    PlayerPrefs::save();
    enter();
    // The notice comes only while the mode is off, so seeing it shows that the stored "on" didn't
    // count.
    EXPECT_EQ(title(), text("service.notice")) << broken;
  }
}

TEST_F(AdolescentMode, SleepsAtNight) {
  itIs(12, 0);
  switchOn();
  play("press window_button2");
  const struct {
    int hour, minute, left;
    const char* after;  // the panel shown when these minutes are over
  } cases[] = {{7, 59, 3, nullptr},
               {8, 0, 3, "adolescent.over"},
               {21, 56, 3, "adolescent.over"},
               {21, 57, 3, "adolescent.curfew"},
               {21, 59, 1, "adolescent.curfew"},
               {22, 0, 3, nullptr}};
  // The day runs from 8:00 until 22:00. Three minutes from 21:56 end at 21:59, so the minutes are
  // over; from 21:57 they end at 22:00, and then the night is given as the reason.
  for (auto& one : cases) {
    itIs(one.hour, one.minute);
    leave(one.left);
    enter();
    EXPECT_EQ(title(), text(one.after ? "adolescent.left" : "adolescent.curfew")) << one.hour << ":" << one.minute;
    if (!one.after) continue;
    // Looks ten ticks before the end and ten after it: three minutes are 5400 ticks, so the game
    // is still open at 5390 and closed at 5410.
    play("wait " + std::to_string(one.left * 1800 - 10) + "\nexpect Overlay.panel=blank_panel\nwait 20");
    EXPECT_EQ(title(), text(one.after)) << one.hour << ":" << one.minute;
  }
}

TEST_F(AdolescentMode, CountsTheMinutesOfADay) {
  itIs(12, 0);
  switchOn();
  play("press window_button2\nwait 3600");
  // Two minutes of the 90 that a day allows are used up.
  EXPECT_EQ(PlayerPrefs::getInt("AntiAddictionTime"), 88);
  const struct { int before, after; } cases[] = {{17, 0}, {16, 15}, {15, 0}, {11, 10}, {6, 5}, {5, 0}};
  // The waits add up to 1805 ticks, just over a minute. A notice returns at 15, 10 and 5 minutes
  // left, so 16 leads to one and 17 or 15 doesn't; an after of 0 stands for no notice.
  for (auto& one : cases) {
    leave(one.before);
    enter();
    EXPECT_EQ(left(), minutes(one.before));
    play("wait 95\nexpect Overlay.panel=blank_panel\nwait 1710");
    EXPECT_EQ(left(), one.after ? minutes(one.after) : "") << one.before;
  }
  // When the notice of the time left goes, another window stays open.
  leave(16);
  enter();
  play("wait 1805");
  panels().openWindowOfOneButton("t", "w", "a", {});
  play("wait 95\nexpect Overlay.panel=window_panel");
  leave(1);
  enter();
  play("press 50,50\nwait 1805");
  EXPECT_EQ(title(), text("adolescent.over"));
  // A new start on the same day doesn't bring the minutes back.
  enter();
  EXPECT_EQ(title(), text("adolescent.over"));
  // The next day begins while the game is running: the model is called directly, without a new
  // start, and has to grant the full 90 minutes again.
  itIs(8, 0, 8);
  VerifyQelmAdolescentModel::Instance->startAdolescentModel();
  EXPECT_EQ(left(), minutes(90));
  VerifyQelmAdolescentModel::Instance->openGame();
  play("wait 95\nexpect Overlay.panel=blank_panel");
}

// Neither the store's replies nor the wrong buttons reopen the game, and it never ends while a code is typed.
TEST_F(AdolescentMode, StaysClosedWithoutTheCode) {
  itIs(12, 0);
  switchOn();
  play("press window_button2");
  Settings::set("player.id", "7");
  Settings::set("guardian.code", "1111");
  for (bool night : {true, false}) {
    leave(0);
    // At night both reasons hold, as no minutes are left either, and the curfew is the one shown.
    if (night) itIs(23, 0);
    else itIs(13, 0);
    enter();
    // Hides the method left() inside this loop; it tells whether the game asked to quit.
    bool left = false;
    panels().onQuit = [&] { left = true; };
    const std::string reason = text(night ? "adolescent.curfew" : "adolescent.over");
    EXPECT_EQ(title(), reason);
    if (night) play("press window_button0");
    // More than two minutes pass with half a code typed, and the field has to keep it.
    play("type 04\nwait 3700");
    auto* line = stage::root().find("overlay.input_text");
    ASSERT_TRUE(line);
    EXPECT_EQ(dynamic_cast<Field&>(*line).text, "04");
    // The reply has to be set before the wait in which it is fetched. Its message is shown, but
    // closing that window leads back to the same reason.
    StandIns::next("/qelm/heartbeat", {{.body = "{\"code\":401,\"message\":\"No\"}"}});
    play("press input_button1\npress window_button1\nwait 1800");
    EXPECT_EQ(words(), "No");
    play("press window_button2\nwait 3");
    EXPECT_EQ(title(), reason);
    if (night) play("press window_button0\npress input_button0");
    EXPECT_EQ(title(), reason);
    if (night) play("press window_button0");
    // The code set by switchOn was 0420; the one from the settings opens the game, too.
    play("type 1111\nkey return");
    EXPECT_EQ(title(), night ? text("adolescent.mode") : "");
    EXPECT_FALSE(left);
    // At night the code leads to the panel of a mode switched off, so it is switched on again for
    // the round by day.
    if (night) PlayerPrefs::setBoolean("AntiAddictionOpen", true);
  }
}

TEST_F(AdolescentMode, TellsHowToResetACode) {
  itIs(12, 0);
  switchOn();
  play("press window_button0\npress input_button1");
  EXPECT_EQ(words(), text("adolescent.noReset"));
  Settings::set("guardian.mail", "help@example.com");
  // The first message has to be closed before the button beneath it can be pressed again.
  play("press window_button1\npress input_button1");
  EXPECT_NE(words().find("help@example.com"), std::string::npos);
  play("press window_button1");
  // Closing the message returns to the change of the code, which wasn't broken off.
  EXPECT_EQ(title(), text("adolescent.change"));
}
