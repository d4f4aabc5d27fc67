// What all services share: preferences, dates, words, built-in answers, links in texts, and keys held by a window.
#include <gtest/gtest.h>
#include <stdlib.h>

#include "services/dates.h"
#include "services/preferences.h"
#include "services/words.h"
#include "stage/clock.h"
#include "stage/http.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "stage/text.h"

using stage::Json;

// Changes count for good only once they are saved. After the save, left becomes 3 and name is
// deleted, but forget() drops both changes, and reading gives 90 and the old name again.
TEST(Services, RememberWhatWasSaved) {
  PlayerPrefs::setString("name", "薇萨");
  PlayerPrefs::setBoolean("agreed", false);
  PlayerPrefs::setInt("left", 90);
  PlayerPrefs::save();
  PlayerPrefs::setInt("left", 3);
  PlayerPrefs::deleteKey("name");
  EXPECT_FALSE(PlayerPrefs::hasKey("name"));
  PlayerPrefs::forget();
  EXPECT_EQ(PlayerPrefs::getInt("left"), 90);
  EXPECT_EQ(PlayerPrefs::getString("name"), "薇萨");
  // The stored value is false, so this asks whether the key is there and not what it holds.
  EXPECT_TRUE(PlayerPrefs::hasKey("agreed"));
  // A text read as a number gives the caller's default, here 7.
  EXPECT_EQ(PlayerPrefs::getInt("name", 7), 7);
  EXPECT_EQ(PlayerPrefs::getString("nothing"), "");
  PlayerPrefs::deleteAll();
  PlayerPrefs::save();
  PlayerPrefs::forget();
  EXPECT_FALSE(PlayerPrefs::hasKey("name"));
  EXPECT_EQ(stage::readStore("tag_playerprefs")["dic"], Json::object());
}

namespace {

// Sets the time zone of the whole process for as long as the object lives. The C library takes up
// a changed TZ reliably only after tzset(), hence the call on both ways. Afterwards TZ is unset,
// whatever it was before.
struct TimeZone {
  explicit TimeZone(const char* name) {
    setenv("TZ", name, 1);
    tzset();
  }
  ~TimeZone() {
    unsetenv("TZ");
    tzset();
  }
};

// Builds a date from local time, so the result depends on the zone in force. The struct tm counts
// years from 1900 and months from 0, and -1 for tm_isdst lets mktime find out whether summer time
// applies. The seconds are then scaled to the unit of Date.
DateUtils::Date date(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
  std::tm there{};
  there.tm_year = year - 1900;
  there.tm_mon = month - 1;
  there.tm_mday = day;
  there.tm_hour = hour;
  there.tm_min = minute;
  there.tm_sec = second;
  there.tm_isdst = -1;
  return DateUtils::Date(std::mktime(&there)) * DateUtils::SECOND;
}

}  // namespace

TEST(Services, WriteDates) {
  using namespace DateUtils;
  const Date march = date(2024, 3, 7, 9, 5, 3);
  // Only the short form pads with zeros; the others write 3, 7 and 9:5:3 as they are.
  EXPECT_EQ(getDayFormat(march) + " " + getDayShortFormat(march) + " " + getTimeFormat(march),
            "2024-3-7 20240307 9:5:3");
  EXPECT_EQ(getChineseDay(march) + getEnglishDay(march), "星期四Thursday");
  EXPECT_FALSE(isWeekend(march));
  EXPECT_TRUE(isWeekend(addDays(march, 2)) && isWeekend(addDays(march, 3)));
  // A day that the target month lacks runs over into the next one: 31 February 2024 is two days
  // past the 29th, so 2 March. In the same way 29 February 2025 becomes 1 March.
  EXPECT_EQ(getDayFormat(getNextMonth(date(2024, 1, 31))), "2024-3-2");
  EXPECT_EQ(getDayFormat(getLastMonth(date(2024, 1, 15))), "2023-12-15");
  EXPECT_EQ(getDayFormat(getNextYear(date(2024, 2, 29))), "2025-3-1");
  // The extra 5 is less than a second and shows that the fine part of a date survives the change
  // of day.
  Date day = date(2024, 2, 11, 23, 59, 59) + 5;
  EXPECT_EQ(getLastDayOfMonth(day), date(2024, 2, 29, 23, 59, 59) + 5);
  EXPECT_EQ(getFristDayOfMonth(day), date(2024, 2, 1, 23, 59, 59) + 5);
  // getFristDayOfMonth changes the date it is given as well as returning it, so day itself is now
  // the 1st.
  EXPECT_EQ(day, date(2024, 2, 1, 23, 59, 59) + 5);
}

