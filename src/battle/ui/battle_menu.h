// What a player commands with in battle: the turn of a hero from the first button to the chosen target, and what the
// battle shows of itself.
#pragma once
#include <deque>
#include <string>

#include "battle/battle.h"
#include "stage/clip.h"

class BattleMenu : public stage::Clip {
 public:
  BattleMenu();
  void tearDown();

  // While a command is awaited the battle stands still.
  bool turnStarted = false;
  std::string currentMenu;  // "", recent, attack, tactics, skill, special, summon, equip, item
  Battle::Selected selectedSkill;

  void startTurn();
  void selectSkill(Battle::Selected command);
  void selectTarget(Target* target);
  void quickSwapPlayer(Player& hero);
  void cancelSelection();

  void updatePlayerBars();
  void updateFoeBars();
  void updateWave();

  // The speech box: it holds the battle until the last line is closed.
  void say(const std::string& line, const std::string& speaker);
  bool speaking() const { return !lines.empty(); }
  void nextText();

  void transition(const std::string& label);  // "fadeout", "gameover"
  void showAwards();
  void shake(const std::string& kind);

 private:
  void addToRecent(Spell* spell);
  void endTurn();
  std::deque<std::pair<std::string, std::string>> lines;
};
