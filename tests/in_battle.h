// For tests that play battles as a player would, by the commands of src/pilot/pilot.h.
#pragma once
#include <gtest/gtest.h>

#include "battle/battle.h"
#include "data/texts.h"
#include "pilot/pilot.h"
#include "shell/main.h"
#include "state/game.h"

class InBattle : public testing::Test {
 protected:
  void SetUp() override {
    Main::initMore();
    setLanguage(ENGLISH);
  }
  void TearDown() override {
    if (Battle::menu) Battle::teardown();
    Game::mode = Game::MAIN_MENU;
  }
  void run(const std::string& script) { ASSERT_TRUE(player.run(script)) << player.error; }
  pilot::Pilot player;
};
