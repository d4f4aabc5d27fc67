// The reports of play time to the store, and what the game does with its answers.
#include <gtest/gtest.h>

#include "data/texts.h"
#include "on_overlay.h"
#include "services/device.h"
#include "services/facade.h"
#include "services/preferences.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "services/start_flow.h"
#include "stage/clock.h"
#include "stage/http.h"
#include "state/debug.h"

using stage::HttpAnswer;

namespace {

constexpr char SERVICE[] = "/qelm/heartbeat";

HttpAnswer reply(int code, const std::string& result = "\"interval\":60", const std::string& message = "") {
  return {.body =
              "{\"code\":" + std::to_string(code) + ",\"message\":\"" + message + "\",\"result\":{" + result + "}}"};
}

// A notice of the store: "window" with so many buttons, or "banner".
std::string popup(const std::string& kind, int buttons = 1, const std::string& func = "exit_popup") {
  std::string all;
  for (int i = 0; i < buttons; ++i)
    all += std::string(i ? "," : "") + "{\"name\":\"b" + std::to_string(i) + "\",\"func\":\"" + func + "\"}";
  return "{\"type\":" + std::string(kind == "window" ? "1" : "\"2\"") +
         ",\"title\":\"Store\",\"content\":\"Hello\",\"buttons\":[" + all + "]}";
}

class Heartbeat : public Overlay {
 protected:
  // Starts the game with an account at the store, which gives these answers.
  void begin(std::vector<HttpAnswer> answers) {
    Settings::set("player.id", "7&x");
    StandIns::next(SERVICE, std::move(answers));
    PlayerPrefs::setBoolean(VerifyQelm::AgreePolicyKey, true);
    PlayerPrefs::save();
    stage::setNow(1700000000);
    play("open\nuntil Overlay.panel=logo_panel 200\nwait 63");
  }
  static std::vector<std::string> reports() {
    std::vector<std::string> all;
    for (auto& asked : StandIns::asked()) {
      if (asked.path != SERVICE) continue;
      const std::string query = stage::formEncoded(asked.query);
      all.push_back(query.substr(0, query.find("&bogus")));
    }
    return all;
  }
  bool banner() { return stage::root().find("overlay.popup_panel"); }
  std::string error() { return "|" + text("service.quit") + "||" + text("service.retry"); }
};

const std::string FIRST = "ptid=1020&gid=1001&uid=7%26x";

}  // namespace

TEST_F(Heartbeat, ReportsWhoPlaysForHowLong) {
  begin({reply(200, "\"interval\":\"10\",\"token\":\"a&b\",\"idcard_status\":2"),
         reply(200, "\"interval\":20,\"token\":\"c\",\"idcard_status\":1")});
  play("wait 280");
  EXPECT_EQ(reports(), std::vector<std::string>{FIRST});
  play("wait 30");
  ASSERT_EQ(reports().size(), 2u);
  EXPECT_EQ(reports()[1], FIRST + "&is_adult=2&token=a%26b&duration=10");
  play("wait 580");  // one interval after the last reply
  EXPECT_EQ(reports().size(), 2u);
  play("wait 30");
  ASSERT_EQ(reports().size(), 3u);
  EXPECT_EQ(reports()[2], FIRST + "&is_adult=1&token=c&duration=30");
}

TEST_F(Heartbeat, LeavesEverybodyAloneWithoutAnAccountOrAService) {
  for (auto* missing : {"player.id", "heartbeat"}) {
    Settings::reset();
    Settings::set("player.id", "7");
    Settings::set(missing, "");
    play("start\nwait 2000");
    VerifyTool::Instance->quitGame();
    EXPECT_TRUE(reports().empty()) << missing;
  }
}

TEST_F(Heartbeat, TellsTheStoreWhenAMinorLeaves) {
  const struct {
    HttpAnswer first;
    std::size_t later, last;  // reports in the next two minutes, and when the game ends
  } cases[] = {{reply(200, "\"interval\":60,\"idcard_status\":2"), 2, 1},
               {reply(200, "\"interval\":0,\"idcard_status\":2"), 0, 1},
               {reply(200, "\"idcard_status\":1"), 0, 0},
               {reply(100, "\"interval\":60,\"idcard_status\":2"), 0, 0}};
  for (auto& one : cases) {
    StandIns::forget();
    std::vector<HttpAnswer> answers(3, one.first);
    begin(answers);
    play("wait 3610");
    EXPECT_EQ(reports().size(), 1 + one.later) << one.first.body;
    std::string order;
    panels().onQuit = [&] { order = std::to_string(reports().size()); };
    VerifyTool::Instance->quitGame();
    EXPECT_EQ(order, std::to_string(1 + one.later + one.last)) << one.first.body;
  }
}

