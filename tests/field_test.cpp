// The field, on small screens made for each test, played with keys and clicks.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <sstream>

#include "battle/player.h"
#include "data/items.h"
#include "data/texts.h"
#include "pilot/auto_player.h"
#include "pilot/blocks.h"
#include "pilot/debug.h"
#include "pilot/pilot.h"
#include "stage/sound.h"
#include "stage/stage.h"
#include "state/debug.h"
#include "state/events.h"
#include "state/game.h"
#include "state/options.h"
#include "state/progress.h"
#include "world/map_data.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"
#include "world/npcs.h"

namespace {

constexpr const char* HEAD = "area: town1\ntheme: town\nmusic: SILENCE\n";

class Field : public testing::Test {
 protected:
  void SetUp() override {
    stage::rules.seed(1);
    stage::looks.seed(2);
    Maps::offered = {true, true};
  }
  void TearDown() override {
    pilot::autoOn = false;
    if (Game::mode == Game::BATTLE) Game::endBattle();
    stage::clear();
    Screens::clear();
  }

  // Rows that aren't given are free ground.
  void lay(int number, const std::string& head, std::vector<std::string> rows, const std::string& things) {
    std::string text = HEAD + head + '\n';
    rows.resize(10);
    for (auto& row : rows) text += (row.empty() ? ".............." : row) + '\n';
    Screens::put(number, text + '\n' + things);
    FieldState::newGame();
  }
  void play(const std::string& script) {
    pilot::Pilot player;
    EXPECT_TRUE(player.run(script)) << player.error;
  }
  int tile(int x, int y) { return Game::maps->tileAt({x, y}); }
  // A press on the field, whatever the hero is doing.
  void press(double x, double y) {
    const stage::Point at = Game::maps->toCanvas({x, y});
    play("press " + std::to_string(at.x) + ',' + std::to_string(at.y));
  }
  void press(Cell cell) { press(cell.x * 50 + 25, cell.y * 40 + 20); }
};

TEST_F(Field, KeysAndClicksWalkTheSameWayOverTwoScreens) {
  lay(13, "place: 1 6\n", {"", "", "", "##########..##"}, "");
  lay(14, "place: 2 6\n", {}, "sign0 3 4 greenwoodExit\n");
  play("map 13 12 4\nkey right 45");
  for (int i = 0; i < 30; ++i) stage::tick();
  play("expect Maps.screen=13");  // keys do nothing while the pointer steers
  play(
      "walk 13 4\nwait 40\nexpect Maps.screen=14\nexpect Maps.y=4\nexpect Maps.busy=0\nwalk 3 4\nexpect "
      "Maps.facing=up\nexpect Maps.talking=true");
  // The sign can be read again.
  play("press mapMenu.textbox\nwait 10\nexpect Maps.talking=false\nwalk 3 4\nexpect Maps.talking=true");
  Options::keyboard = true;
  play(
      "map 13 12 4\nkey right 9\nwait 40\nexpect Maps.screen=14\nexpect Maps.x=0\nexpect Maps.y=4\nexpect Maps.busy=0");
  play(
      "key left 2\nwait 40\nexpect Maps.screen=13\nexpect Maps.x=13\nkey up 2\nwait 12\nexpect Maps.y=4\nexpect "
      "Maps.facing=up");
  // There is no screen in the west, so the hero stays.
  play("map 13 0 5\nkey left 30\nexpect Maps.x=0\nexpect Maps.screen=13");
}

TEST_F(Field, OneLooksWhereOneGoes) {
  lay(13, "place: 1 6\n", {}, "");
  play("map 13 6 5");
  MapPlayer& hero = *Game::maps->player;
  for (auto& side : {LEFT, UP, RIGHT, DOWN}) {
    const Cell way = stepTo(side);
    auto gone = [&] { return way.x * hero.x + way.y * hero.y; };
    const double before = gone();
    hero.step(side);
    for (double last = before; hero.busy; last = gone()) {
      stage::tick();
      EXPECT_GE(gone(), last) << side;
    }
    EXPECT_GT(gone(), before + 30) << side;
    EXPECT_EQ(hero.facing, side);
  }
}

TEST_F(Field, LedgesAndBootsDecideTheWay) {
  lay(13, "place: 1 6\n", {"....#.........", "...._....w....", "....#####w####"}, "");
  play("map 13 4 0");
  auto& field = *Game::maps;
  EXPECT_FALSE(field.tryNode({4, 1}, DOWN));
  EXPECT_FALSE(field.tryNode({4, 2}, UP));
  EXPECT_TRUE(field.tryNode({5, 1}, LEFT));
  field.findPath({9, 5});
  EXPECT_FALSE(field.path.empty());
  EXPECT_EQ(std::count(field.path.begin(), field.path.end(), (Cell{9, 2}.index())), 0);
  Items::leafyboots->quantity = 1;
  field.player->cell = {9, 0};
  field.findPath({9, 3});
  EXPECT_EQ(field.path.size(), 3u);
}

TEST_F(Field, BlocksOnTheirGoalsDropAChestThatOpensOnce) {
  lay(13, "place: 1 6\nsolved: event OPEN_CAVE_DOOR switch 18\n", {"", "", "", "...:::o......."},
      "push0 4 3\nchest1 8 6 falls when solved\ndoor0 10 5 when 18\n");
  lay(14, "place: 2 6\n", {}, "");
  play("map 13 2 3");
  EXPECT_EQ(tile(8, 6), FREE);
  EXPECT_EQ(tile(10, 5), WALL);
  play("walk 4 3\nwait 30\nwalk 5 3\nwait 60\nexpect Maps.busy=0\nexpect Events.OPEN_CAVE_DOOR=true");
  EXPECT_EQ(tile(6, 3), PUSH_BLOCK);
  EXPECT_EQ(tile(8, 6), CLOSED_CHEST);
  EXPECT_EQ(tile(10, 5), FREE);
  play("walk 8 6\nwait 30");
  EXPECT_EQ(tile(8, 6), WALL);
  // Nothing has changed when the hero returns, and the block can't be moved any more.
  play("map 14 3 3\nmap 13 5 3\nwait 30\nwalk 6 3\nwait 30");
  EXPECT_EQ(tile(6, 3), PUSH_BLOCK);
  EXPECT_EQ(tile(8, 6), WALL);
  EXPECT_EQ(tile(10, 5), FREE);
}

// The second press hits the block's upper edge, which reaches into the cell to which it moves.
TEST_F(Field, ADoubleClickPushesABlockByOneCell) {
  lay(13, "place: 1 6\n", {"", "", "", "....:.........", "....:.........", "....:........."}, "push0 4 5\n");
  play("map 13 4 6\nwait 8");
  const stage::Point edge = Game::maps->toCanvas({225, 195});
  play("double " + std::to_string(edge.x) + ',' + std::to_string(edge.y) + "\nwait 60");
  EXPECT_EQ(tile(4, 4), PUSH_BLOCK);
}

TEST_F(Field, IceSlidesUntilSomethingStopsIt) {
  lay(13, "place: 1 6\n", {"", "", "", "..::::::#....."}, "push0 3 3 ice\n");
  play("map 13 1 3\nwalk 3 3\nwait 90\nexpect Maps.busy=0");
  EXPECT_EQ(tile(7, 3), ICE_BLOCK);
  EXPECT_EQ(tile(5, 3), PUSH_SPACE);
}

TEST_F(Field, ALeverOpensADoorAndClosesItAgain) {
  lay(13, "place: 1 6\n", {}, "switch0 4 3 130\ndoor0 8 3 when 130\nspikes0-1 9 5 when !130\n");
  stage::soundsPlayed();
  play("map 13 2 3\nwait 20");
  EXPECT_EQ(tile(9, 5), FREE);
  EXPECT_TRUE(stage::soundsPlayed().empty()) << "spikes that were down before sound as if they sank now";
  for (int open : {1, 0, 1}) {
    play("walk 4 3\nwait 40\nexpect Maps.busy=0");
    EXPECT_EQ(stage::soundsPlayed(), (std::vector<std::string>{"lever", "door", "spikes"})) << open;
    EXPECT_EQ(tile(8, 3), open ? FREE : WALL);
    EXPECT_EQ(tile(10, 5), open ? WALL : FREE);
  }
  play("map 13 7 3\nwait 40\nwalk 8 3\nexpect Maps.x=8");
  EXPECT_GT(Game::maps->player->depth(), Game::maps->things->find("door0")->depth()) << "the open door hides the hero";
}

TEST_F(Field, ToolsKeysAndTorches) {
  lay(13, "place: 1 6\nlit: event OPEN_RUIN_DOOR\n", {},
      "tree0 3 3\nkey0 5 3 copperkey\ntorch0 7 3\nped0 9 3 133 egg take\n");
  play("map 13 3 5\nwalk 3 3\nwait 60");
  EXPECT_EQ(tile(3, 3), TREE);
  Items::axe->quantity = Items::candle->quantity = Items::find("copperkey")->quantity = 1;
  const int eggs = Items::find("egg")->quantity;
  play(
      "walk 3 3\nwait 60\nwalk 5 3\nwait 60\nwalk 7 3\nwait 60\nwalk 9 3\nwait 30\nexpect Maps.busy=0\nexpect "
      "Events.OPEN_RUIN_DOOR=true");
  EXPECT_EQ(tile(3, 3), FREE);
  EXPECT_EQ(tile(5, 3), FREE);
  EXPECT_EQ(tile(7, 3), WALL);
  EXPECT_EQ(tile(9, 3), WALL);
  EXPECT_EQ(Items::find("copperkey")->quantity, 0);
  EXPECT_EQ(Items::find("egg")->quantity, eggs + 1);
}

TEST_F(Field, WhatWasUsedStaysSoForWhoeverLeavesAtOnce) {
  lay(13, "place: 1 6\n", {}, "chest0 2 3\nkey0 4 3 copperkey\ntree0 6 3\nrock0 8 3\nladder0 10 3 gap\ntorch0 12 3\n");
  for (auto* need : {"axe", "hammer", "stepladder", "candle", "copperkey"}) Items::find(need)->quantity = 1;
  for (int x = 2; x <= 12; x += 2) {
    const std::string enter = "map 13 " + std::to_string(x) + " 4\nwait 8\n";
    play(enter);
    press({x, 3});
    play("wait 1\n" + enter);
    EXPECT_EQ(tile(x, 3), x == 2 || x == 12 ? WALL : FREE) << x;
  }
}

TEST_F(Field, ARiddleHalfSolvedIsSoAfterLoading) {
  lay(13, "place: 1 6\nsolved: event OPEN_CAVE_DOOR\nlit: event OPEN_RUIN_DOOR\n",
      {"", "", "", "...:::o.......", "", "...:::o......."},
      "push0 4 3\npush1 4 5\ndoor0 12 3 when solved\n"
      "torch0 8 1\ntorch1 10 1\ndoor1 12 1 when lit\n"
      "ped0 2 8 133 egg empty\ndoor2 12 5 when 133\n"
      "ped1 4 8 134 egg\ndoor3 12 7 when !134\n"
      "tree0 8 8\nrock0 10 8\n");
  Item& egg = *Items::find("egg");
  Items::candle->quantity = Items::hammer->quantity = egg.quantity = 1;
  // The state of everything on the screen, an x for each that is there: blocks at three places, unlit torches, tree,
  // rock and closed doors. Then the number of eggs.
  auto seen = [&] {
    auto there = [&](int code, std::initializer_list<Cell> cells) {
      std::string all;
      for (Cell cell : cells) all += tile(cell.x, cell.y) == code ? 'x' : '.';
      return all + ' ';
    };
    return there(PUSH_BLOCK, {{6, 3}, {5, 5}, {6, 5}}) + there(TORCH, {{8, 1}, {10, 1}}) + there(TREE, {{8, 8}}) +
           there(ROCK, {{10, 8}}) + there(WALL, {{12, 3}, {12, 1}, {12, 5}, {12, 7}}) + std::to_string(egg.quantity);
  };
  auto use = [&](std::initializer_list<Cell> cells) {
    for (Cell cell : cells) play("walk " + std::to_string(cell.x) + ' ' + std::to_string(cell.y) + "\nwait 40");
  };
  play("map 13 2 3\nwait 20");
  EXPECT_EQ(seen(), "... xx x x xxxx 1");
  use({{4, 3}, {5, 3}, {3, 5}, {4, 5}, {8, 1}, {10, 8}, {2, 8}});
  const std::string half = "xx. .x x . xx.x 0";
  EXPECT_EQ(seen(), half);
  play("save 3");
  use({{4, 5}, {5, 5}, {10, 1}, {4, 8}});
  EXPECT_EQ(seen(), "x.x .. x . .... 1");
  play("load 3\nwait 20");
  EXPECT_EQ(seen(), half);
  use({{4, 5}, {5, 5}, {10, 1}, {4, 8}});
  EXPECT_EQ(seen(), "x.x .. x . .... 1");
}

TEST_F(Field, AFoeFightsOnceAndIsBackAfterAChangeOfArea) {
  lay(13, "place: 1 6\nbattle 0: SlimeGreen:1\nbattle 1: SlimeGreen:1\n", {},
      "foe0 4 3 SlimeGreen returns\nfoe1 8 8 unseen\n");
  lay(14, "place: 2 6\n", {}, "");
  pilot::autoOn = true;
  for (Player* hero : Players::PLAYERS) hero->base[Stats::ATTACK] = 5000;
  play(
      "map 13 2 3\nwalk 4 3\nuntil Game.mode=battle 60\nuntil Game.mode=map 4000\nwait 20\nexpect Maps.x=3\nexpect "
      "Maps.busy=0");
  EXPECT_EQ(Maps::foeData[13][0], Maps::BEATEN_FOR_NOW);
  EXPECT_EQ(tile(4, 3), FREE);
  play("walk 8 8\nuntil Game.mode=battle 60\nuntil Game.mode=map 4000\nwait 20\nexpect Maps.y=8");
  EXPECT_EQ(tile(8, 8), FREE);
  Maps::respawnFoes();
  play("map 14\nmap 13 2 3");
  EXPECT_EQ(tile(4, 3), FOE);
  EXPECT_EQ(tile(8, 8), FREE);
}

// The oak is attacked from the cell on which one reads its sign.
TEST_F(Field, WhatOneFacesComesBeforeWhatOneStandsOn) {
  lay(13, "place: 1 6\nbattle 0: SlimeGreen:1\n", {}, "sign0 4 3 oakSign\nfoe0 5 3 SlimeGreen\nanimal0 4 2 pig\n");
  play("map 13 2 3\nwalk 4 3\nexpect Maps.talking=true\npress mapMenu.textbox");
  press({4, 2});
  press({3, 3});  // while he strokes the pig
  play("wait 30\nexpect Maps.x=3\nexpect Maps.talking=false");
  play("walk 4 3\npress mapMenu.textbox\nwalk 5 3\nuntil Game.mode=battle 60");
}

// Pictures are taller than their cells, and a press counts for the picture.
TEST_F(Field, OnePressesWhatOneSees) {
  lay(13, "place: 1 6\nbattle 0: BossOak:1\n1: old stump\n", {"", "..........11.."},
      "ped0 3 5 900 bacon take\nfoe0 9 6 BossOak\nchest0 9 5\nnpc0 6 6 luke\nnpc1 2 6 barry\nsign0 12 4 oakSign\n"
      "sign1 10 2 greenwoodStump\nsign2 11 2 greenwoodStump\n");
  FieldState::switchData[900] = true;
  const int had = Items::find("bacon")->quantity;
  play("map 13 2 3");
  auto pressed = [](Cell cell, double above) {
    return Game::maps->pressedCell({cell.x * 50 + 25.0, cell.y * 40 + FOOT - above});
  };
  EXPECT_EQ(pressed({3, 5}, 50), (Cell{3, 5}));                  // the bacon on the pedestal
  EXPECT_EQ(pressed({9, 6}, 90), (Cell{9, 6}));                  // the oak's crown, in front of the chest
  EXPECT_EQ(pressed({6, 6}, 45), (Cell{6, 6}));                  // Luke's face
  EXPECT_EQ(pressed({6, 6}, 75), (Cell{6, 4}));                  // the ground above his hat
  EXPECT_EQ(Game::maps->pressedCell({158, 225}), (Cell{3, 5}));  // the pedestal, before Barry's rod
  for (int half : {10, 11}) EXPECT_EQ(pressed({half, 1}, 5), (Cell{half, 2}));  // each half of the stump
  press(175, 5 * 40 + FOOT - 50);
  play("wait 60");
  EXPECT_EQ(Items::find("bacon")->quantity, had + 1);
}

// A press on a door leads to the cell before it, where a scene may begin.
TEST_F(Field, APressOnADoorLeadsBeforeIt) {
  lay(13, "place: 1 6\nscene 1: vuzaHouse at 9 4\n",
      {"AAAA..........", "H--H..........", "HCCH..........", ".......HWDH..."}, "shop0 1 2 FOOD_SHOP\n");
  play("map 13 2 5");
  // A shop's roof, the floor behind its counter and the counter's other half mean the counter.
  for (stage::Point shop : {stage::Point{25, 20}, {75, 60}, {125, 100}})
    EXPECT_EQ(Game::maps->pressedCell(shop), (Cell{1, 2})) << shop.x;
  press({9, 3});
  play("until Maps.talking=true 200");
}

TEST_F(Field, APressCountsAtEveryMomentOfAWalk) {
  lay(13, "place: 1 6\n", {}, "npc0 6 6 luke\n");
  for (int moment = 0; moment < 24; ++moment) {
    play("map 13 2 3");
    press({4, 3});
    play("wait " + std::to_string(moment));
    press({6, 6});
    play("until Maps.talking=true 80");
  }
}

// The way behind the door is pressed before that is open, and the lever is pressed once too often.
TEST_F(Field, APressWhileADoorMovesCountsWhenItRests) {
  lay(13, "place: 1 6\n", {"##############", "##############", "##############", "", "##############"},
      "switch0 2 2 130\ndoor0 8 3 when 130\n");
  for (int moment = 0; moment < 8; ++moment) {
    Maps::switchData[130] = false;
    play("map 13 2 3\nwait 8");
    press({2, 2});
    play("wait " + std::to_string(moment));
    press({11, 3});
    press({2, 2});
    play("wait 90");
    EXPECT_EQ(tile(8, 3), FREE) << moment;
    EXPECT_EQ(Game::maps->player->cell, (Cell{11, 3})) << moment;
  }
}

TEST_F(Field, TalkOnTheWayEndsNoWalkButAvoidsAFight) {
  lay(13, "place: 1 6\nscene 0: firewood at 4 3\nscene 1: lilypads at 8 5\nbattle 0: SlimeGreen:1\n",
      {"", "", "##############", "", "##########.###", "", "##############"}, "chest0 12 3\nfoe0 3 5 SlimeGreen\n");
  play("map 13 2 3\nwalk 12 3\nexpect Maps.x=4\nread\nwait 90");
  EXPECT_EQ(tile(12, 3), WALL);
  play("walk 3 5\nexpect Maps.x=8\nread\nwait 90\nexpect Maps.x=8\nexpect Game.mode=map");
  play("walk 3 5\nuntil Game.mode=battle 60");
}

// Whoever hammers on while the heroes warn him of a foe, or on a chest, has read nothing yet.
TEST_F(Field, AHastyPlayerClosesNothingUnreadAndBeginsNoFight) {
  for (bool keys : {false, true}) {
    lay(13, "place: 1 6\nscene 0: firewood at 4 3\nbattle 0: SlimeGreen:1\n", {}, "chest0 3 2\nfoe0 5 3 SlimeGreen\n");
    play("map 13 3 3");
    Options::keyboard = keys;
    auto hammer = [&](Cell on, int times) {
      while (times--) {
        const stage::Point at = Game::maps->toCanvas({on.x * 50 + 25.0, on.y * 40 + 20.0});
        stage::input(keys ? stage::Input{stage::Input::keyDown, {}, "return"}
                          : stage::Input{stage::Input::press, at, {}, true});
        stage::tick();
        stage::input(keys ? stage::Input{stage::Input::keyUp, {}, "return"} : stage::Input{stage::Input::release, at});
        play("wait 5");
      }
    };
    play("key up");
    hammer({3, 2}, 9);
    EXPECT_TRUE(Game::maps->menu.showsTreasure()) << keys;
    play("wait 20");
    hammer({3, 2}, 1);
    EXPECT_FALSE(Game::maps->menu.showsTreasure()) << keys;
    play(keys ? "key right 4\nwait 20" : "walk 4 3");
    play("expect Maps.talking=true");
    hammer({5, 3}, 9);
    play("expect Maps.talking=false\nwait 40\nexpect Game.mode=map");
    hammer({5, 3}, 1);
    play("until Game.mode=battle 60");
    Game::endBattle();
  }
  Options::keyboard = false;
}

TEST_F(Field, WhoeverCantGetThereGoesUpToWhatIsInTheWay) {
  lay(13, "place: 1 6\n", {"", "", "######T#######", "......w......#", "######T#######"},
      "chest0 10 3\ndoor0 8 8 when 130\n");
  play("map 13 2 3\nwalk 10 3\nexpect Maps.x=5\nexpect Maps.facing=right\nexpect Maps.busy=0");
  play("map 13 8 6\nwalk 8 8\nexpect Maps.y=7\nexpect Maps.facing=down");
}

// "x" looks like ground: a press shows no way round it before the hero has bumped into it.
TEST_F(Field, UnseenWallsHaveToBeFelt) {
  lay(13, "place: 1 6\n", {"", "", "....x.........", "....x.........", "....x........."}, "");
  play("map 13 2 3\nwalk 7 3\nexpect Maps.x=3");
  for (int presses = 0; presses < 3; ++presses) play("walk 7 3");
  play("expect Maps.x=7");
}

TEST_F(Field, ARoofHidesWhatLiesUnderIt) {
  lay(13, "place: 1 6\nroof 8 0 13 4\n",
      {".......#......", ".......#......", ".......#......", ".......#......", ".......###n###", "..........u..."},
      "chest0 9 2\n");
  FieldState::inCave = false;
  play("map 13 5 6\nwalk 9 2\nexpect Maps.x=5\nwalk 10 5");
  press({10, 4});
  for (int i = 0; i < 20; ++i) {
    stage::tick();
    const Maps& field = *Game::maps;
    EXPECT_TRUE(field.player->y > field.rockRoof->y || field.roofAlpha() == 0) << "the roof covers the hero";
  }
  play("expect Maps.y=4\nwalk 9 2\nwait 30");
  EXPECT_EQ(tile(9, 2), WALL);
}

TEST_F(Field, TheNameOfAnAreaGoesWithItsFirstScreen) {
  lay(13, "place: 1 6\n", {}, "");
  lay(14, "place: 2 6\n", {}, "");
  MapData::area.clear();
  play("map 13 12 4");
  EXPECT_TRUE(Game::maps->menu.find("areaLabel"));
  play("walk 13 4\nwait 30\nexpect Maps.screen=14");
  EXPECT_FALSE(Game::maps->menu.find("areaLabel"));
}

// Painting a screen takes a tenth of a second, in which the picture would stand still.
TEST_F(Field, ScreensArePaintedBeforeANewGameAndKeptDuringABattle) {
  lay(13, "place: 1 6\nbattle 0: SlimeGreen:1\n", {}, "foe0 5 5 SlimeGreen\n");
  play("page title");
  const std::weak_ptr<const ScreenArt> art = ScreenArt::of(*Screens::find(13));
  const std::weak_ptr<const Painting> rim = art::rim(Theme::find("town"));
  play("newgame\nexpect Maps.screen=13");
  EXPECT_FALSE(art.expired() || rim.expired());
  play("walk 5 5\nuntil Game.mode=battle 60\nwait 10");
  Game::win = true;
  Game::endBattle();
  play("wait 3\nexpect Maps.screen=13");
  EXPECT_FALSE(art.expired() || rim.expired());
}

// Saves keep the hero's cell, but a wall may stand there in a newer version.
TEST_F(Field, NobodyWakesUpInAWall) {
  lay(13, "place: 1 6\n", {"##############", "#..###########", "##############"}, "chest0 5 3\n");
  lay(14, "place: 2 6\n", {}, "");
  play("map 13 3 1\nexpect Maps.x=3\nexpect Maps.y=3\nmap 13 5 3\nexpect Maps.x=4\nmap 13 5 7\nexpect Maps.y=7");
  // He gets past trees rather than to the other side of a wall.
  lay(13, "place: 1 6\n", {"##############", ".....##.......", "##############"}, "tree0 7 1\ntree1 8 1\n");
  lay(12, "place: 0 6\n", {}, "");
  play("map 13 6 1\nexpect Maps.x=9");
}

TEST_F(Field, BlocksLeaveThePlacesOfAnEarlierVersion) {
  lay(14, "place: 2 6\n", {}, "");
  for (auto [solved, x, fits] : {std::tuple(true, 6, true), {true, 7, false}, {false, 5, true}, {false, 7, false}}) {
    lay(13, "place: 1 6\n", {"", "", "##########....", "#..:::o..#....", "##########...."}, "push0 4 3\n");
    (solved ? FieldState::blockData[13] : FieldState::blockDataLoad)[0] = {x, 3};
    play("map 13 8 3");
    EXPECT_EQ(tile(x, 3) == PUSH_BLOCK, fits);
    EXPECT_EQ(Game::maps->isSolved(), solved && fits);
    EXPECT_EQ(Game::maps->player->cell.y == 3, fits) << "the blocks shut the hero in";
  }
}

TEST_F(Field, WhoeverTriesTheOtherWayOfWalkingIsAskedOnce) {
  lay(13, "place: 1 6\n", {}, "");
  Maps::offered = {};
  play("map 13 5 5\nkey a 3\nkey return 1");
  EXPECT_TRUE(Options::keyboard);
  play("key a 2\nwait 10\nexpect Maps.x=4\npress 500,200");
  EXPECT_FALSE(stage::root().find("question")) << "a second press on \"Done\" after a battle";
  play("wait 45\npress 500,200\npress question.yes");
  EXPECT_FALSE(Options::keyboard);
  play("key left 3\nwalk 8 5\nexpect Maps.x=8");
}

// A press on a person who is talking goes on with the talk.
TEST_F(Field, ATalkIsntBegunAnewByAPressOnWhoeverTalks) {
  lay(13, "place: 1 6\n", {}, "npc0 4 3 smith\n");
  play("map 13 2 3\nwalk 4 3\nexpect Maps.talking=true");
  int presses = 0;
  while (Game::maps->menu.isTalking() && ++presses < 9) play("walk 4 3");
  EXPECT_LT(presses, 9);
  play("walk 4 3\nexpect Maps.talking=true");
  press({8, 6});  // turns the page, too, as long as another follows
  play("expect Maps.talking=true\nexpect Maps.x=3");
}

TEST_F(Field, AnErrandIsToldPaidAndRemembered) {
  lay(13, "place: 1 6\n", {}, "npc0 4 3 ellie\n");
  Items::find("muffin")->quantity = 0;
  NPC& ellie = *NPCs::find("ellie");
  play("map 13 2 3\nwalk 4 3\nexpect Maps.talking=true");
  EXPECT_TRUE(ellie.flag2 && ellie.flag);
  EXPECT_TRUE(Game::maps->menu.showsTreasure());
  const int combs = Items::find("honeycomb")->quantity;
  Items::find("muffin")->quantity = 1;
  play("walk 2 3\nexpect Maps.talking=false\nwalk 4 3");
  EXPECT_FALSE(ellie.flag);
  EXPECT_EQ(Items::find("muffin")->quantity, 0);
  EXPECT_EQ(Items::find("honeycomb")->quantity, combs + 1);
  play("walk 2 3\nwalk 4 3\nexpect Maps.talking=true");
  EXPECT_EQ(Items::find("honeycomb")->quantity, combs + 1);
}

TEST_F(Field, TwoScenesAtOnceComeOneAfterTheOther) {
  lay(13, "place: 1 6\nscene 0: firewood\nscene 1: lilypads\nscene 2: behindTree at 5 3\n", {}, "");
  play("map 13 4 3\nexpect Maps.talking=true\nexpect Maps.busy=1");
  const stage::Clip& box = *stage::root().find("textbox");
  const double first = box.y;
  int pages = 0;
  while (Game::maps->menu.isTalking() && ++pages < 20) play("press 500,300\nwait 2");
  EXPECT_EQ(pages, 4);
  EXPECT_LT(first, box.y) << "the box lies over the wood pile that is spoken of";
  play(
      "expect Maps.busy=0\nwalk 5 3\nexpect Maps.talking=true\nexpect Maps.busy=1\npress 500,300\npress "
      "500,300\nexpect Maps.busy=0");
  play("map 13 4 3\nexpect Maps.talking=false\nwalk 5 3\nexpect Maps.talking=false");
}

// What a scene needs may lie on its own screen: it begins at the first step after that.
TEST_F(Field, ASceneWaitsForTheItemAndTheSwitchThatItNeeds) {
  lay(13, "place: 1 6\nscene 0: axeTutorial needs axe at 5 3 when 620\n", {}, "");
  Items::axe->quantity = 0;
  Maps::switchData[620] = true;
  play("map 13 4 3\nwalk 5 3\nexpect Maps.talking=false");
  Items::axe->quantity = 1;
  Maps::switchData[620] = false;
  play("walk 4 3\nwalk 5 3\nexpect Maps.talking=false");
  Maps::switchData[620] = true;
  play("walk 4 3\nwalk 5 3\nexpect Maps.talking=true");
}

TEST_F(Field, APageEndsATalkButNoScene) {
  lay(13, "place: 1 6\nscene 0: firewood\n", {}, "npc0 4 3 luke\n");
  play("map 13 2 3\npress mapMenu.strip.items\nexpect Maps.talking=true\nexpect Maps.busy=1");
  EXPECT_EQ(Game::maps->menu.currentMenu, "");
  EXPECT_FALSE(stage::root().find("strip.items")->hand) << "it is lit, but doesn't answer";
  // A double click on somebody beside the hero doesn't close what it has opened.
  play("read\nwalk 3 3\ndouble 375,170\nwait 10\nexpect Maps.talking=true");
  play("press mapMenu.strip.items\nexpect Maps.talking=false");
  EXPECT_EQ(Game::maps->menu.currentMenu, "items");
}

TEST_F(Field, ATipStaysUntilItIsTaken) {
  lay(13, "place: 1 6\n", {}, "shop0 6 3 FOOD_SHOP\n");
  auto shown = [] { return bool(Game::maps->menu.find("tipBubble")); };
  Options::showTips = true;
  MainMenu::gallery = false;
  play("map 13 2 3\nwalk 3 3");
  EXPECT_TRUE(shown());
  play("walk 6 3");
  EXPECT_FALSE(shown()) << "a page is open";
  play("key escape\nwalk 4 3");
  EXPECT_TRUE(shown());
  play("press mapMenu.strip.options\nkey escape\nwalk 3 3");
  EXPECT_FALSE(shown());
}

TEST_F(Field, WhoeverHasNewsShowsIt) {
  lay(13, "place: 1 6\n", {}, "npc0 4 3 luke\n");
  NPC& luke = *NPCs::find("luke");
  play("map 13 2 3\nwalk 4 3");
  EXPECT_EQ(luke.sign(), "");
  Events::happen("OAK_DEFEATED");
  EXPECT_EQ(luke.sign(), "!");
  play("walk 2 3\nwalk 4 3");
  EXPECT_EQ(luke.sign(), "");
}

TEST_F(Field, TimeAndTheBunnyHeal) {
  lay(13, "place: 1 6\n", {}, "bunny0 4 3\n");
  play("map 13 2 3\nwait 20");
  Player& vuza = *Players::player4;
  vuza.realHP = vuza.realMP = 1;
  for (int second = 1; second <= 3; ++second) {
    play("wait 30");
    EXPECT_NEAR(vuza.realHP, 1 + second * vuza.maxHP / 30.0, second);
    EXPECT_NEAR(vuza.realMP, 1 + second * vuza.maxMP / 120.0, second);
  }
  play("walk 4 3\nwait 60");
  EXPECT_EQ(vuza.realHP, vuza.maxHP);
  EXPECT_EQ(vuza.realMP, vuza.maxMP);
}

// Each warp cat leads to its partner, and the hero arrives beside that one without hiding it.
TEST_F(Field, EveryCatTakesOneToItsPartnerAndBack) {
  Screens::clear();
  Debug::showCutscenes = false;
  constexpr int junction = 119;
  auto besideHero = [&](int number) {
    const Maps& field = *Game::maps;
    const Cell here = field.player->cell;
    EXPECT_EQ(field.tileAt(here), FREE) << number;
    for (auto& thing : field.objectData)
      if (thing && thing->plan.kind == "cat" && thing->number == number && std::abs(thing->cell.x - here.x) <= 1 &&
          std::abs(thing->cell.y - here.y) <= 1)
        return thing->cell;
    ADD_FAILURE() << "cat " << number << " isn't beside the hero on screen " << field.screenNo();
    return here;
  };
  const auto& things = Screens::find(junction)->things;
  for (auto& cat : things) {
    if (cat.kind != "cat") continue;
    FieldState::warpData.fill(true);
    const std::string ride = "walk " + std::to_string(cat.cell.x) + ' ' + std::to_string(cat.cell.y);
    play("map 119 6 2\n" + ride + "\nwait 100\nexpect Maps.busy=0");
    EXPECT_NE(Game::maps->screenNo(), junction);
    const Cell partner = besideHero(cat.number);
    EXPECT_NE(partner.x, Game::maps->player->cell.x) << "the hero hides cat " << cat.number;
    for (auto& other : things)
      EXPECT_FALSE(other.kind == "cat" && other.cell == partner)
          << "a second press on cat " << cat.number << " leads on";
    play("walk " + std::to_string(partner.x) + ' ' + std::to_string(partner.y) +
         "\nwait 100\nexpect Maps.screen=119\nexpect Maps.busy=0");
    besideHero(cat.number);
  }
  Debug::showCutscenes = true;
}

// The blue scroll tells the way through the maze.
TEST_F(Field, TheMazeLetsOutWhoCanReadTheWay) {
  Screens::clear();
  const std::map<std::string, std::string> edges{{LEFT, "0 4"}, {RIGHT, "13 4"}, {UP, "6 0"}, {DOWN, "6 9"}};
  std::string scroll = lowerCase(Items::bluescroll->description[ENGLISH]);
  for (char& letter : scroll)
    if (!std::isalpha((unsigned char)letter)) letter = ' ';
  std::vector<std::string> told;
  std::istringstream words(scroll);
  for (std::string word; words >> word;)
    if (edges.count(word)) told.push_back(word);
  ASSERT_GT(told.size(), 3u);
  auto leadsTo = [&](bool read, const std::vector<std::string>& way) {
    Items::bluescroll->quantity = read;
    play("map 72 6 5");
    for (auto& side : way) play("walk " + edges.at(side) + "\nwait 40");
    return Game::maps->screenNo();
  };
  EXPECT_EQ(leadsTo(true, told), 73);
  EXPECT_EQ(leadsTo(false, told), 72) << "a guess isn't enough";
  std::swap(told[0], told[1]);
  EXPECT_EQ(leadsTo(true, told), 72);
}

// Every screen can be built, and the pointer reaches every usable thing and every free cell. Foes are beaten first,
// since they may hide what they guard.
TEST_F(Field, EveryScreenCanBeEntered) {
  Screens::clear();
  Debug::showCutscenes = false;
  for (auto& [number, screen] : Screens::all()) {
    for (auto& thing : screen.things)
      if (thing.kind == "foe") FieldState::foeData[number][thing.number] = FieldState::DONE;
    play("map " + std::to_string(number));
    const Maps& field = *Game::maps;
    EXPECT_EQ(field.screenNo(), number);
    stage::Canvas canvas(0.1);
    stage::draw(canvas);
    std::set<Cell> met;
    for (double x = 2.5; x < 700; x += 5)
      for (double y = 2.5; y < 400; y += 5) met.insert(field.pressedCell({x, y}));
    for (int i = 0; i < COLUMNS * ROWS; ++i)
      if (const Cell cell = Cell::at(i);
          !screen.blocks(cell) && !met.count(cell) &&
          field.tileAt(field.pressedCell({cell.x * 50 + 25.0, cell.y * 40 + 20.0})) != COUNTER)  // it lies behind one
        ADD_FAILURE() << "screen " << number << ": nobody can press " << cell.x << ' ' << cell.y;
  }
  Debug::showCutscenes = true;
}

// On these screens nothing else happens when the blocks stand on their goals: they clear the way to a chest.
TEST_F(Field, NobodySlipsPastTheBlocksToTheirChest) {
  Screens::clear();
  constexpr std::pair<int, int> chests[] = {{24, 0}, {27, 0}, {79, 0}, {83, 0}, {113, 2}};
  for (auto [number, chest] : chests) {
    for (auto& [foe, waves] : Screens::find(number)->battles) FieldState::foeData[number][foe] = FieldState::DONE;
    play("map " + std::to_string(number) + "\nread");
    const Maps& field = *Game::maps;
    Cell treasure;
    for (auto& thing : field.screen->things)
      if (thing.name() == "chest" + std::to_string(chest)) treasure = thing.cell;
    auto isNear = [&](const pilot::Blocks&, const pilot::Cells& reached) {
      for (auto& side : {LEFT, RIGHT, UP, DOWN})
        if (const Cell beside = treasure + stepTo(side); reached[std::size_t(beside.index())]) return true;
      return false;
    };
    auto isSolved = [&](const pilot::Blocks& blocks, const pilot::Cells&) {
      return std::all_of(field.blockPuzzle.begin(), field.blockPuzzle.end(),
                         [&](Cell goal) { return blocks.solid[std::size_t(goal.index())]; });
    };
    const auto all = pilot::solveBlocks(field.grid, field.player->cell, isSolved);
    EXPECT_GT(all.size(), 0u) << "screen " << number;
    EXPECT_EQ(pilot::solveBlocks(field.grid, field.player->cell, isNear).size(), all.size()) << "screen " << number;
  }
}

// Presses random places and keys on every screen, with all tools. The hero must never be busy for long.
TEST_F(Field, WhoeverWandersAboutNeverGetsStuck) {
  Screens::clear();
  Debug::skipBattles = true;
  Debug::getItems();
  Players::getZari();
  Players::getDuzeror();
  Players::getZeviz();
  stage::Chance chance;
  chance.seed(11);
  int held = 0;
  auto start = Screens::all().begin();
  for (int i = 0; start != Screens::all().end(); ++i) {
    if (i % 2500 == 0) play("map " + std::to_string(start++->first));
    Maps& field = *Game::maps;
    if (i % 500 == 0) Options::keyboard = !Options::keyboard;
    if (chance.with(0.05)) {
      stage::Point at{150 + chance.part() * 700, 30 + chance.part() * 400};
      stage::input({stage::Input::move, at});
      stage::input({stage::Input::press, at});
      stage::input({stage::Input::release, at});
    }
    if (chance.with(0.1)) {
      static const char* keys[] = {"left", "right", "up", "down", "space", "escape"};
      std::string key = keys[chance.below(6)];
      stage::input({chance.with(0.5) ? stage::Input::keyDown : stage::Input::keyUp, {}, key});
    }
    stage::tick();
    held = field.busy && !field.menu.isTalking() ? held + 1 : 0;
    ASSERT_LT(held, 200) << "on screen " << field.screenNo() << ", at " << field.player->cell.x << ", "
                         << field.player->cell.y;
    ASSERT_GE(field.busy, 0);
  }
  Debug::skipBattles = false;
}

}  // namespace
