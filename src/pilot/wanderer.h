// Plays the story like somebody who plays it for the first time: goes to the nearest thing that is left to do, knows
// only what it has seen, remembers what it can't do yet, and leaves foes that look too strong for later. It solves
// puzzles by searching, reads what is said, and uses only pointer and keys; battles are left to the automatic player.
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

  // Does the next thing, or goes part of the way there. False if nothing is left that it could do.
  bool goOn();
  // Ticks through battles, speech and motions until the hero can move freely, or until a defeat leads to the title.
  void settle();
  bool save(int slot);
  void choose(const std::string& option);  // on the options page: "keyboard", "hard" ...
  // Follows the paw prints and fights only foes that stand in its way or within two steps of it. Beaten by one that it
  // can't pass, it plays like any other until the party has gained a level, and comes back.
  bool straight = false;

  // All that it has seen and done, as text, to go on with in another run.
  std::string notes() const;
  void remember(const std::string& notes);

  // Called when there is something new to see: "says", "fights" ...
  std::function<void(const std::string& what, const std::string& about)> onNews;
  int fights = 0, lost = 0;
  std::vector<std::string> puzzled;  // commands that didn't work as expected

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

  bool goesStraight() const;
  int beside(int screen, const std::string& side) const;
  void look();  // stores what this screen shows now
  Goal nearest(int daring, std::vector<int>& way) const;
  std::optional<int> detour(const Sight& sight, int screen, const Thing& thing, Cell stand, Cell cell,
                            int daring) const;
  int strength(int screen, int foe) const;
  bool worthIt(int screen, const Cells& now, const Cells& then, int daring) const;
  std::vector<Push> leversFrom(int screen, Cell stand, int daring) const;
  bool canTakeFrom(int screen, const Thing& pedestal, Cell stand, int daring) const;
  bool pushBlocks();
  void push(const std::vector<Push>& pushes);
  void walk(const std::vector<int>& way, const Goal& goal, int daring);
  void goOver(int screen, Cell stand, int next);
  bool fightBeside(const std::vector<int>& way, std::size_t last);
  void actOn(const Goal& goal, const std::vector<int>& way, int daring);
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
  std::set<std::pair<int, std::string>> done;   // things that are done only once, by screen
  std::map<std::pair<int, int>, int> beatenBy;  // number of defeats, by screen and foe
  std::set<std::string> hopeless;               // things that it has given up
  std::map<std::string, int> moneyAfter;        // money left after the last visit, by shop
  std::map<std::string, int> tried;             // how often, by thing, at this level
  int triedAt = 0;
  mutable std::map<int, Cells> trodden;  // cells it could ever reach, by screen
  bool fighting = false;
  int level = 0;        // of the party in the last battle
  int wantedLevel = 0;  // the party practises until it has this level
  bool hungry = false;  // lost a battle, so it buys better food
};

}  // namespace pilot
