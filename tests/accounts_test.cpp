// The edition with accounts: signing in, saves in the cloud, and the limits of play time. Built-in stand-ins take the
// place of the servers, and time passes by ticks only.
#include <gtest/gtest.h>

#include "data/texts.h"
#include "interface/field.h"
#include "on_overlay.h"
#include "save/save_data.h"
#include "services/cloud_saves.h"
#include "services/facade.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "services/words.h"
#include "stage/clock.h"
#include "stage/digest.h"
#include "stage/store.h"
#include "state/medals.h"
#include "state/options.h"

using stage::HttpAnswer;
using stage::Json;

namespace {

constexpr char LOGIN[] = "/v2/user/login_s", REGIST[] = "/v2/user/regist_s", LOGOUT[] = "/v2/user/logout_s",
               HEART[] = "/v1/user/heart_s";

HttpAnswer loggedIn(int saves, const std::string& id = "57", int seconds = 86400) {
  return {.body = "{\"code\":0,\"Info\":\"\",\"Id\":" + id + ",\"TodayGameMinites\":" + std::to_string(seconds) +
                  ",\"UTCNow\":1700000000,\"Savetxt\":" + std::to_string(saves) + "}"};
}

HttpAnswer refused(int code, const std::string& info) {
  return {.body = "{\"code\":\"" + std::to_string(code) + "\",\"Info\":\"" + info + "\"}"};
}

class Accounts : public Overlay {
 protected:
  void SetUp() override {
    VerifyTool::UseVerifyGov = true;
    Settings::set("bucket.key", "abcdefghijklmnopqrstuvwx");
    Settings::set("bucket.secret", "abcdefghijklmnopqrstuvwxyz1234");
    stage::setNow(1700000000);
  }
  void TearDown() override {
    VerifyTool::UseVerifyGov = false;
    SaveData::saveDataList = {};
  }

  void open() {
    // While the age notice is open, no key reaches the form behind it.
    play("open\nwait 122\npress realname_registration_window.button\ntype x\nkey return\nwait 2");
    EXPECT_FALSE(stage::root().find("age_tip_window"));
    EXPECT_EQ(shown(), "login_panel");
  }
  void write(const char* field, const std::string& words) {
    auto* line = dynamic_cast<Field*>(stage::root().find("overlay." + std::string(field)));
    ASSERT_TRUE(line) << field;
    line->text = words;
  }
  void logIn(const std::string& account = "vuza4", const std::string& password = "secret7") {
    write("login_input_account", account);
    write("login_input_password", password);
    play("press login_button_confirm\nwait 2");
  }
  void logIn(HttpAnswer answer) {
    StandIns::next(LOGIN, {std::move(answer)});
    logIn();
  }
  void regist(const std::string& account) {
    play("press login_button_regist_new");
    write("regist_input_account", account);
    write("regist_input_password", "secret7");
    write("regist_input_name", "薇萨");
    write("regist_input_cid", "11010119900307123X");
    play("press regist_button_confirm\nwait 2");
    EXPECT_EQ(words(), text("account.registered"));
    play("press tip_button_confirm");
  }
  // What the button of a tip says; empty if there is no tip.
  std::string label() {
    auto* button = stage::root().find("overlay.tip_button_confirm");
    return button ? static_cast<kit::Button*>(button)->caption : "";
  }
  static std::vector<std::string> asked(const std::string& path = "/VDR5_") {
    std::vector<std::string> all;
    for (auto& one : StandIns::asked())
      if (one.path.starts_with(path)) all.push_back(one.method + " " + one.path);
    return all;
  }
  static bool noticed(const std::string& words) {
    auto* notice = stage::root().find("notice");
    return notice && static_cast<kit::Label&>(*notice->children().back()).text == words;
  }
};

}  // namespace

// ---------------------------------------------------------------- signing in

