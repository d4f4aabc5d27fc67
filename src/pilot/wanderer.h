// Somebody who plays the story for the first time: he goes wherever there is something to do, the nearest first, and
// knows only what he has seen. What he can't do yet he remembers, and foes that look too strong have to wait. He solves
// what can be solved by thinking, reads what is said, and has nothing in his hands but pointer and keys; battles are
// left to the automatic player.
#pragma once
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "pilot/levers.h"
#include "pilot/pilot.h"

namespace pilot {

class Wanderer {
 public:
  explicit Wanderer(Pilot& pilot) : pilot(pilot) {}

  // Does the next thing, or goes a part of the way there. False if there is nothing more that he could do.
  bool goOn();
  // Until the hero stands free again: battles, talk, whatever moves. Also ends on the title, if all is lost.
  void settle();
  bool save(int slot);
  void choose(const std::string& option);  // on the options page: "keyboard", "hard" ...

  // What he has seen and done, for another day.
  std::string notes() const;
  void remember(const std::string& notes);

  // Told whenever there is something new to look at: "says", "fights" ...
  std::function<void(const std::string& what, const std::string& about)> onNews;
  int fights = 0, lost = 0;
  std::vector<std::string> puzzled;  // what didn't answer as it should

 private:
  using Thing = MapScreen::Thing;
  struct Sight {
    Maps::Tiles grid{};
    std::vector<std::pair<const Thing*, Cell>> things;
  };
  struct Goal {
    int screen = 0;
    Cell stand, cell;
    const Thing* thing = nullptr;
    std::string what;
    int distance = 1 << 30;
  };

  void look();  // what there is on this screen now
  Goal nearest(int daring, std::vector<int>& way) const;
  std::optional<int> drawnTo(const Sight& sight, int screen, const Thing& thing, Cell stand, Cell cell,
                             int daring) const;
  int strength(int screen, int foe) const;
  bool worthIt(int screen, const Cells& now, const Cells& then, int daring) const;
  std::vector<Push> leversFrom(int screen, Cell stand, int daring) const;
  bool isSpare(int screen, const Thing& pedestal, Cell stand, int daring) const;
  bool pushBlocks();
  void push(const std::vector<Push>& pushes);
  void walk(const std::vector<int>& way, const Goal& goal, int daring);
  void goTo(const std::vector<int>& way, std::size_t last);
  void goTo(Cell to);
  void crossMaze();
  void use(Cell cell, const std::string& side);
  void leave(Cell cell, const std::string& side);
  void key(const std::string& key, int ticks);
  bool press(std::initializer_list<std::string> things);
  void prepare();
  void shop(const std::string& wares);
  void read();
  void news(const std::string& what, const std::string& about = {});

  Pilot& pilot;
  std::map<int, Sight> seen;
  std::set<std::pair<int, std::string>> done;   // things that one does once
  std::map<std::pair<int, int>, int> beatenBy;  // screen and foe: how often he lost there
  std::set<std::string> hopeless;               // what he has given up
  std::map<std::string, int> moneyAfter;        // each shop
  std::map<std::string, int> tried;
  mutable std::map<int, Cells> trodden;  // where he could ever get
  bool fighting = false;
  bool hungry = false;  // he was beaten, and wants better provisions
};

}  // namespace pilot
