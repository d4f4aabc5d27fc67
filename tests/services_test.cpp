// What players see of the publisher's services: the panels over the game, and the steps before its first picture.
#include <gtest/gtest.h>

#include "complaints.h"
#include "data/texts.h"
#include "on_overlay.h"
#include "services/device.h"
#include "services/facade.h"
#include "services/net_checker.h"
#include "services/preferences.h"
#include "services/settings.h"
#include "services/stand_ins.h"
#include "services/start_flow.h"
#include "stage/clock.h"
#include "stage/http.h"
#include "stage/store.h"
#include "state/game.h"
#include "world/map_player.h"
#include "world/maps.h"

using stage::HttpAnswer;

namespace {

// Answers are queued for this path, and requests are picked out by it.
constexpr char VERSION[] = "/qelm/gave/api/ApiGameActionV2.php";

// Both parts are pasted in as raw JSON. The caller thus decides whether the code is a number, 100,
// or a string, "\"100\"", as the service may send either.
std::string reply(const std::string& code, const std::string& result) {
  return "{\"code\":" + code + ",\"result\":" + result + "}";
}

}  // namespace

// ---------------------------------------------------------------- panels

TEST_F(Overlay, WindowsHaveTheButtonsTheyAreGiven) {
  play("start");
  std::string log;
  auto note = [&](const char* what) { return [&log, what] { log += what; }; };
  panels().openWindowOfOneButton("t", "w", "a", note("1"));
  // buttons() shows three places, separated by bars. A single button stands in the middle, two
  // stand at the sides.
  EXPECT_EQ(buttons(), "|a|");
  panels().openWindowOfTwoButton("t", "w", "a", "b", note("2"), note("3"));
  EXPECT_EQ(buttons(), "a||b");
  // The middle button has no caption and so isn't there, although an action is given for it.
  panels().openWindowPanel("t", "w", "a", "", "c", {}, note("never"), note("4"));
  EXPECT_EQ(buttons(), "a||c");
  play("press window_button0");  // a button without an action does nothing
  // The window is still open after the press, so a button without an action doesn't close it
  // either.
  EXPECT_EQ(shown() + log, "window_panel");
  // Opened again, only the new action counts.
  panels().openTipPanel(note("old"), "w");
  panels().openTipPanel(note("new"), "w");
  play("press tip_button_confirm");
  EXPECT_EQ(log, "new");
}

TEST_F(Overlay, NothingGoesPastAWindow) {
  play("start\nnewgame\nread\nmap 13 7 5\nread\ndebug keyboard");
  const Cell before = Game::maps->player->cell;
  panels().openWindowOfOneButton("t", "w", "a", [this] { panels().openBlankPanel(); });
  // Each of these would do something in the game: walk left, use escape, click on the map, open
  // the save menu. With the window open, none of them may get through.
  play("key left 20\nkey escape\npress 300,200\nwait 20\npress mapMenu.strip.save\nwait 5");
  EXPECT_EQ(shown(), "window_panel");
  EXPECT_EQ(Game::maps->player->cell, before);
  EXPECT_FALSE(stage::root().find("mapMenu.backup"));
  // Arrow keys lead to its button, and enter presses it. Then the game has the keys again.
  play("key down\nkey return\nwait 2");
  EXPECT_EQ(shown(), "blank_panel");
  // The same keys and the same button as before now work, which proves that the checks above
  // weren't passing for another reason.
  play("key left 20\nwait 10");
  EXPECT_NE(Game::maps->player->cell, before);
  play("press mapMenu.strip.save\nwait 5");
  EXPECT_TRUE(stage::root().find("mapMenu.backup"));
  // A notice that has only an "OK" needs no aiming.
  for (auto* key : {"escape", "return"}) {
    // Unlike the window above, this notice is closed by one key, without an arrow key first.
    VerifyTool::showAgeTip();
    play("wait 20\nkey " + std::string(key) + "\nwait 2");
    EXPECT_EQ(shown(), "blank_panel") << key;
  }
}

TEST_F(Overlay, WhetherToLeaveIsAskedOverAWindow) {
  play("start\nnewgame\nread\nmap 13 7 5\nread");
  bool pressed = false;
  panels().openWindowOfOneButton("t", "w", "a", [&] { pressed = true; });
  // The question about leaving goes on top of the open window and takes the keys from it.
  // Answering no must remove just the question.
  stage::input({stage::Input::quit});
  play("wait 5\npress question.no\nwait 5");
  EXPECT_FALSE(stage::root().find("question"));
  play("key down\nkey return");  // the window has the keys again
  EXPECT_TRUE(pressed);
}