TEST_F(Accounts, FormsSayWhatIsWrong) {
  open();
  // Whoever taps the enter key twice neither closes a notice unread nor sends the form again.
  for (auto* panel : {"tip_panel", "login_panel"}) {
    play("wait 30\nkey return\nwait 12\nkey return\nwait 2");
    EXPECT_EQ(shown(), panel);
  }
  play("wait 30");
  const struct {
    std::string account, password, name, cid, fault;
  } cases[] = {{" ", "", "-", "", "noName"},
               {"vu za", "", "-", "", "badName"},
               {"薇萨", "a", "-", "", "badName"},
               {"vuza", "", "-", "", "noPassword"},
               {"vuza", "a_b", "-", "", "badPassword"},
               {"vu_za", "", "", "", "badName"},
               {"vuza", "a", " ", "1", "noPerson"},
               {"vuza", "a", "薇萨", "", "noIdentity"},
               {"vuza", "a", "薇萨", "12345678901234", "badIdentity"},
               {"vuza", "a", "薇萨", "1234567890123456789", "badIdentity"},
               {"vuza", "a", "薇萨", "12345678-90123456", "badIdentity"}};
  for (auto& one : cases) {
    const bool login = one.name == "-";
    if (login) {
      logIn(one.account, one.password);
    } else {
      play("press login_button_regist_new");
      write("regist_input_account", one.account);
      write("regist_input_password", one.password);
      write("regist_input_name", one.name);
      write("regist_input_cid", one.cid);
      play("press regist_button_confirm");
    }
    EXPECT_EQ(words(), text("account." + one.fault)) << one.account << one.cid;
    play("press tip_button_confirm");
    EXPECT_EQ(shown(), login ? "login_panel" : "regist_panel");
    if (!login) play("press regist_button_return_login");
  }
  EXPECT_TRUE(StandIns::asked().empty());
}

TEST_F(Accounts, PasswordsGoNowhereButToTheServer) {
  open();
  regist("  vuza4 ");
  logIn(" vuza4 ");
  EXPECT_EQ(shown(), "blank_panel");
  const std::string id = VerifyPanels::GetDeviceId();
  ASSERT_GE(StandIns::asked().size(), 2u);
  const auto &first = StandIns::asked()[0], &second = StandIns::asked()[1];
  EXPECT_EQ(first.path + " " + first.body,
            std::string(REGIST) + " account=vuza4&password=secret7&cid=11010119900307123X&name=%E8%96%87%E8%90%A8&" +
                "loginflag=0&exinfo=" + id);
  EXPECT_EQ(second.path + " " + second.body, std::string(LOGIN) + " account=vuza4&password=secret7&exinfo=" + id);
  EXPECT_TRUE(first.method == "POST" && second.method == "POST" && first.query.empty() && second.query.empty());
  const std::string store = stage::readStore("tag_playerprefs").write();
  EXPECT_NE(store.find(" vuza4 "), store.npos);
  EXPECT_TRUE(store.find("secret7") == store.npos && store.find("11010119900307123X") == store.npos);
}

TEST_F(Accounts, LoginsEndAsTheServerSays) {
  const std::string again = text("account.confirm"), noServer = text("account.noConnection");
  const struct {
    HttpAnswer answer;
    std::string words, label, then;
  } cases[] = {{loggedIn(0), "", "", "blank_panel"},
               {loggedIn(0, "\"57\"", 600), text("account.minorLogin"), again, "blank_panel"},
               {refused(-9, "Not you"), "Not you", text("service.quit"), "tip_panel"},
               {refused(5, "Wrong <img src=x>password"), "Wrong password", again, "login_panel"},
               {refused(5, ""), text("service.unknown"), again, "login_panel"},
               {loggedIn(0, "0"), noServer, again, "login_panel"},
               {{.body = "{\"code\":\"none\",\"Id\":57}"}, noServer, again, "login_panel"},
               {{.body = "{\"Id\":57}"}, noServer, again, "login_panel"},
               {{.body = "<html>Log in to this network</html>"}, noServer, again, "login_panel"},
               {{.body = std::string(100000, '[')}, noServer, again, "login_panel"},
               {{.status = 500, .body = loggedIn(0).body}, noServer, again, "login_panel"},
               {{.silent = true}, noServer, again, "login_panel"}};
  for (auto& one : cases) {
    open();
    bool left = false;
    panels().onQuit = [&] { left = true; };
    logIn(one.answer);
    if (one.answer.silent) {
      play("wait 2\nkey return\nwait 900");  // the form takes no second request meanwhile
      EXPECT_EQ(asked(LOGIN).size(), 1u);
    }
    EXPECT_EQ(words(), StringUtils::formate(one.words, {"10"})) << one.answer.body.substr(0, 80);
    EXPECT_EQ(label(), one.label);
    if (!one.label.empty()) play("press tip_button_confirm\nwait 1");
    EXPECT_EQ(shown(), one.then) << one.answer.body.substr(0, 80);
    EXPECT_EQ(left, one.label == text("service.quit"));
    EXPECT_FALSE(stage::root().find("overlay.age_tip_window"));
    EXPECT_EQ(panels().isLoggedIn, one.then == "blank_panel");
    StandIns::forget();
  }
}

