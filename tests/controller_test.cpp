// On-screen keys, which steer the hero like those of a keyboard.
#include "services/controller.h"

#include <gtest/gtest.h>

#include <array>

#include "data/texts.h"
#include "on_overlay.h"
#include "services/facade.h"
#include "stage/store.h"
#include "state/game.h"
#include "state/options.h"
#include "world/map_menu.h"
#include "world/map_player.h"
#include "world/maps.h"

namespace {

class OnScreenKeys : public Overlay {
 protected:
  // Puts the hero on the field and the keys over it.
  void offer() {
    VerifyTool::HasController = true;
    play("start\nnewgame\nread\nmap 13 7 5\nread");
    Options::keyboard = true;
    keys = stage::root().make<VerifyController>();
    Controller::verifyController = keys;
    auto addKey = [](stage::Clip& place, const char* name, double x) {
      place.make<stage::Clip>(name).hitBox = {x, 0, 20, 20};
    };
    auto& joystick = keys->make<stage::Clip>("joystick");
    for (int i = 0; i < 4; ++i)
      addKey(joystick, std::array{"button_left", "button_right", "button_up", "button_down"}[std::size_t(i)], 30 * i);
    addKey(*keys, "button_interact", 150);
    Controller::showController(true);
  }
  void TearDown() override { VerifyTool::HasController = VerifyTool::UseController = false; }
  static std::string held() {
    std::string all;
    for (auto& key : Maps::keyIsDown) all += key;
    return all;
  }
  stage::Link<VerifyController> keys;
};

}  // namespace

TEST_F(OnScreenKeys, AJoystickHoldsOneDirection) {
  Controller::onJoystickMoveFunc(20, 0);  // no effect before the field is there
  EXPECT_EQ(held(), "");
  offer();
  const struct {
    double dx, dy;
    const char* held;
  } cases[] = {{15, 5, "right"}, {-15, 5, "left"}, {5, -15, "up"},     {10, 0, ""},   {0, -10, ""},
               {12, 12, "down"}, {12, -12, "up"},  {-10.5, 0, "left"}, {NAN, NAN, ""}};
  for (auto& one : cases) {
    Controller::onJoystickMoveFunc(one.dx, one.dy);
    EXPECT_EQ(held(), one.held) << one.dx << "," << one.dy;
  }
  const Cell before = Game::maps->player->cell;
  Controller::onJoystickMoveFunc(-40, 0);
  play("wait 40");
  EXPECT_LT(Game::maps->player->cell.x, before.x - 1);
  Controller::confirmInteract();
  EXPECT_EQ(held(), "left");
  Controller::onJoystickDefaultFunc();
  EXPECT_EQ(held(), "");
}

TEST_F(OnScreenKeys, ButtonsArePressedAndLetGo) {
  offer();
  const Cell before = Game::maps->player->cell;
  play("hold button_left 20\nwait 10");
  EXPECT_LT(Game::maps->player->cell.x, before.x);
  EXPECT_EQ(held(), "");
  play("move button_up");
  stage::input({stage::Input::press, stage::pointer()});
  play("wait 1");
  EXPECT_EQ(held(), "up");
  play("move 500,300");  // a finger that slips off the key
  EXPECT_EQ(held(), "");
  stage::input({stage::Input::release, stage::pointer()});
  // One tap is one action: it closes the speech, but doesn't start it again.
  Game::maps->menu.playScene({{"save.failed"}});
  play("wait 20");
  ASSERT_TRUE(Game::maps->menu.isTalking());
  play("press button_interact\nwait 20");
  EXPECT_FALSE(Game::maps->menu.isTalking());
  // Taps that walk the hero on don't pause for the speech that they close.
  Game::maps->menu.showText("save.failed");
  play("move button_right\nwait 30");
  const int column = Game::maps->player->cell.x;
  for (bool again : {false, true, true, true}) {
    stage::input({stage::Input::press, stage::pointer(), {}, again});
    play("wait 3");
    stage::input({stage::Input::release, stage::pointer()});
    play("wait 7");
  }
  EXPECT_EQ(Game::maps->player->cell.x, column + 4);
  Controller::showController(false);
  EXPECT_FALSE(keys->visible);
}

TEST_F(OnScreenKeys, AJoystickIsDraggedWithinItsRoom) {
  offer();
  stage::Clip& joystick = *keys->find("joystick");
  auto& area = joystick.make<stage::Clip>("area");
  area.hitBox = {-1000, -1000, 3000, 3000};
  Controller::initJoystick(nullptr, nullptr, nullptr, nullptr, nullptr, &joystick, &area);
  keys->setJoystickPosition(300, -100);
  const struct {
    double dx, dy, x, y;
  } moves[] = {
      {50, 20, 350, -80}, {350, -20, 650, -100}, {0, 120, 650, 0}, {-20, -300, 630, -250}, {-600, 0, 100, -250}};
  for (auto& one : moves) {
    const double x = 500, y = 290;
    play("drag " + std::to_string(int(x)) + "," + std::to_string(int(y)) + " " + std::to_string(int(x + one.dx)) + "," +
         std::to_string(int(y + one.dy)));
    EXPECT_EQ(joystick.x, one.x);
    EXPECT_EQ(joystick.y, one.y);
  }
  play("move 10,10");  // no button is pressed any more
  EXPECT_EQ(joystick.x, 100);
}

TEST_F(OnScreenKeys, ThePlayersChoiceStays) {
  Controller::loadController();
  EXPECT_TRUE(stage::readStore("VerifyController").isNull());  // an edition without keys stores no choice
  offer();
  std::string told;
  Controller::onUpdateController = [&](bool used) { told += used ? "+" : "-"; };
  Controller::loadController();
  Controller::updateController();
  EXPECT_EQ(shown(), "blank_panel");
  for (int time = 0; time < 2; ++time) {
    VerifyTool::UseController = true;
    Controller::updateController();
    EXPECT_EQ(words(), time ? "" : text("service.joystick"));  // the explanation comes only once
    if (!time) play("press window_button1");
    VerifyTool::UseController = false;
    Controller::loadController();
    EXPECT_TRUE(VerifyTool::UseController);
  }
  EXPECT_EQ(told, "-++");
  Controller::onUpdateController = {};
}