TEST_F(Heartbeat, DoesWhatTheStoreAnswers) {
  const std::string window = popup("window"), banner = popup("banner"), none = popup("window", 0),
                    four = popup("window", 4);
  const struct {
    int code;
    std::string popups, buttons;
    bool banner;
    std::size_t later;  // reports in the next minute
  } cases[] = {{200, window, "||", false, 1},
               {201, window, "|b0|", false, 1},
               {201, popup("window", 2) + "," + banner, "b0||b1", true, 1},
               {201, banner, "||", true, 1},
               {201, "{\"type\":3,\"content\":\"x\"},5,null", "||", false, 1},
               {202, popup("window", 3), "b0|b1|b2", false, 1},
               {203, window, "|b0|", false, 0},
               {203, banner, "||", true, 1},
               {203, none, "||", false, 0},
               {203, four, "||", false, 0}};
  for (auto& one : cases) {
    StandIns::forget();
    begin({reply(one.code, "\"interval\":60,\"time_remaining\":900,\"pop_config\":[" + one.popups + "]")});
    const std::string name = std::to_string(one.code) + one.popups;
    EXPECT_EQ(buttons(), one.buttons) << name;
    EXPECT_EQ(shown(), one.buttons == "||" ? "blank_panel" : "window_panel") << name;
    EXPECT_EQ(Heartbeat::banner(), one.banner) << name;
    play("wait 1810");
    EXPECT_EQ(reports().size(), 1 + one.later) << name;
  }
}

TEST_F(Heartbeat, NoticesHaveTipsALinkAndButtonsThatAct) {
  std::string opened;
  stage::onOpenLink([&](const std::string& url) { opened += url + " "; });
  const std::string link = "\"link\":{\"name\":\"Rules\",\"url_info\":{\"url\":\"https://store.example/r\"}}";
  begin({reply(201, "\"interval\":60,\"pop_config\":[{\"type\":1,\"content\":\"Hello\",\"tips\":[\"a\",\"b\"]," + link +
                        ",\"buttons\":[{\"name\":\"\",\"func\":\"exit_tips\"},{\"name\":\"x\",\"func\":\"odd\"}]}," +
                        "{\"type\":2,\"content\":\"Soon\"," + link + "}]")});
  EXPECT_EQ(words(), "Hello\n\na\nb\n\nRules");
  EXPECT_EQ(buttons(), text("word.ok") + "||x");  // a button needs a label to be shown
  play("press window_textArea.link0\npress popup_button_link.link0");
  EXPECT_EQ(opened, "https://store.example/r https://store.example/r ");
  play("press window_button0");
  EXPECT_TRUE(shown() == "window_panel" && !banner());
  play("press window_button2");
  EXPECT_EQ(shown(), "blank_panel");
  stage::onOpenLink({});
}

TEST_F(Heartbeat, CountsTheLastSecondsDown) {
  auto at = [](int moment) { return popup("window").insert(1, "\"moment\":" + std::to_string(moment) + ","); };
  begin({reply(202, "\"interval\":3,\"time_remaining\":4,\"countdown\":[" + at(4) + "," + at(2) + "," + at(1) +
                        "],\"offline\":" + popup("window", 1, "exit_game")),
         reply(401)});
  play("wait 26");
  EXPECT_EQ(shown(), "blank_panel");
  play("wait 32");
  EXPECT_EQ(shown(), "window_panel");
  play("press window_button1\nwait 30");
  EXPECT_EQ(shown(), "window_panel");
  play("press window_button1\nwait 30");
  EXPECT_EQ(reports().size(), 2u);  // its answer doesn't stop the countdown
  bool left = false;
  panels().onQuit = [&] { left = true; };
  play("press window_button1");
  EXPECT_TRUE(left);
  // An answer that halts the reports stops it.
  begin({reply(202, "\"interval\":1,\"time_remaining\":3,\"offline\":" + popup("window")), reply(100)});
  play("wait 200");
  EXPECT_EQ(shown(), "blank_panel");
}

TEST_F(Heartbeat, ADeadServiceIsToldAndAskedAgain) {
  const HttpAnswer gone{.status = 0}, silent{.silent = true};
  begin({gone, {.status = 502}, gone, gone});  // the fifth one is answered
  EXPECT_EQ(shown(), "blank_panel");
  EXPECT_EQ(reports().size(), 5u);
  begin({gone, gone, gone, gone, gone, silent});
  play("wait 5");
  EXPECT_EQ(words() + buttons(), text("service.noNetwork") + error().substr(1));
  play("press window_button2\nwait 145");
  EXPECT_FALSE(reports().empty());
  play("wait 10");
  EXPECT_EQ(buttons(), error().substr(1));
  // The silent request times out much later, which changes nothing.
  const std::size_t before = reports().size();
  play("wait 900");
  EXPECT_EQ(reports().size(), before);
  play("press window_button2\nwait 3");
  EXPECT_EQ(shown(), "blank_panel");
  // A late answer counts, too.
  begin({{.body = reply(200).body, .late = 200}});
  play("wait 150\nexpect Overlay.panel=window_panel\nwait 50");
  EXPECT_EQ(shown(), "blank_panel");
}