TEST_F(Accounts, LoggingOutLeadsToTheTitle) {
  open();
  logIn(loggedIn(0));
  play("press language1\nwait 20\nnewgame\nread\npress button_logout\npress window_button2");
  EXPECT_TRUE(asked(LOGOUT).empty());  // the player chose to stay when the game asked
  for (auto& failure : {HttpAnswer{.status = 0}, HttpAnswer{.body = "<html>"}}) {
    StandIns::next(LOGOUT, {failure});
    play("press button_logout\npress window_button0\nwait 2");
    EXPECT_EQ(words(), text("account.logoutFailed"));
    play("press tip_button_confirm");
    EXPECT_TRUE(panels().isLoggedIn && stage::root().find("mapMenu"));
  }
  StandIns::next(LOGOUT, {refused(7, "Good night")});
  play("press button_logout\npress window_button0\nwait 2");
  EXPECT_EQ(words(), "Good night");
  EXPECT_TRUE(!panels().isLoggedIn && stage::root().find("mainMenu") && !stage::root().find("mapMenu"));
  play("press tip_button_confirm");
  EXPECT_EQ(shown(), "login_panel");
  const std::size_t reports = asked(HEART).size();
  play("wait 650");
  EXPECT_EQ(asked(HEART).size(), reports);
}

// ---------------------------------------------------------------- how long somebody may play

TEST_F(Accounts, TheServerMayEndTheGame) {
  const std::string over = text("account.timeOver");
  const struct {
    HttpAnswer answer;
    std::string words;
  } cases[] = {{{.body = "{\"code\":0,\"TodayGameMinites\":90000}"}, ""},
               {{.body = "{\"code\":0}"}, ""},
               {{.body = "7"}, ""},
               {{.body = "{\"code\":0,\"TodayGameMinites\":0}"}, over},
               {refused(-1, "Bedtime"), "Bedtime"},
               {refused(-1, ""), over},
               {refused(-2, "Curfew"), "Curfew"},
               {refused(-99, "Something else"), text("account.otherDevice")},
               {refused(5, ""), text("service.unknown")}};
  for (auto& one : cases) {
    open();
    logIn(loggedIn(0));
    StandIns::forget();
    StandIns::next(HEART, {one.answer});
    play("wait 295");
    EXPECT_TRUE(asked(HEART).empty());
    play("wait 10");
    EXPECT_EQ(words(), one.words) << one.answer.body;
    play("wait 300");
    EXPECT_EQ(asked(HEART).size(), one.words.empty() ? 2 : 1) << one.answer.body;
    EXPECT_EQ(label(), one.words.empty() ? "" : text("service.quit"));
    EXPECT_TRUE(asked(LOGOUT).empty());
  }
}

TEST_F(Accounts, SixLostReportsInARowEndTheGame) {
  const HttpAnswer lost{.status = 0}, good{.body = "{\"code\":0,\"TodayGameMinites\":500}"};
  open();
  logIn(loggedIn(0));
  StandIns::next(HEART,
                 {lost, lost, lost, lost, good, lost, lost, lost, lost, lost, good, lost, lost, lost, lost, lost});
  play("wait 4815");
  EXPECT_EQ(shown(), "blank_panel");
  StandIns::next(HEART, {lost});
  play("wait 300");
  EXPECT_EQ(words(), text("account.disconnected"));
}

// ---------------------------------------------------------------- saves in the cloud