TEST_F(Overlay, BannersAreGoneAfterFiveSeconds) {
  play("start");
  auto there = [] { return stage::root().find("overlay.popup_panel") != nullptr; };
  panels().openPopupPanel("first");
  play("wait 100");
  // A second banner starts the five seconds, 150 ticks, anew. It is still there after 148 and gone
  // after 152. Had the first one's time gone on running, it would have vanished after 50.
  panels().openPopupPanel("second");
  play("wait 148");
  EXPECT_TRUE(there());
  play("wait 4");
  EXPECT_FALSE(there());
  panels().openPopupPanel("third");
  // An empty text takes the banner away at once.
  panels().openPopupPanel("");
  EXPECT_FALSE(there());
}

TEST_F(Overlay, OneCountdownAtATime) {
  play("start");
  std::string log;
  panels().startTimer(1, [&] { log += "first"; });
  // A countdown that is asked for while another runs is dropped and not queued. This one would be
  // over long before the first, yet its action never comes.
  panels().startTimer(0.1, [&] { log += "second"; });
  play("wait 31");
  EXPECT_EQ(log, "first");
  panels().openTimePanel("t", "15");
  // The time panel blocks a new countdown as well: 100 ticks are more than its 3 seconds, and
  // nothing is added to the log.
  panels().startTimer(3, [&] { log += "never"; });
  play("press 50,50\nwait 100");
  EXPECT_EQ(shown() + log, "blank_panelfirst");
}

TEST_F(Overlay, TextsFromOutsideAreOnlyTexts) {
  play("start");
  std::vector<std::string> opened, told;
  stage::onOpenLink([&](const std::string& url) { opened.push_back(url); });
  // Tags vanish but the words between them stay, even those of a script. Entities are turned into
  // their characters, and a lone < is plain text. A tag that is never finished, such as the </a at
  // the end of the sixth text, is shown as it was written.
  const struct {
    const char *marked, *plain;
  } cases[] = {{"a<br>b", "a\nb"},
               {"<font color=\"#7de8e0\">a</font><u>b</u>", "ab"},
               {"a<img src=x onerror=y>b<script>c</script>", "abc"},
               {"1 &lt; 2 &amp;&lt;", "1 < 2 &<"},
               {"a < b", "a < b"},
               {"<a href=\"file:///etc/passwd\">x</a", "x</a"},
               {"</u></a></font><font color=\"javascript:\"><font", "<font"}};
  for (auto& one : cases) {
    panels().openWindowOfOneButton("t", one.marked, "a", {});
    EXPECT_EQ(words(), one.plain) << one.marked;
    // Taking a picture makes the window be drawn, so a colour that is none, or a tag closed
    // without being opened, has to get through the drawing code too.
    play("shot /dev/null");
  }
  // Web pages open in the browser. Any other target goes to the caller that opened the window.
  for (auto* target : {"https://example.com/a", "event:agreement.user", "file:///etc/passwd"}) {
    // The last argument hears of links that aren't web pages. Here both event: and file: targets
    // arrive there, and neither reaches the browser.
    panels().openWindowOfOneButton("t", std::string("<a href='") + target + "'>here</a>", "a", {}, {},
                                   [&](const std::string& name) { told.push_back(name); });
    play("press link0");
  }
  EXPECT_EQ(opened, std::vector<std::string>{"https://example.com/a"});
  EXPECT_EQ(told, (std::vector<std::string>{"event:agreement.user", "file:///etc/passwd"}));
  // Endless texts are cut to fit the screen.
  std::string endless;
  for (int i = 0; i < 300000; ++i) endless += "史<br>";
  panels().openWindowOfTwoButton(endless, endless, endless, endless, {}, {});
  // The limit is in bytes, and 史 alone takes three in UTF-8. Uncut, the text would hold 300000 of
  // them.
  EXPECT_LT(words().size(), 7000u);
  panels().openPopupPanel(endless, endless, endless);
  play("shot /dev/null\nwait 2");
  // The handler refers to the local list opened, so it must be gone before the test ends.
  stage::onOpenLink({});
}

