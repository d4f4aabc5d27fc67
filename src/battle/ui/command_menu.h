// The acting hero's seven commands, each at the height of the list that it opens; or, while a target is awaited, the
// way back.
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
  // Whose commands they are: his head, his weapon, and whether his limit gauge calls.
  void show(const Player& hero);
  bool goesBack() const;  // the pointer is there
  std::string why;        // beside the way back, if there is nobody to choose
  // Lights the button of the open list.
  void light(const std::string& menu);
  void draw(stage::Canvas& canvas) const override;

  // Where the button of a list has its middle.
  static double heightOf(const std::string& menu);

 private:
  std::vector<kit::Button*> commands;
  kit::Button* cancel;
  stage::Clip* call;  // the head's "LIMIT" can be pressed
  Page shown = COMMANDS;
  int playerNo = 0;
  bool limit = false;
};