// The expected signatures were computed with another program, so that the game and its stand-in can't share a mistake.
TEST_F(Accounts, TheStoreKnowsTheSignature) {
  const struct {
    std::string secret, bucket;
    std::time_t expires;
    std::string method, object, signature;
  } cases[] = {
      {"abcdefghijklmnopqrstuvwxyz1234", "vdr-test", 1700000000, "GET", "VDR5_57_VDR5file3.txt",
       "B5Ugzka0ftaZtapoxSglU+RPFvk="},
      {"abcdefghijklmnopqrstuvwxyz1234", "vdr-test", 1700000000, "PUT",
       "VDR5_57_VDR5(gameseconds=725,gametime=00-12,level=12,map=5).txt", "YqVuPcptSrk/12qwEuD/DYhRQUQ="},
      {"abcdefghijklmnopqrstuvwxyz1234", "vdr-test", 1700000120, "GET", "VDR5_0_VDR5options.txt",
       "Yl9VeXQBCqPLCgHFmgaa8dTOOKQ="},
      {"abcdefghijklmnopqrstuvwxyz1234", "vdr-test", 1700000120, "DELETE", "VDR5_57_VDR5file4.txt",
       "k1TLoQdgnGVecK8X2K3fqwPG+HI="},
      {"abcdefghijklmnopqrstuvwxyz1234", "vdr-test", 1700000300, "PUT", "VDR5_57_VDR5file4.txt",
       "1NC2K+DSNv4eLp6IT/4aRzvROUE="},
      {std::string(30, '0'), "saves", 1, "PUT", "VDR5_2147483648_VDR5autosave.txt", "YH975zlzysfkuEqal46G9Ee+5ew="},
      {"9Zz8Yy7Xx6Ww5Vv4Uu3Tt2Ss1Rr0Qq", "b", 1735689600, "GET", "VDR5_7_VDR5misc.txt",
       "iU9wT3QFKwmB64CLz1bKcTW3sRA="}};
  StandIns::open();
  for (auto& one : cases) {
    Settings::set("bucket.secret", one.secret);
    Settings::set("bucket.name", one.bucket);
    stage::setNow(one.expires - (one.method == "PUT" ? 300 : 120));
    VerifySaveFileManager store;
    if (one.method == "PUT") store.uploadData(one.object, "x", {});
    else if (one.method == "GET") store.downloadData(one.object, {});
    else store.deleteData(one.object, {});
    const auto& asked = StandIns::asked().back();
    EXPECT_EQ(asked.method + asked.path, one.method + "/" + one.object);
    EXPECT_EQ(stage::formEncoded(asked.query), stage::formEncoded({{"Expires", std::to_string(one.expires)},
                                                                   {"OSSAccessKeyId", "abcdefghijklmnopqrstuvwx"},
                                                                   {"Signature", one.signature}}));
  }
}

// Two players share a machine; each account has its own saves.
TEST_F(Accounts, EachPlayerFindsHisOwnGame) {
  Options::enableStores = Options::applicationFeatures = false;
  Medals::unlock("quest3");  // won on this machine, without an account
  open();
  regist("vuza");
  regist("zari");
  logIn("vuza");
  play("press language1\nwait 20\nnewgame\nread");
  SaveData::money = 777;
  Medals::unlock("quest1");
  play("save 3\npress button_logout\npress window_button0\nwait 2\npress tip_button_confirm");
  EXPECT_TRUE(Medals::find("quest3")->unlocked && !Medals::find("quest1")->unlocked);

  logIn("zari");
  play("wait 2");
  EXPECT_FALSE(Medals::find("quest1")->unlocked);
  EXPECT_TRUE(SaveData::savedGame("file3").isNull());
  play("press button_logout\nwait 2\npress tip_button_confirm");

  // The first one finds his game again after the program ended without a logout, and on another machine.
  for (bool sameMachine : {true, false}) {
    VerifyTool::close();
    if (!sameMachine) {
      SaveData::saveDataList = {};
      stage::deleteStore("VDR5here");
      Medals::resetMedals();
    }
    open();
    logIn("vuza");
    play("wait 10\npress language1\nwait 20\nload 3");
    EXPECT_EQ(SaveData::money, 777);
    EXPECT_TRUE(Medals::find("quest1")->unlocked);
  }
  SaveData::deleteGame(3);
  play("wait 2");
  EXPECT_EQ(asked().back(), "DELETE /VDR5_1_VDR5file3.txt");
}