TEST_F(Overlay, FormsHandOverWhatIsWritten) {
  play("start");
  std::string sent;
  // Opening the request panel from inside the confirmation replaces the form. The second return
  // and the press on the button therefore find nothing to send, and the name and password go out
  // once.
  auto confirm = [&] {
    panels().executeLoginConfirm([&](auto& name, auto& password) {
      sent += name + "/" + password + " ";
      panels().openLoginRequestPanel();
    });
  };
  panels().openLoginPanel({}, confirm);
  // The blanks around the name are typed on purpose and must not be sent. The backspace shortens
  // secre7s to secre7.
  play(
      "type  Vuza4 \nkey tab\ntype secre7s\nkey backspace\nkey return\nwait 2\nkey return\npress login_button_confirm");
  EXPECT_EQ(sent, "Vuza4/secre7 ");  // once
  panels().openLoginPanel({}, confirm);
  // The name is remembered, so the writing starts in the password field: new is sent together with
  // Vuza4.
  play("type new\nkey return");
  EXPECT_EQ(sent, "Vuza4/secre7 Vuza4/new ");
  // Of the two, only the name may be remembered; the password must not get into the saved
  // preferences.
  EXPECT_FALSE(stage::readStore("tag_playerprefs").write().find("secre7") != std::string::npos);
  // Codes: digits only, and no more than four.
  std::string code;
  panels().openInputPanel("t", "m", "", "", "go", {}, {}, [&](const std::string& text) { code = text; });
  panels().setInputRestrict("0-9");
  panels().setInputMaxChars(4);
  // Step by step: 1a2 gives 12, key 7 gives 127, key 0 gives 1270, and the 9 is refused because
  // four digits are full. One step back gives 127, and 5 makes it 1275. The limits hold for typed
  // letters and for the keys on the panel alike.
  play("type 1a2\npress key7\npress key0\npress key9\npress key_back\ntype 5\nkey return");
  EXPECT_EQ(code, "1275");
  panels().openInputPanel("t", "m", "", "", "go", {}, {}, [&](const std::string& text) { code = text; });
  play("type 史莱姆 12345\nkey return");  // the limits were those of the panel before
  EXPECT_EQ(code, "史莱姆 12345");
}

// ---------------------------------------------------------------- the start

TEST_F(Overlay, AsksOnceAndThenTakesSixSeconds) {
  play("open");
  EXPECT_EQ(shown(), "window_panel");
  EXPECT_EQ(buttons(), text("service.refuse") + "||" + text("service.agree"));
  // The question has no time limit: after 300 ticks it still waits for its button.
  play("wait 300\npress window_button2\nwait 1");
  // The second evening starts without the question, since the consent was saved on the first.
  for (int evening = 1; evening <= 2; ++evening) {
    EXPECT_EQ(shown(), "health_game_announcement") << evening;
    // Neither a key nor a click shortens the announcement; it is still there 112 ticks later. The
    // logo after it stays for at least 55 more.
    play("key return\npress 500,300\nwait 112\nexpect Overlay.panel=health_game_announcement");
    play("until Overlay.panel=logo_panel 10\nwait 55\nexpect Overlay.panel=logo_panel");
    play("until Overlay.panel=blank_panel 10\npress language1\nwait 20");
    EXPECT_EQ(language(), ENGLISH);
    // Only the first round opens the program again, as the second evening is the last.
    if (evening == 1) play("open\nwait 2");
  }
}

TEST_F(Overlay, WhoRefusesLeavesAndIsAskedAgain) {
  for (int evening = 1; evening <= 2; ++evening) {
    play("open");
    bool left = false;
    panels().onQuit = [&] { left = true; };
    play("press window_button0");
    EXPECT_TRUE(left);
    // A refusal isn't stored, which is why the next evening asks again instead of remembering a
    // no.
    EXPECT_FALSE(PlayerPrefs::hasKey(VerifyQelm::AgreePolicyKey));
  }
}

