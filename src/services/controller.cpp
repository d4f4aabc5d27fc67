/*
 * Turns touches on on-screen clips into the key names that the field reads from Maps::keyIsDown.
 * Arrow clips call the move functions, a joystick's offset goes through onJoystickMoveFunc(), and
 * both end in handleKeys(), which updates the set and lets the map react to a press.
 * showController() wires the clips when they appear and releases the keys when they vanish. The
 * player's choice lives in VerifyTool::UseController and is copied to and from a store, but only
 * if VerifyTool::HasController is set.
 */
#include "services/controller.h"

#include <algorithm>
#include <cmath>

#include "data/texts.h"
#include "interface/panels.h"
#include "services/facade.h"
#include "services/overlay.h"
#include "stage/stage.h"
#include "stage/store.h"
#include "state/game.h"
#include "world/maps.h"

using stage::Clip;

namespace {

constexpr char STORE[] = "VerifyController";
constexpr double least = 10;                     // offset from the centre that counts as a direction
// As position and size, this lets x run from 100 to 650 and y from -250 to 0.
constexpr stage::Box room{100, -250, 550, 250};  // where the joystick can be dragged to

void show(Clip* clip, bool visible) {
  // Both flags change together, so that a hidden clip doesn't take touches.
  if (clip) clip->visible = clip->touchable = visible;
}

void setPlace(Clip* clip, double x, double y) {
  if (clip) clip->moveTo(x, y);
}

void wire(Clip* button, void (*move)(bool down)) {
  if (!button) return;
  button->onPress = [move] { move(true); };
  // A pointer that slides off the button must release the key as well, or the hero would walk on.
  button->onRelease = button->onLeave = [move] { move(false); };
}

}  // namespace

// ---------------------------------------------------------------- the clip

void VerifyController::showJoystick(bool visible) { show(find("joystick"), visible); }
void VerifyController::showInteract(bool visible) { show(find("button_interact"), visible); }
void VerifyController::setJoystickPosition(double x, double y) { setPlace(find("joystick"), x, y); }
void VerifyController::setInteractPosition(double x, double y) { setPlace(find("button_interact"), x, y); }

void VerifyController::setInteractText(const std::string& text) {
  if (auto* label = dynamic_cast<kit::Label*>(find("button_interact.text_name"))) label->text = text;
}

// ---------------------------------------------------------------- keys

namespace Controller {

void handleKeys(bool down, const std::string& key) {
  if (!Game::maps) return;
  if (!down) {
    // A release only updates the set; the map is not called for it.
    Maps::keyIsDown.erase(key);
    return;
  }
  Maps::keyIsDown.insert(key);
  Game::maps->handleKeys();
  if (key == "space") Maps::keyIsDown.erase(key);  // one press, one action
}

void confirmInteract() { handleKeys(true, "space"); }

void onJoystickMoveFunc(double dx, double dy) {
  // All four are released first, so at most one direction is held, and a joystick back near its
  // centre stops the hero.
  for (auto* side : {"left", "right", "up", "down"}) handleKeys(false, side);
  // The larger offset decides: (-30, 20) gives "left" and (6, -25) gives "up". Equal offsets count
  // as vertical. (8, 5) presses nothing, since 8 is not above the threshold.
  const bool across = std::abs(dx) > std::abs(dy);
  std::string side = dy > 0 ? "down" : "up";
  if (across) side = dx > 0 ? "right" : "left";
  if (std::abs(across ? dx : dy) > least) handleKeys(true, side);
}

void onJoystickDefaultFunc() {
  for (auto* key : {"left", "right", "up", "down", "space"}) handleKeys(false, key);
}

// ---------------------------------------------------------------- clips that press them

void initController(Clip* left, Clip* right, Clip* up, Clip* down, Clip* interact) {
  wire(left, moveLeft);
  wire(right, moveRight);
  wire(up, moveUp);
  wire(down, moveDown);
  if (interact) interact->onClick = confirmInteract;
}

void initJoystick(Clip* left, Clip* right, Clip* up, Clip* down, Clip* interact, Clip* joystick, Clip* dragArea) {
  initController(left, right, up, down, interact);
  if (!joystick || !dragArea) return;
  // The point where the player grabbed the joystick stays under the pointer.
  static int dragging = 0;
  auto drop = [] { stage::stopListening(std::exchange(dragging, 0)); };
  dragArea->onPress = [drop, joystick = stage::Link<Clip>(joystick)] {
    // Ends an earlier drag whose release never came; its listener would otherwise keep moving the
    // joystick.
    drop();
    if (!joystick) return;
    const auto pointer = [] { return stage::root().fromCanvas(stage::pointer()); };
    // Grabbed at (320, -100), a joystick at (300, -120) keeps an offset of (20, 20). A pointer at
    // (700, -50) then asks for (680, -70), which is limited to (650, -70).
    const stage::Point grab{pointer().x - joystick->x, pointer().y - joystick->y};
    dragging = stage::listen(stage::Input::move, [=](const stage::Input&) {
      if (!joystick) return;
      joystick->moveTo(std::clamp(pointer().x - grab.x, room.x, room.x + room.width),
                       std::clamp(pointer().y - grab.y, room.y, room.y + room.height));
    });
  };
  dragArea->onRelease = dragArea->onLeave = drop;
}

void showController(bool visible) {
  if (!verifyController) return;
  VerifyController& keys = *verifyController;
  show(&keys, visible);
  if (!visible) return onJoystickDefaultFunc();  // a hidden key would never be released
  keys.toTop();
  // Wired anew at each showing, so the current children are used; missing ones are skipped.
  initController(keys.getButtonLeft(), keys.getButtonRight(), keys.getButtonUp(), keys.getButtonDown(),
                 keys.getButtonInteract());
}

// ---------------------------------------------------------------- the player's choice

void loadController() {
  if (!VerifyTool::HasController) return;
  stage::Json stored = stage::readStore(STORE);
  VerifyTool::UseController = stored["savedata"].truth(VerifyTool::UseController);
  // A choice stored earlier stands. Otherwise the present default is written, so later starts find
  // a value.
  if (stored["savedata"].isBool()) return;
  stored.set("savedata", VerifyTool::UseController);
  stage::writeStore(STORE, stored);
}

void updateController() {
  if (!VerifyTool::HasController) return;
  stage::Json stored = stage::readStore(STORE);
  stored.set("savedata", VerifyTool::UseController);
  // The tip is shown once, the first time the keys are switched on. Without panels it isn't marked
  // as shown and can still appear later.
  if (VerifyTool::UseController && !stored["tip"].truth() && VerifyPanels::Instance) {
    stored.set("tip", true);
    VerifyPanels& panels = *VerifyPanels::Instance;
    panels.openWindowOfOneButton(text("service.tip"), text("service.joystick"), text("word.ok"),
                                 [&panels] { panels.openBlankPanel(); });
  }
  stage::writeStore(STORE, stored);
  // Runs a copy, so the callback may replace onUpdateController while it is running.
  if (auto run = onUpdateController) run(VerifyTool::UseController);
}

}  // namespace Controller
