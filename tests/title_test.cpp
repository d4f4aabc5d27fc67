/*
 * Plays the title pages, options, saves and medals through scripts, much as a player would with
 * pointer and keys. `Title::play` runs a script to its end, and the test then looks at the stage
 * and at the static state of `Options`, `SaveData`, `Medals` and `Game`. That state lives as long
 * as the process, so one test can leave traces for the next. `begin` acts as a new start of the
 * program. Where a test means to read something back from disk, `finishStores` comes first.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <set>

#include "complaints.h"
#include "interface/gui.h"
#include "interface/panels.h"
#include "interface/question.h"
#include "pilot/pilot.h"
#include "save/save_data.h"
#include "shell/main.h"
#include "shell/minigame.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/game.h"
#include "state/medals.h"
#include "state/options.h"

namespace {

class Title : public testing::Test {
 protected:
  // `ASSERT_TRUE` leaves only this function, so after a failed script the test goes on with its
  // next line.
  void play(const std::string& script) { ASSERT_TRUE(player.run(script)) << player.error; }
  // Starts the program anew within the same process. Static values stay as they are unless the
  // start loads them, so a test can spoil them first to see what really comes back.
  void begin() {
    stage::clear();
    Main::start();
    Main::initMore();
  }
  pilot::Pilot player;
};

}  // namespace

TEST_F(Title, EveryPageOpensInEveryLanguage) {
  begin();
  for (int language = 0; language < LANGUAGES; ++language)
    for (auto* page : {"medals", "options", "continue", "gallery", "music", "concepts", "fanart", "credits", "intro",
                       "splash", "title"}) {
      play("language " + std::to_string(language) + "\npage " + page);
      stage::Canvas canvas;
      // Drawing is part of the check: a page may open well and still fail in its painters.
      stage::draw(canvas);
      EXPECT_TRUE(stage::root().find(std::string("mainMenu.") + page)) << page;
    }
}

TEST_F(Title, AnEveningOutlastsTheProgram) {
  begin();
  // Sets options, then starts a game and saves it in slot 4. What is pressed and typed here is
  // what the second start has to show again.
  play(R"(page options
press epic
press keyboard
press tips
press eng
press back
wait 14
press newGame
wait 20
read
party Vuza:6 Zari:3
debug money
map 15
save 4)");
  stage::finishStores();
  // The program ends and is started again.
  Options::difficulty = Options::EASY;
  // Both values are now the opposite of what was chosen, so they can be right again only by being
  // loaded.
  Options::showTips = true;
  begin();
  EXPECT_EQ(Options::difficulty, Options::EPIC);
  EXPECT_FALSE(Options::showTips);
  EXPECT_FALSE(Options::keyboard);  // each start begins with the pointer
  EXPECT_EQ(language(), ENGLISH);
  // The money is the 200 of a new game and 100000 from `debug money`.
  play(R"(press continue
wait 14
press slot4
wait 20
expect Game.mode=map
expect Maps.screen=15
expect Vuza.level=6
expect Zari.level=3
expect Game.party=2
expect SaveData.money=100200)");
}

TEST_F(Title, TellsWhenASaveIsBroken) {
  // This is proper JSON, so the store has nothing to complain of. Loading the save has to notice
  // that all but the party is missing.
  stage::writeStore("VDR4file1",
                    stage::Json::object({{"savedata", stage::Json::object({{"party", stage::Json::array({4})}})}}));
  begin();
  // `question.ok` can be pressed only if the player was told. Afterwards a new game must still be
  // possible.
  play(
      "page continue\npress slot1\nwait 20\npress question.ok\npress back\nwait 14\npress newGame\nwait 20\nexpect "
      "Game.mode=map");
}

TEST_F(Title, TellsOnceWhatCouldNotBeRead) {
  for (auto* store : {"VDR4file4", "VDR4misc"}) {
    stage::deleteStore(store);
    // The deletion must be over before the broken file is written, or it could take that file with
    // it.
    stage::finishStores();
    stage::writeFile(stage::storeFolder() + "/" + store + ".json", "{\"half\":");
  }
  Complaints complaints;
  begin();
  // The first OK is for VDR4misc at the start, the second for VDR4file4 on the continue page. The
  // page is then opened again, and no question may be in the way.
  play(
      "wait 2\npress question.ok\npress continue\nwait 14\npress question.ok\npress back\nwait 14\n"
      "press continue\nwait 14\npress back\nwait 14\npress medals");
  complaints.expect({"store VDR4misc can't be read; kept as ", "store VDR4file4 can't be read; kept as "});
}

TEST_F(Title, ANewGameAsksBeforeItCostsASave) {
  begin();
  play("newgame\nread");
  // Fills the slots up to the autosave, so that a new game would cost one of them.
  for (int slot = 1; slot <= SaveData::autosave; ++slot) {
    SaveData::playTime += 200;
    play("save " + std::to_string(slot));
  }
  Main::backToTitle();
  // "No" must leave the player in the main menu; "yes", below, must start the game.
  play("press newGame\nwait 20\npress question.no\nwait 20");
  EXPECT_EQ(Game::mode, Game::MAIN_MENU);
  play("press newGame\nwait 20\npress question.yes\nwait 20\nexpect Game.mode=map");
}

TEST_F(Title, SavesTravelAsFiles) {
  begin();
  const std::string exporting = "\nwait 30\npress mapMenu.strip.save\nwait 2\npress backup\nwait 5\npress question.ok";
  play("language 1\nnewgame\nread\nparty Vuza:12\ndebug money\nmap 15" + exporting);
  // Unlocked between the two exports, so only the second file has this medal.
  Medals::unlock("lunchtime");
  play("debug money\nmap 9\nread" + exporting);
  // Each export has a file of its own, named after the highest level.
  std::set<std::string> names;
  for (auto& file : std::filesystem::directory_iterator(SaveData::exportFolder()))
    if (file.path().extension() == ".meow") names.insert(file.path().filename());
  ASSERT_EQ(names.size(), 2u);
  // The two names differ after the level, and the set puts the smaller one first.
  EXPECT_TRUE(names.begin()->starts_with("Valdrune 4, level 12, 20")) << *names.begin();

  begin();
  Medals::resetMedals();
  // Won after the reset and in neither file. Loading must add the file's medals to this one and
  // not replace it.
  Medals::unlock("firstkill");
  // Screen 9 and 200 + 2 * 100000 of money belong to the second export, so `file1` is the newest
  // file and not the first by name.
  play(
      "page continue\npress backup\nwait 3\npress question.file1\nwait 20\nexpect Maps.screen=9\nexpect "
      "SaveData.money=200200");
  for (auto* kept : {"firstkill", "lunchtime"}) EXPECT_TRUE(Medals::find(kept)->unlocked) << kept;

  // A file without medals takes none away.
  const std::string path = SaveData::exportFolder() + "/" + *names.begin();
  stage::Json record = *SaveData::decode(*stage::readFile(path));
  // The save is otherwise whole, so this load succeeds and only the medals are at stake.
  record.remove("medals");
  stage::writeFile(path, SaveData::encode(record));
  begin();
  play("page continue\npress backup\nwait 3\npress question.file1\nwait 20\nexpect Game.mode=map");
  for (auto* kept : {"firstkill", "lunchtime"}) EXPECT_TRUE(Medals::find(kept)->unlocked) << kept;

  begin();
  // Cut after 5000 bytes, the file can't be decoded. The player is told, and the money of a new
  // game, 200, shows that nothing was taken over.
  stage::writeFile(path, stage::readFile(path)->substr(0, 5000));
  play(
      "page continue\npress backup\nwait 3\npress question.file1\nwait 3\npress question.ok\nexpect "
      "SaveData.money=200");
  // The export folder isn't cleared by the fixture, and files left there would upset the count of
  // names in a later run.
  for (auto& name : names) std::filesystem::remove(SaveData::exportFolder() + "/" + name);
}

TEST_F(Title, RestsInTheBackground) {
  play("start\npress language1\nwait 3\nkey escape\nwait 14\nkey escape\nwait 14\npress newGame\nwait 100");
  const int before = SaveData::playTime;
  stage::input({stage::Input::deactivate});
  play("wait 90");
  EXPECT_TRUE(stage::still());
  // The script still waits its 90 ticks, but none of them counts as time played.
  EXPECT_EQ(SaveData::playTime, before);
  stage::input({stage::Input::activate});
  play("wait 90");
  EXPECT_FALSE(stage::still());
  // Awake again, the same 90 ticks add 3, which is 30 ticks for one.
  EXPECT_EQ(SaveData::playTime, before + 3);
}

TEST_F(Title, ClosingTheWindowAsksWhileSomethingCanBeLost) {
  // Asks the window to close and tells whether the player is asked first.
  auto close = [&] {
    stage::input({stage::Input::quit});
    play("wait 2");
    return stage::root().find("question.close") != nullptr;
  };
  play("start\npress language1\nwait 3");
  EXPECT_FALSE(close());
  play("newgame\nread\nbattle SlimeGreen:4\nread");
  stage::input({stage::Input::deactivate});  // a window can be closed while another one is active
  EXPECT_TRUE(close());
  // Escape takes the question away and nothing else: the battle goes on.
  play("key escape\nwait 20\nexpect Game.mode=battle");
  EXPECT_FALSE(stage::root().find("question"));
}

TEST_F(Title, SpeaksTheDesktopsLanguageFromTheStart) {
  // The region after "de" is ignored, "it:es" falls to the second choice as there is no Italian,
  // and "pl" has no match at all and gives English.
  for (auto [desktop, spoken] : {std::pair("de_AT", GERMAN), {"it:es", SPANISH}, {"pl", ENGLISH}, {"zh", CHINESE}}) {
    stage::finishDrawing();  // painters read the environment
    setenv("LANGUAGE", desktop, 1);
    play("open");
    EXPECT_EQ(language(), spoken) << desktop;
  }
}

TEST_F(Title, KeysAreEnough) {
  play(R"(start
key right
key return
wait 3
key escape
wait 20
key escape
wait 20
key down
key down
key down
key return
wait 14)");
  EXPECT_EQ(language(), ENGLISH);
  EXPECT_TRUE(stage::root().find("mainMenu.medals"));
  Question::tell(stage::root(), "Only an OK, opened by a click somewhere else");
  // The pointer rests away from the button, so Enter must find the only answer by itself.
  play("move 20,20\nwait 20\nkey return");
  EXPECT_FALSE(stage::root().find("question"));
  play("page medals\nkey up\nkey up\nwait 12");
  EXPECT_TRUE(GUI::tooltip) << "how to win a medal";
  // A key moves the slider by 5: from 80 to 75, 70 and back to 75.
  play("page options\nmove optionsPage.music\nkey left\nkey left\nkey right");
  EXPECT_EQ(Options::music, 75);
  // Down from the first difficulty is the slider in the next row, and Enter leaves its value alone.
  play("page options\nmove optionsPage.zero\nkey down\nkey right\nkey return");
  EXPECT_EQ(Options::music, 80);
  play("page title\nmove 795,390\nkey return\nwait 20");
  // Enter acts on what lies under the pointer, so that thing has to look chosen.
  const auto* medal = dynamic_cast<Icon*>(stage::touchedAt(stage::pointer()));
  EXPECT_TRUE(medal && medal->frame() == Icon::HIGHLIGHTED) << "Enter would press it";
  play("page gallery\nkey down\nkey return\nwait 14");
  EXPECT_TRUE(stage::root().find("mainMenu.title")) << "locked rooms are passed over";
  // From the end of a row to the next thing beside it, however near another row is.
  play("page options");
  play("move optionsPage.epic\nkey right\nkey return");
  EXPECT_FALSE(Options::idlePlayers);
}

TEST_F(Title, KeysStayInTheQuestion) {
  play("start\nlanguage 1\nnewgame\nread\nsave 1\npage continue\npress slot1.d\nwait 30");
  // Each key gets time to act. "right" leaves "Yes", and neither "down" nor "up" may return there,
  // or Enter would delete the save.
  for (auto* key : {"right", "down", "up", "return"}) play("key " + std::string(key) + "\nwait 30");
  EXPECT_TRUE(SaveData::isFilled(1)) << "no button beside it led back to \"Yes\"";
}

TEST_F(Title, WhoeverHammersThroughTheNightLoadsNothing) {
  play("start\nnewgame\nread\nsave 1\nbattle SlimeGreen:1");
  stage::root().find("transitions")->go("gameover");
  // Even rounds press and odd ones release, which makes 20 clicks on one spot while the pages
  // change beneath it. None of them may load the save that the continue page offers.
  for (int i = 0; i < 40; ++i) {
    stage::input({i % 2 ? stage::Input::release : stage::Input::press, {250, 130}, {}, true});
    play("wait 4");
  }
  EXPECT_TRUE(stage::root().find("mainMenu.continue"));
}

TEST_F(Title, OnlyWhatEnterPressesIsLit) {
  play("start\nlanguage 4\nwait 2");
  // Joins the numbers of all lit languages, so that two lit at once would show as well. One digit
  // each is enough for up to ten languages.
  auto lit = [] {
    std::string all;
    for (int i = 0; i < LANGUAGES; ++i)
      if (dynamic_cast<kit::Button&>(*stage::root().find("language" + std::to_string(i))).chosen) all += char('0' + i);
    return all;
  };
  EXPECT_EQ(lit(), "4");
  play("move languageSelect.sound\nwait 2");
  EXPECT_EQ(lit(), "");
}

TEST_F(Title, EnterAloneChoosesTheLitLanguageAndFindsTheNewestSave) {
  play("start\nnewgame");
  // Slot 3 is saved last and with more time played, though the autosave has the higher number.
  for (int slot : {SaveData::autosave, 3}) {
    SaveData::playTime += 1000;
    play("save " + std::to_string(slot));
  }
  play("start\nwait 120");
  const std::string idol = stage::root().find("minigame")->children().front()->name;
  // The pointer is on an idol, but Enter must still choose the lit language.
  play("move " + idol + "\nkey return\nwait 20");
  EXPECT_FALSE(stage::root().find("languageSelect")) << "the key isn't meant for an idol under the pointer";
  play("page continue\nkey return\nkey return\nwait 60");
  EXPECT_EQ(MainMenu::loadFile, 3);
  EXPECT_EQ(Game::mode, Game::MAP);
  EXPECT_FALSE(stage::root().find("cursor2")->visible) << "a cell is marked where the slot was";
}

TEST_F(Title, CanBeSilencedOnTheFirstPicture) {
  play("start\npress languageSelect.sound\nwait 2");
  EXPECT_EQ(Options::sound, 0);
  // Reads the options from the store again, so the silence must have been saved with the press
  // itself.
  Options::load();
  EXPECT_EQ(Options::sound, 0);
  play("press languageSelect.sound\nwait 2");
  // The second press brings back the usual volume.
  EXPECT_EQ(Options::sound, 80);
}

TEST_F(Title, IdolsHopOnceAndThenStandInSilence) {
  play("start\nwait 3");
  auto hops = [&] {
    // Empties the list, so that only hops from the next 300 ticks are counted.
    stage::soundsPlayed();
    play("wait 300");
    const auto heard = stage::soundsPlayed();
    return std::count(heard.begin(), heard.end(), "76");
  };
  EXPECT_GT(hops(), 0);
  EXPECT_EQ(hops(), 0);
}

TEST_F(Title, AHundredIdolsAreAMedal) {
  auto& game = stage::root().make<Minigame>();
  for (int i = 0; i < 99; ++i) game.addScore();
  EXPECT_FALSE(Minigame::win);
  game.addScore();
  EXPECT_TRUE(Minigame::win);
  // This clears the stage and the minigame with it; the static `win` remains, and the medal
  // follows from it.
  begin();
  play("page options");
  // Reset by hand, or later tests would begin with the game already won.
  Minigame::win = false;
  EXPECT_TRUE(Medals::find("starthegame")->unlocked);
}

// ---------------------------------------------------------------- medals

TEST_F(Title, MedalsAreWonOnceAndKept) {
  begin();
  Medals::unlock("firstkill");
  Medals::unlock("firstkill");
  EXPECT_EQ(Medals::countMedals(), 1);
  EXPECT_EQ(Medals::current, Medals::find("firstkill"));

  // The hardest medals can't be won with a cheat, and are aced only with all challenges on.
  Options::difficulty = Options::EPIC;
  Options::summoner = true;
  Medals::unlock("lumberjack");
  EXPECT_FALSE(Medals::find("lumberjack")->unlocked);
  Options::summoner = false;
  Medals::unlock("lumberjack");
  EXPECT_TRUE(Medals::find("lumberjack")->unlocked);
  EXPECT_FALSE(Medals::find("lumberjack")->aced);
  // Turns all challenges on and everything else off, `summoner` included.
  for (auto& one : Options::cheats()) *one.flag = one.group == Options::Cheat::challenge;
  // A medal already won can still be aced by winning it again. "overkill" is won under the same
  // conditions but gets no ace.
  Medals::unlock("lumberjack");
  Medals::unlock("overkill");
  EXPECT_TRUE(Medals::find("lumberjack")->aced);
  EXPECT_FALSE(Medals::find("overkill")->aced);

  stage::finishStores();
  // Changes only the copy in memory, after the stores are finished, so the next start has to bring
  // the medals back from disk.
  for (Medal* medal : Medals::MEDALS) medal->unlocked = medal->aced = false;
  begin();
  play("newgame");
  // These are "firstkill", "lumberjack" and "overkill"; the attempt with a cheat left nothing
  // behind.
  EXPECT_EQ(Medals::countMedals(), 3);
  EXPECT_TRUE(Medals::find("lumberjack")->aced);
  Medals::resetMedals();
  stage::finishStores();
  // Loading again shows that the reset reached the store and not just the memory.
  Medals::loadMisc();
  EXPECT_EQ(Medals::countMedals(), 0);

  EXPECT_EQ(Medals::MEDALS.size(), 107u);
  // Three medals aren't on display. Whoever adds or removes a medal has to change these numbers
  // too.
  EXPECT_EQ(Medals::MEDALS_DISPLAY.size(), 104u);
}