TEST(Services, KnowTheClocksOfBeijing) {
  constexpr std::time_t moment = 1711846790;  // ten seconds before summer time begins in Berlin
  // The offset is how far Beijing's clock is ahead of the zone's. Berlin is still on winter time
  // at this moment, one hour ahead of UTC, which leaves 8 - 1 = 7 hours.
  for (auto [zone, offset] : {std::pair("UTC", 8 * 3600), {"Asia/Shanghai", 0}, {"Europe/Berlin", 7 * 3600}}) {
    const TimeZone there(zone);
    stage::setNow(moment);
    EXPECT_EQ(DateUtils::getBJTimestamp(), moment + offset) << zone;
  }
  // now() doesn't jump with summer time.
  const TimeZone berlin("Europe/Berlin");
  // Twenty seconds of ticks cross the change, which comes after ten. Berlin's clock goes from 2:00
  // to 3:00, so the written time is 3:0:10 while now() has grown by just 20.
  for (int i = 0; i < 20 * stage::ticksPerSecond; ++i) stage::tick();
  EXPECT_EQ(stage::now(), moment + 20);
  EXPECT_EQ(DateUtils::getTimeFormat(DateUtils::now()), "3:0:10");
}

TEST(Services, HandleWords) {
  using namespace StringUtils;
  // Trim takes away more than blanks: the exclamation marks go, and of the Chinese word nothing is
  // left. getValidString strips only the ends, including the wide space U+3000.
  EXPECT_EQ(Trim("  abc!! "), "abc");
  EXPECT_EQ(Trim("史莱姆"), "");
  EXPECT_EQ(getValidString(" \u3000a b\t"), "a b");
  const struct {
    const char* text;
    std::vector<std::string> values;
    const char* result;
  } filled[] = {{"{0}-{1}", {"x", "y"}, "x-y"},
                {"{0}{0}", {"a"}, "aa"},
                {"{0}", {"{1}", "z"}, "z"},
                {"{0} {1}", {"a"}, "a {1}"},
                {"{0}", {"{0}"}, "{0}"}};
  // Values are filled in one after another over the whole text. In the third case {0} becomes {1},
  // which the next value turns into z. A placeholder without a value stays, and a value that
  // contains its own placeholder isn't filled again.
  for (auto& one : filled) EXPECT_EQ(formate(one.text, one.values), one.result);
  // The empty text counts as a number, so callers that need digits must check for it themselves.
  EXPECT_TRUE(isNumberString("") && isNumberString("042") && !isNumberString("4 2"));
  EXPECT_TRUE(isAlphanumericString("Vuza4") && !isAlphanumericString("ab_1") && !isAlphanumericString("é"));
  // An empty array gives one empty string and not an empty list.
  EXPECT_EQ(getJsonArray("[]"), std::vector<std::string>{""});
  EXPECT_EQ(getJsonArray("[\"a\",2]"), (std::vector<std::string>{"a", "2"}));
  EXPECT_EQ(getJsonPairValue("a:b:c"), "b");
  EXPECT_FALSE(getJsonPairValue("a"));
  // A blank becomes %20 and not a plus sign, and the tilde is escaped although the other signs
  // here are kept.
  EXPECT_EQ(stringEncode("a b~@*_+-./", "utf-8"), "a%20b%7E@*_+-./");
  EXPECT_EQ(stringEncode("é", "iso-8859-1"), "%E9");
  // Each level of nesting adds one more bar to the line, and the letter in brackets tells numbers,
  // strings and booleans apart.
  EXPECT_EQ(getObjectString(Json::object({{"a", Json::array({1, "x"})}, {"b", true}})),
            "\n|__a=>\n|__|__0=>1 (n)\n|__|__1=>x (s)\n|__b=>true (b)\n");
}

// ---------------------------------------------------------------- below them