TEST_F(Overlay, AgreementsOpenInTheBrowser) {
  std::vector<std::string> opened;
  stage::onOpenLink([&](const std::string& url) { opened.push_back(url); });
  play("open\npress link0\npress link1");
  EXPECT_EQ(shown(), "window_panel");
  ASSERT_EQ(opened.size(), 2u);
  // The pages come from a server on this machine. Its port varies, so only the start and the end
  // of the address are compared.
  EXPECT_TRUE(opened[0].starts_with("http://127.0.0.1:") && opened[0].ends_with("/a2.html")) << opened[0];
  std::string page;
  // The second link is fetched like any page. The reply takes some ticks, hence the wait before
  // its text is compared.
  stage::askHttp({opened[1]}, [&](const stage::HttpReply& came) { page = came.body; });
  play("wait 3");
  EXPECT_NE(page.find(text("service.page.a1").substr(0, 12)), std::string::npos);
  stage::onOpenLink({});
}

// Whatever the version service answers, the player can go on or try again.
TEST_F(Overlay, TheVersionServiceMayAnswerAnything) {
  // Whatever can't be understood ends in the same window, with the words for a missing network and
  // a single button to try again.
  const std::string &dead = text("service.noNetwork"), &retry = text("service.retry"), &update = text("service.update"),
                    on = "health_game_announcement";
  // So many open brackets would exhaust the stack of a parser that calls itself for each level
  // without a limit.
  std::string deep(100000, '[');
  // With code 100, as a number or a string, force_update decides: -1 goes on, 1 demands the
  // update, 2 offers it with a button for later, and anything else counts as a failure. An update
  // is shown only if last_client_version is above 10000, so 10000 itself goes on. Another code
  // shows the service's own msg, if it has one.
  const struct {
    const char* name;
    HttpAnswer answer;
    std::string panel, words, buttons;
  } cases[] = {
      {"silent", {.silent = true}, "window_panel", dead, "|" + retry + "|"},
      {"gone", {.status = 0}, "window_panel", dead, "|" + retry + "|"},
      {"500",
       {.status = 500, .body = reply("100", "{\"force_update\":\"-1\"}")},
       "window_panel",
       dead,
       "|" + retry + "|"},
      {"a page", {.body = "<html>Log in to this network</html>"}, "window_panel", dead, "|" + retry + "|"},
      {"deep", {.body = deep}, "window_panel", dead, "|" + retry + "|"},
      {"no result", {.body = "{\"code\":\"100\"}"}, "window_panel", dead, "|" + retry + "|"},
      {"a refusal",
       {.body = reply("\"97\"", "{\"msg\":\"Come back tomorrow\"}")},
       "window_panel",
       "Come back tomorrow",
       "|" + retry + "|"},
      {"a silent refusal", {.body = reply("97", "{\"msg\":\"\"}")}, "window_panel", dead, "|" + retry + "|"},
      {"nothing new", {.body = reply("100", "{\"force_update\":-1}")}, on, "", "||"},
      {"forced, same",
       {.body = reply("\"100\"", "{\"force_update\":\"1\",\"last_client_version\":\"10000\",\"tiptxt\":\"n\"}")},
       on,
       "",
       "||"},
      {"forced, newer",
       {.body = reply("\"100\"", "{\"force_update\":\"1\",\"last_client_version\":\"10001\",\"tiptxt\":\"New\"}")},
       "window_panel",
       "New",
       "|" + update + "|"},
      {"offered, newer",
       {.body = reply("100", "{\"force_update\":2,\"last_client_version\":10001,\"tiptxt\":\"New\"}")},
       "window_panel",
       "New",
       text("service.later") + "||" + update},
      {"offered, no number",
       {.body = reply("100", "{\"force_update\":2,\"last_client_version\":\"x\",\"tiptxt\":\"New\"}")},
       on,
       "",
       "||"},
      {"offered, no words",
       {.body = reply("100", "{\"force_update\":2,\"last_client_version\":10001}")},
       "window_panel",
       dead,
       "|" + retry + "|"},
      {"unheard of",
       {.body = reply("100", "{\"force_update\":\"3\",\"tiptxt\":\"New\"}")},
       "window_panel",
       dead,
       "|" + retry + "|"}};
  PlayerPrefs::setBoolean(VerifyQelm::AgreePolicyKey, true);
  PlayerPrefs::save();
  for (auto& one : cases) {
    StandIns::next(VERSION, {one.answer});
    // The silent case is given up after five seconds, 150 ticks; the wait has to outlast that.
    play("open\nwait 152");
    // By now the announcement may have given way to the next picture, so the proof of going on is
    // that the start gets to its end.
    if (one.panel == on) play("until Overlay.panel=blank_panel 40");
    else EXPECT_EQ(shown() + words() + buttons(), one.panel + one.words + one.buttons) << one.name;
  }
}

