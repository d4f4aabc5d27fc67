// Plays the real game without a window, one command a line, far faster than real time:
//
//   seed N                 chance from here on            wait N             ticks
//   press X  right X       the pointer on a thing         move X  drag X Y   X is a name ("commandMenu.skill")
//   hold X N               for N ticks                    double X           or "x,y" on the canvas
//   key K [N]              held for N ticks               type TEXT          letter by letter
//   until NAME=VALUE [N]   gives up after N ticks         expect NAME=VALUE  also < and >
//   print NAME             something of the game's state  shot FILE.png      what the player would see
//   party Vuza:4 Zari:4    heroes and their levels        auto on|off        somebody plays the battles
//   read                   closes all that is said; in battle until a hero's turn
//   start                  up to the choice of a language newgame            from the title
//   open                   from the very first picture
//   save N  load N         slots 1 to 7, 8 is the autosave
//   page NAME              of the title ("medals")
//   language N             0 Chinese, 1 English ...       debug WHAT         items, equips, skills, bestiary ...
//   map 33 [X Y]           the hero on that screen        walk X Y           to that cell, or beside what stands there
//   battle SlimeGreen:4 BatFluffy:5 | SlimeGreenBig:6     waves: foe and level
#pragma once
#include <istream>
#include <string>

namespace pilot {

class Pilot {
 public:
  // Carries out a script. False if a line of it failed: then `error` tells what there is instead.
  bool run(const std::string& script);
  bool run(std::istream& script);
  std::string error;
  bool fail(const std::string& why) { return error = why, false; }
};

// Ticks, and lets the automatic player act if he is on.
void tick(int ticks = 1);

}  // namespace pilot