TEST_F(Accounts, WhatDoesNotArriveHarmsNothing) {
  VerifyTool::UseVerifyGov = false;
  play("start\nnewgame\nread");
  VerifyTool::UseVerifyGov = true;
  const Json good = SaveData::exportRecord();
  Json bad = good;
  bad.set("party", Json::array({1, 1}));
  const std::string whole = SaveData::encode(good);
  const struct {
    HttpAnswer answer;
    bool arrives, kept;  // the save is loaded; uploads are refused, since they could overwrite a good one
  } cases[] = {{{.body = whole}, true, false},
               {{.status = 404}, false, false},
               {{.status = 0}, false, true},
               {{.status = 503, .body = whole}, false, true},
               {{.silent = true}, false, true},
               {{.body = whole.substr(0, whole.size() / 2)}, false, true},
               {{.body = "<html>Log in to this network</html>"}, false, true},
               {{.body = stage::toBase64("[1]")}, false, true},
               {{.body = SaveData::encode(bad)}, false, true}};
  for (auto& one : cases) {
    StandIns::forget();
    open();
    StandIns::next("/VDR5_57_VDR5file3.txt", {{.body = whole}, one.answer});
    logIn(loggedIn(1 << 3));
    play("wait 5\npress button_logout\nwait 2\npress tip_button_confirm");
    SaveData::saveDataList[3].set("area", 99);
    logIn(loggedIn(1 << 3));
    play(one.answer.silent ? "wait 910" : "wait 5");
    const std::string name = std::to_string(one.answer.status) + one.answer.body.substr(0, 20);
    EXPECT_EQ(shown(), "blank_panel") << name;
    EXPECT_EQ(noticed(text("account.downloadFailed")), !one.arrives) << name;
    EXPECT_EQ(SaveData::saveDataList[3]["area"].whole() == 99, !one.arrives) << name;
    EXPECT_EQ(stage::readStore("VDR5file3")["savedata"], good) << name;
    StandIns::forget();
    VerifyTool::saveDataToService("file3", good);
    play("wait 2");
    EXPECT_EQ(asked().empty(), one.kept) << name;
  }
}

TEST_F(Accounts, MedalsThatCameLateAreAddedUp) {
  Medals::unlock("quest1");
  const std::string theirs = SaveData::encode(Medals::record());
  Medals::resetMedals();
  open();
  StandIns::next("/VDR5_57_VDR5misc.txt", {{.status = 0}, {.body = theirs}});
  logIn(loggedIn(1 << 8));
  play("wait 5");
  EXPECT_FALSE(Medals::find("quest1")->unlocked);
  Medals::unlock("quest2");
  play("wait 10");
  EXPECT_TRUE(Medals::find("quest1")->unlocked && Medals::find("quest2")->unlocked);
  const std::string object = " /VDR5_57_VDR5misc.txt";
  EXPECT_EQ(asked(), (std::vector{"GET" + object, "GET" + object, "PUT" + object}));
  EXPECT_EQ(SaveData::decode(StandIns::asked().back().body), Medals::record());
  // A medal that couldn't be uploaded is still there after a restart, but only for the account that won it.
  StandIns::next("/VDR5_57_VDR5misc.txt", {{.status = 0}});
  Medals::unlock("quest3");
  for (auto& [id, his] : {std::pair{"57", true}, {"58", false}}) {
    open();
    StandIns::next("/VDR5_" + std::string(id) + "_VDR5misc.txt", {{.body = theirs}});
    logIn(loggedIn(1 << 8, id));
    play("wait 5");
    EXPECT_TRUE(Medals::find("quest1")->unlocked);
    EXPECT_EQ(Medals::find("quest3")->unlocked, his) << id;
  }
}

TEST_F(Accounts, AFirstMedalThatWasNotUploadedIsNotLost) {
  const std::string object = "/VDR5_57_VDR5misc.txt";
  open();
  logIn(loggedIn(0));
  for (const bool logsOut : {false, true}) {
    const char* won = logsOut ? "quest2" : "quest1";
    StandIns::next(object, {{.status = 0}});
    Medals::unlock(won);
    play("wait 5");
    if (logsOut) play("press button_logout\nwait 2\npress tip_button_confirm");
    else open();
    EXPECT_NE(Medals::find(won)->unlocked, logsOut);
    StandIns::forget();
    logIn(loggedIn(0));
    play("wait 5");
    EXPECT_TRUE(Medals::find(won)->unlocked);
    ASSERT_EQ(asked(object), std::vector{"PUT " + object});
    EXPECT_EQ(SaveData::decode(StandIns::asked().back().body), Medals::record());
  }
}