TEST_F(Overlay, EachTryIsSignedAnew) {
  stage::setNow(1700000000 - 8 * 3600);  // so that the timestamp, in Beijing's time, is 1700000000
  PlayerPrefs::setBoolean(VerifyQelm::AgreePolicyKey, true);
  PlayerPrefs::save();
  // Only the first request fails. The one after the press on retry gets the usual answer.
  StandIns::next(VERSION, {{.status = 0}});
  play("open\nwait 60\npress window_button1\nwait 2");
  std::vector<std::string> sent;
  // Other requests are recorded as well, such as the probe for the network, so they are sorted out
  // by path.
  for (auto& asked : StandIns::asked())
    if (asked.path == VERSION) sent.push_back(asked.method + " " + asked.body);
  ASSERT_EQ(sent.size(), 2u);
  EXPECT_EQ(sent[0], "POST gameid=1001&ac=readgameversion&ts=1700000000&token=cacfd471d76e17aa452c591dd6d91661");
  // Two seconds lie between the tries. A body that was kept and sent again would be equal to the
  // first.
  EXPECT_NE(sent[1], sent[0]);
  EXPECT_EQ(shown(), "health_game_announcement");
}

TEST_F(Overlay, LateRepliesCountOnlyWhileSomebodyWaits) {
  PlayerPrefs::setBoolean(VerifyQelm::AgreePolicyKey, true);
  PlayerPrefs::save();
  const std::string good = reply("100", "{\"force_update\":-1}"),
                    forced = reply("100", "{\"force_update\":1,\"last_client_version\":10001,\"tiptxt\":\"New\"}");
  StandIns::next(VERSION, {{.body = good, .late = 200}});
  // The try is given up by tick 160 and the window appears. The reply comes at 200, while the
  // window still waits for the player, so it is accepted and the start goes on.
  play("open\nwait 160\nexpect Overlay.panel=window_panel\nwait 45\nexpect Overlay.panel=health_game_announcement");
  StandIns::next(VERSION, {{.body = forced, .late = 400}});
  // Here the player tries again, and the second request is answered at once. The first reply would
  // demand an update, but it arrives at tick 400, when the start is over, and must change nothing.
  play(
      "open\nwait 160\npress window_button1\nuntil Overlay.panel=blank_panel 200\nwait 100\nexpect "
      "Overlay.panel=blank_panel");
  // A failed request ends only its own try.
  StandIns::next(VERSION, {{.status = 0, .late = 200}, {.silent = true}});
  // The first try fails at tick 200, but by then the second one is running. It has its own five
  // seconds from tick 160 on, so at 220 the player still sees the waiting panel and no window.
  play("open\nwait 160\npress window_button1\nwait 60\nexpect Overlay.panel=mask_panel");
}

// The game needs no network, so it can be played without the services.
TEST_F(Overlay, DeadServicesKeepNobodyOut) {
  PlayerPrefs::setBoolean(VerifyQelm::AgreePolicyKey, true);
  PlayerPrefs::save();
  // Either the probe at "/" or the version service is dead; the player must get through in both
  // cases.
  for (const std::string& path : {std::string("/"), std::string(VERSION)}) {
    StandIns::next(path, {{.silent = true}, {.silent = true}, {.silent = true}});
    play("open\nwait 155");
    // After the first failure one can only try again. The button to play without the services
    // comes with the second.
    EXPECT_EQ(words() + buttons(), text("service.noNetwork") + "|" + text("service.retry") + "|") << path;
    play("press window_button1\nwait 155");
    EXPECT_EQ(buttons(), text("service.play") + "||" + text("service.retry")) << path;
    play("press window_button0\nuntil Overlay.panel=blank_panel 200\npress language1\nwait 20\nnewgame");
    // Three silent answers were queued and some may be left, which would disturb the next round.
    // The language goes back to the first for the same reason.
    StandIns::forget();
    setLanguage(0);
  }
  // Except where a service limits how long minors play: there, pulling out the cable leads nowhere.
  Settings::set("player.id", "7");
  // With a player id set, the second failure still offers nothing but another try.
  StandIns::next("/", {{.silent = true}, {.silent = true}});
  play("open\nwait 155\npress window_button1\nwait 155");
  EXPECT_EQ(buttons(), "|" + text("service.retry") + "|");
  Settings::set("player.id", "");
  StandIns::forget();
  // Without any address nobody is asked at all, whatever the clock says.
  for (auto* service : {"probe", "version"}) Settings::set(service, "");
  // The clocks are one second after the start of 1970 and 2 to the power of 33 seconds after it,
  // in the year 2242, beyond what 32 bits can hold.
  for (std::time_t wrong : {std::time_t(1), std::time_t(1) << 33}) {
    stage::setNow(wrong);
    play("open\nuntil Overlay.panel=blank_panel 190\npress language1\nwait 20\nnewgame");
  }
  EXPECT_TRUE(StandIns::asked().empty());
}