TEST_F(Heartbeat, DevelopersMayStopTheReports) {
  Debug::testServices = true;
  begin({reply(200, "\"interval\":20", "Fine"), {.silent = true}});
  Debug::testServices = false;
  play("wait 755");
  EXPECT_EQ(words() + buttons(),
            "Fine" + text("service.quit") + "|" + text("service.noReports") + "|" + text("service.retry"));
  play("press window_button1\nwait 1000");
  EXPECT_EQ(shown(), "blank_panel");
  EXPECT_EQ(reports().size(), 2u);
}

TEST_F(Heartbeat, RefusalsSayWhy) {
  begin({reply(401, "", "Not today"), reply(200, "\"interval\":60,\"token\":\"t\""), reply(402, "", "")});
  EXPECT_EQ(words() + buttons(), "Not today" + error().substr(1));
  play("press window_button2\nwait 3\nexpect Overlay.panel=blank_panel\nwait 1805");
  EXPECT_EQ(words() + buttons(), text("service.unknown") + error().substr(1));
  play("wait 2000");
  EXPECT_EQ(reports().size(), 3u);  // the first one was sent twice
  play("press window_button2\nwait 3");
  ASSERT_EQ(reports().size(), 4u);
  EXPECT_EQ(reports()[0], reports()[1]);
  EXPECT_NE(reports()[3].find("&token=null&"), std::string::npos);
  EXPECT_EQ(shown(), "blank_panel");
}

TEST_F(Heartbeat, StrangeAnswersHarmNobody) {
  std::string deep(100000, '['), large = "\"pop_config\":[" + popup("window");
  for (int i = 0; i < 3000; ++i) large += "," + popup("banner");
  for (const std::string& body :
       {std::string(), std::string("<html>Log in</html>"), std::string("7"),
        std::string("{\"code\":200,\"result\":[]}"), deep, reply(201, large + "]").body,
        reply(202, "\"interval\":2147483647,\"time_remaining\":-2147483648,\"offline\":[],\"countdown\":{\"a\":1}")
            .body,
        reply(201, "\"interval\":1e99,\"token\":{},\"pop_config\":[{\"type\":1,\"buttons\":{\"a\":1}}]").body}) {
    StandIns::forget();
    begin({{.body = body}});
    play("wait 100\nshot /dev/null");
    EXPECT_EQ(reports().size(), 1u) << body.substr(0, 80);
    if (shown() == "window_panel") play("press window_button1");
    EXPECT_EQ(shown(), "blank_panel") << body.substr(0, 80);
  }
  // The answer comes after a restart without an account.
  begin({{.body = reply(203, "\"pop_config\":[" + popup("window") + "]").body, .late = 100}});
  Settings::reset();
  play("start\nwait 200");
  EXPECT_EQ(shown(), "blank_panel");
}

TEST_F(Heartbeat, LeadsToTheStoresRegistration) {
  const struct {
    const char *salt, *sign, *result;
  } cases[] = {{"abcdefghijkl", "", "9fc9d606912030dca86582ed62595cf7"},
               {"abcdefghijkl", "valdrune4", "416adb049758235abf6fa84caffa66e4"},
               {"A1b2C3d4E5f6", "30:82:01:0A", "7671957449e656a0b4ed6321651469c5"},
               {"000000000000", "签名", "a006da89a1cbb0198e4da9106f8eb83a"},
               {"zzzzzzzzzzz9", "a b&c=d", "a71a7607615b0167a3984b682f868d3f"}};
  for (auto& one : cases) {
    StandIns::forget();
    Settings::set("registration.salt", one.salt);
    Settings::set("player.nick", "Vuza;sign_info;0;s");
    Settings::set("player.type", "3");
    begin({reply(203, "\"pop_config\":[" + popup("window", 1, "wssfxx") + "]")});
    std::string opened;
    JavaContext& device = *VerifyTool::Instance->javaContext;
    const auto onStatus = device.onStatus;
    device = JavaContext([&] {
      return JavaContext::Functions{{"GetSign", [&](auto&) { return stage::Json(one.sign); }},
                                    {"ActiveActivity", [&](auto& asked) {
                                       for (auto& word : asked) opened += word.write();
                                       return stage::Json();
                                     }}};
    });
    play("press window_button1");
    EXPECT_EQ(opened, std::string("\"com.tovr.qelm\"\"com.tovr.qelm.app.ui.idcard.IdCardActivity\"1002"
                                  "\"uid;7&x;s;nick;Vuzasign_info0s;s;platform;3;s;key;paysdk;s;app_id;1001;s;"
                                  "sign_info;") +
                          one.result + ";s\"");
    // Back in the game, the reports begin anew.
    onStatus("onActivityResult", "requestId=1002;code=0");
    play("wait 10");
    EXPECT_EQ(reports(), (std::vector<std::string>{FIRST, FIRST}));
    EXPECT_EQ(shown(), "blank_panel");
  }
}