TEST_F(Accounts, TheNewestSaveStays) {
  open();
  logIn(loggedIn(0, "2147483648"));
  StandIns::next("/VDR5_2147483648_VDR5file4.txt", {{.late = 30}});
  for (int money : {1, 2, 3}) VerifyTool::saveDataToService("file4", Json::object({{"money", money}}));
  play("wait 40");
  EXPECT_EQ(asked(), (std::vector<std::string>(2, "PUT /VDR5_2147483648_VDR5file4.txt")));
  EXPECT_EQ(StandIns::asked().back().body, stage::toBase64("{\"money\":3}"));
  for (auto* name : {"VDR4file4", "VDR5file4"}) {
    VerifyTool::deleteServiceData(name);
    play("wait 2");
    EXPECT_EQ(asked().back(), "DELETE /VDR5_2147483648_VDR5file4.txt");
  }
}

TEST_F(Accounts, BackupsTellHowFarOneHasCome) {
  for (auto& [seconds, written] : {std::pair{725, "00-12"}, {7325, "02-02"}, {-1, "0-0"}, {360000, "100-00"}})
    EXPECT_EQ(VerifyGov::formatTime(seconds), written);
  open();
  logIn(loggedIn(0));
  SaveData::keepGame("file2", Json::object({{"party", Json::array({1})},
                                            {"gameStats", Json::array({0, 0, 0, 0, 0, 0, 725})},
                                            {"playerData", Json::array({Json::array({12})})},
                                            {"area", 5}}));
  play("press button_upload\nwait 2");
  EXPECT_EQ(asked().back(), "PUT /VDR5_57_VDR5(gameseconds=725,gametime=00-12,level=12,map=5).txt");
}

// Over a real connection, since the network library may rewrite an address, and the signature must still fit it.
TEST_F(Accounts, AServerOnThisMachineNeedsNoCertificate) {
  std::vector<stage::HttpAsked> heard;
  auto server = std::make_unique<stage::HttpServer>([&](const stage::HttpAsked& asked) {
    heard.push_back(asked);
    return asked.path == LOGIN ? loggedIn(0) : HttpAnswer();
  });
  Settings::set("accounts", server->address().substr(7));
  Settings::set("bucket", server->address());
  open();
  logIn();
  EXPECT_EQ(shown(), "blank_panel");
  VerifyTool::saveDataToService("(level=12,map=5)", Json::object({{"money", 3}}));
  play("wait 3");
  server.reset();
  ASSERT_EQ(heard.size(), 2u);
  EXPECT_EQ(heard[0].method + heard[0].path, std::string("POST") + LOGIN);
  EXPECT_EQ(heard[1].method + heard[1].path, "PUT/VDR5_57_VDR5(level=12,map=5).txt");
  EXPECT_EQ(heard[1].body, stage::toBase64("{\"money\":3}"));
  auto has = [&](const std::string& key, const std::string& value) {
    return std::find(heard[1].headers.begin(), heard[1].headers.end(), std::pair(key, value)) != heard[1].headers.end();
  };
  EXPECT_TRUE(has("Content-Type", "text/rtf"));
}

TEST_F(Accounts, WithoutSettingsNobodyIsAsked) {
  for (auto* missing : {"accounts", "bucket", "bucket.key"}) {
    SetUp();
    Settings::set(missing, "");
    play("open\nwait 122");
    if (missing != std::string("accounts")) {
      play("press realname_registration_window.button\npress button_close_age_tip");
      logIn(loggedIn(1023));
    }
    EXPECT_EQ(shown(), "blank_panel") << missing;
    Medals::unlock("quest1");
    Options::save();
    play("wait 5");
    EXPECT_TRUE(asked().empty()) << missing;
    EXPECT_TRUE(Medals::find("quest1")->unlocked) << missing;
    Settings::reset();
  }
}