// ---------------------------------------------------------------- between the game and its services

TEST_F(Overlay, TheDeviceHasOneName) {
  play("start");
  const std::string id = VerifyPanels::GetDeviceId();
  // This is the length of a UUID written without its dashes. After another start the same one must
  // come back.
  EXPECT_EQ(id.size(), 32u);
  EXPECT_EQ(id.find('-'), id.npos);
  play("start");
  EXPECT_EQ(VerifyPanels::GetDeviceId(), id);
  // In this context GetSign throws and no other function exists, so each call below has to fall
  // back to a value of its own.
  JavaContext broken([] {
    return JavaContext::Functions{{"GetSign", [](auto&) -> stage::Json { throw std::runtime_error("no"); }}};
  });
  // The complaints must be watched before the first call that fails.
  Complaints complaints;
  EXPECT_EQ(broken.getSign() + broken.getDeviceId(), "");
  complaints.expect({"the device failed at GetSign: no"});
  // What a device can't tell is taken as follows: no version is -1, the network counts as present,
  // and an app as not installed.
  EXPECT_EQ(broken.checkApkVersion("valdrune4"), -1);
  EXPECT_TRUE(broken.checkNetwork(true) && !broken.checkApkInstall("x"));
}

TEST_F(Overlay, TheNextGameHasAPage) {
  std::string opened;
  stage::onOpenLink([&](const std::string& url) { opened = url; });
  play("start");
  EXPECT_FALSE(stage::root().find("sequel"));  // no shop is set
  Settings::set("store", "https://store.example");
  // The button is made during the start, so the program is started again after the shop has been
  // set.
  play("start\npress sequel");
  EXPECT_EQ(opened, "https://store.example/a/2.htm");
  stage::onOpenLink({});
}

TEST_F(Overlay, TheBackKeyLeavesWhenPressedTwice) {
  stage::setNow(1700000000);
  play("start");
  // Lets some ticks pass, presses the back key and returns whether that press leaves the game.
  auto after = [&](int ticks) {
    pilot::tick(ticks);
    return VerifyTool::onKeyDown({stage::Input::keyDown, {}, "escape"});
  };
  EXPECT_FALSE(after(0));
  // 45 and 60 ticks, up to two seconds, are near enough to the press before. At 75 ticks, two and
  // a half seconds, each press counts as a first one again.
  EXPECT_TRUE(after(45) && after(60));
  EXPECT_FALSE(after(75) || after(75));
}

TEST(Network, TellsWhoeverWatches) {
  // Writes down each message as a sign, so that the order and the number of messages can be
  // compared at once.
  struct Observer : INetObserver {
    std::string heard;
    void updateNetAvailable(bool available) override { heard += available ? "+" : "-"; }
  } one, two;
  StandIns::open();
  // Three checks of the network are prepared: one that works, one answered with 503, and one that
  // works again. An error status counts as no network.
  StandIns::next("/", {{}, {.status = 503}, {}});
  NetChecker::attach(one);
  // Attaching the same observer twice must not make it hear everything twice; there is one sign
  // for each message below.
  NetChecker::attach(one);
  NetChecker::attach(two);
  NetChecker::monitorNetwork();
  for (int i = 0; i < 610; ++i) {
    // By now the first check is done, so the second observer has heard one plus and misses the
    // rest.
    if (i == 100) NetChecker::detach(two);
    stage::tick();
  }
  EXPECT_EQ(one.heard, "+-+");
  EXPECT_EQ(two.heard, "+");
  NetChecker::stopMonitor();
  for (int i = 0; i < 400; ++i) stage::tick();
  EXPECT_EQ(one.heard, "+-+");
  // The observer is a local variable and was handed over by reference, so it has to be detached
  // before the test ends.
  NetChecker::detach(one);
}
