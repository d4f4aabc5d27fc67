// On-screen keys for players without a keyboard: arrows or a joystick move the hero, one button acts. They press the
// same keys as a keyboard, so the field can't tell the difference. Touches arrive as pointer input. The field takes
// directions in keyboard mode only: to offer these keys, set Options::keyboard and VerifyTool::HasController.
//
// Nothing in this edition offers them, so they have no pictures yet.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

// Holds the children "joystick", with button_left and so on, and "button_interact"; either may be missing.
class VerifyController : public stage::Clip {
 public:
  VerifyController() : Clip("verifyController") {}
  bool hasJoystick() const { return find("joystick"); }
  bool hasInteract() const { return find("button_interact"); }
  void showJoystick(bool show);
  void showInteract(bool show);
  void setJoystickPosition(double x, double y);
  void setInteractPosition(double x, double y);
  stage::Clip* getButtonLeft() const { return button("left"); }
  stage::Clip* getButtonRight() const { return button("right"); }
  stage::Clip* getButtonUp() const { return button("up"); }
  stage::Clip* getButtonDown() const { return button("down"); }
  stage::Clip* getButtonInteract() const { return find("button_interact"); }
  void setInteractText(const std::string& text);  // on its kit::Label "text_name"

 private:
  stage::Clip* button(const std::string& side) const { return find("joystick.button_" + side); }
};

namespace Controller {

inline stage::Link<VerifyController> verifyController;     // null unless an edition offers the keys
inline std::function<void(bool used)> onUpdateController;  // called when the player's choice has been saved

// "left", "right", "up", "down" and "space".
void handleKeys(bool down, const std::string& key);
inline void moveLeft(bool down) { handleKeys(down, "left"); }
inline void moveRight(bool down) { handleKeys(down, "right"); }
inline void moveUp(bool down) { handleKeys(down, "up"); }
inline void moveDown(bool down) { handleKeys(down, "down"); }
void confirmInteract();

// onJoystickMoveFunc: the joystick's offset from its centre. onJoystickDefaultFunc: it was released.
void onJoystickMoveFunc(double dx, double dy);
void onJoystickDefaultFunc();

// Any clip may be null. Dragging dragArea moves the whole joystick to another place.
void initController(stage::Clip* left, stage::Clip* right, stage::Clip* up, stage::Clip* down, stage::Clip* interact);
void initJoystick(stage::Clip* left, stage::Clip* right, stage::Clip* up, stage::Clip* down, stage::Clip* interact,
                  stage::Clip* joystick, stage::Clip* dragArea);
void showController(bool show);

// VerifyTool::UseController, the player's choice: read from its store, and saved there.
void loadController();
void updateController();

}  // namespace Controller
