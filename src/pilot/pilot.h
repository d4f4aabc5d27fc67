// Plays the real game without a window, one command a line, far faster than real time:
//
//   seed N                 seeds all chances              wait N             ticks
//   press X  right X       with the pointer, on a thing   move X  drag X Y   X is a name ("commandMenu.skill")
//   hold X N               for N ticks                    double X           or "x,y" on the canvas
//   key K [N]              held for N ticks               type TEXT          letter by letter
//   until NAME=VALUE [N]   gives up after N ticks         expect NAME=VALUE  also < and >
//   print NAME             a value, see state.h           shot FILE.png      a picture of the canvas
//   party Vuza:4 Zari:4    heroes and their levels        auto on|off        the automatic player fights
//   read                   closes all speech; in battle, until a hero's turn
//   start                  up to the choice of a language newgame            from the title
//   open                   from the very first picture, services included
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
  // Runs a script. False if a line failed: `error` then says why.
  bool run(const std::string& script);
  bool run(std::istream& script);
  std::string error;
  bool fail(const std::string& why) {
    error = why;
    return false;
  }
};

// Runs ticks. If autoOn is set, the automatic player acts in each of them.
void tick(int ticks = 1);

}  // namespace pilot
