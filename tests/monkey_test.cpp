// Random presses and keys, anywhere and at any time. Nothing may break, and nothing may be logged.
#include <gtest/gtest.h>

#include <random>

#include "pilot/pilot.h"
#include "shell/main.h"
#include "stage/log.h"
#include "stage/stage.h"
#include "state/game.h"

// Drives the game through a scripted pilot with three fixed seeds, so that a failing run can be
// repeated. Each seed starts the game afresh, sets up a party and a map, then plays up to 4000
// random commands. The log count taken at the start is the measure throughout.
TEST(Monkey, BreaksNothing) {
  const int logged = stage::logCount();
  for (unsigned seed = 1; seed <= 3; ++seed) {
    std::mt19937 chance(seed);
    auto below = [&](int n) { return std::to_string(chance() % unsigned(n)); };
    stage::clear();
    Main::start();
    Main::initMore();
    pilot::Pilot player;
    std::string last;
    auto play = [&](const std::string& line) {
      last = line;
      // A failed assertion leaves only this lambda, so the test itself plays on.
      ASSERT_TRUE(player.run(line)) << player.error;
    };
    for (const std::string line :
         {"newgame", "read", "party Vuza:20 Zari:20 Duzeror:20 Zeviz:20", "debug items", "debug money", "debug AP"})
      play(line);
    // Maps 15, 30 and 45 for the three seeds.
    play("map " + std::to_string(seed * 15));
    // Stops at the first new log entry, so that `last` still holds the command that caused it.
    for (int i = 0; i < 4000 && stage::logCount() == logged; ++i) {
      const std::string place = below(1000) + "," + below(560);
      static constexpr const char* keys[] = {"left", "right", "up", "down", "return", "escape", "space"};
      // Cases 0 to 4 get one draw in 20 each, and plain presses the other 15.
      switch (chance() % 20) {
        case 0:
          play(std::string("key ") + keys[chance() % 7] + " 10");
          break;
        case 1:
          play("right " + place);
          break;
        case 2:
          play("hold " + place + " 14");
          break;
        case 3:
          play("wait 40");
          break;
        case 4:
          play("read");
          break;
        default:
          play("press " + place);
          break;
      }
    }
    ASSERT_EQ(stage::logCount(), logged) << "seed " << seed << ": " << last;
    // The presses may run out in mid-battle, which must not reach into the next seed.
    if (Game::mode == Game::BATTLE) Game::endBattle();
  }
}
