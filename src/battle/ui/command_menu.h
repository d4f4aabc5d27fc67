// The acting hero's seven commands or, while he chooses a target, the cancel button.
#pragma once
#include <string>
#include <vector>

#include "battle/ui/popup.h"

class Player;
namespace kit {
class Button;
}

class CommandMenu : public Popup {
 public:
  CommandMenu();
  enum Page { COMMANDS = 1, CANCEL = 2 };
  void show(Page page);
  Page page() const { return shown; }
  // Shows the hero's head and weapon, and "LIMIT" if his gauge is full.
  void show(const Player& hero);
  bool goesBack() const;  // the pointer is on the cancel button
  std::string why;        // shown beside the cancel button if there is no possible target
  // Lights the button of the open list.
  void light(const std::string& menu);
  void draw(stage::Canvas& canvas) const override;

  // The y of the middle of this list's button.
  static double heightOf(const std::string& menu);

 private:
  std::vector<kit::Button*> commands;
  kit::Button* cancel;
  stage::Clip* limitButton;  // the head's "LIMIT" can be pressed
  Page shown = COMMANDS;
  int playerNo = 0;
  bool limit = false;
};