TEST(Services, AreAnsweredWithinTheProgram) {
  std::string heard;
  stage::answerHere("https://shop.invalid", [&](const stage::HttpAsked& asked) {
    heard += asked.method + asked.path + "?" + stage::formEncoded(asked.query) + asked.body + " ";
    if (asked.path == "/late") return stage::HttpAnswer{.late = 5};
    if (asked.path == "/silent") return stage::HttpAnswer{.silent = true};
    if (asked.path == "/gone") return stage::HttpAnswer{.status = 0};
    return stage::HttpAnswer{.body = "fine"};
  });
  std::string log;
  const long start = stage::ticks();
  auto ask = [&](const std::string& place) {
    return stage::askHttp({.url = "https://shop.invalid" + place, .timeout = 1},
                          [&, place](const stage::HttpReply& reply) {
                            log += place + "=" + std::to_string(reply.status) + reply.body + "@" +
                                   std::to_string(stage::ticks() - start) + " ";
                          });
  };
  // Port 443 is the default for https, so the last address still belongs to the host answered
  // here. The handler gets its path and query taken apart and decoded.
  for (auto* place : {"/silent", "/late", "/gone", ":443/a%20b?c=1"}) ask(place);
  stage::cancelHttp(ask("/cancelled"));
  // No reply arrives inside the call that asks; the first can come with the next tick.
  EXPECT_EQ(log, "");
  for (int i = 0; i < 40; ++i) stage::tick();
  // The numbers after @ are ticks since the start. Ordinary replies take 1, the late one 1 + 5 =
  // 6, and the silent one ends with status 0 at 31, when its second is up. The cancelled request
  // was heard by the handler but is never reported.
  EXPECT_EQ(log, "/gone=0@1 :443/a%20b?c=1=200fine@1 /late=200@6 /silent=0@31 ");
  EXPECT_EQ(heard, "GET/silent? GET/late? GET/gone? GET/a b?c=1 GET/cancelled? ");
  // Other hosts with a similar name aren't answered.
  heard.clear();
  stage::cancelHttp(stage::askHttp({.url = "https://shop.invalidated.invalid/"}, {}));
  EXPECT_EQ(heard, "");
  // The handler refers to this test's local variables, so it is replaced by an empty one before
  // they go.
  stage::answerHere("https://shop.invalid", {});
}

TEST(Services, LinksStandOnTheirWords) {
  const std::string text = "Read the long agreement here";
  const std::size_t from = text.find("long"), to = text.find(" here");
  stage::TextStyle style{.size = 20};
  const auto one = stage::textBoxes(text, style, from, to);
  ASSERT_EQ(one.size(), 1u);
  EXPECT_NEAR(one[0].x, stage::measureText("Read the ", style).width, 1);
  EXPECT_NEAR(one[0].width, stage::measureText("long agreement", style).width, 1);
  // The line now ends in the middle of the link, which breaks it into two boxes. The second starts
  // at the left edge, one line further down.
  style.width = one[0].x + one[0].width / 2;
  const auto two = stage::textBoxes(text, style, from, to);
  ASSERT_EQ(two.size(), 2u);
  EXPECT_EQ(two[1].x, 0);
  EXPECT_EQ(two[1].y, 20 * style.lineHeight);
}

TEST(Services, AWindowHoldsTheKeys) {
  std::string game, window;
  for (auto kind : {stage::Input::keyDown, stage::Input::keyUp})
    stage::listen(kind, [&](const stage::Input& input) { game += input.key; });
  // One stroke is three inputs: key down, the letter it writes, and key up.
  auto hit = [](const std::string& key) {
    stage::input({stage::Input::keyDown, {}, key});
    stage::input({stage::Input::letters, {}, key});
    stage::input({stage::Input::keyUp, {}, key});
    stage::tick();
  };
  auto& clip = stage::root().make<stage::Clip>();
  // The game hears this press because no window holds the keys yet. That is the w at the start of
  // what it collects.
  stage::input({stage::Input::keyDown, {}, "w"});
  stage::tick();
  stage::holdKeys(clip, [&](const stage::Input& input) { window += input.key; }, {0, 0, 10, 10});
  EXPECT_FALSE(stage::writingAt().empty());
  hit("a");
  // The window hears the press and the letter, hence two of them.
  EXPECT_EQ(window, "aa");
  EXPECT_EQ(game, "wa");  // everybody hears when a key is released
  // Removing the clip is enough to give the keys back. The game then hears b going down and up; it
  // doesn't listen for letters.
  clip.remove();
  hit("b");
  EXPECT_EQ(game, "wabb");
  EXPECT_EQ(window, "aa");
  EXPECT_TRUE(stage::writingAt().empty());
}
