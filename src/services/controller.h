// Keys on the screen, for players without a keyboard: arrows or a joystick walk the hero, and one button acts. All of
// them press the keys that the field listens to, so it can't tell them apart. Fingers are pointers like any mouse. The
// field hears directions in keyboard mode only: whoever offers these switches Options::keyboard on, and
// VerifyTool::HasController.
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

inline stage::Link<VerifyController> verifyController;     // set by whoever offers it
inline std::function<void(bool used)> onUpdateController;  // hears that the player's choice was saved

// "left", "right", "up", "down" and "space".
void handleKeys(bool down, const std::string& key);
inline void moveLeft(bool down) { handleKeys(down, "left"); }
inline void moveRight(bool down) { handleKeys(down, "right"); }
inline void moveUp(bool down) { handleKeys(down, "up"); }
inline void moveDown(bool down) { handleKeys(down, "down"); }
void confirmInteract();

// How far the joystick is off its middle, and that it was let go.
void onJoystickMoveFunc(double dx, double dy);
void onJoystickDefaultFunc();

// Any of these may be missing. The player moves the joystick to where he likes it by dragging at the last one.
void initController(stage::Clip* left, stage::Clip* right, stage::Clip* up, stage::Clip* down, stage::Clip* interact);
void initJoystick(stage::Clip* left, stage::Clip* right, stage::Clip* up, stage::Clip* down, stage::Clip* interact,
                  stage::Clip* joystick, stage::Clip* dragArea);
void showController(bool show);

// VerifyTool::UseController, as the player left it last time; and his new choice.
void loadController();
void updateController();

}  // namespace Controller
