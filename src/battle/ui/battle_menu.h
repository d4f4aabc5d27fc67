// The battle menu: a hero's turn from the first button to the chosen target.
//
// startTurn shows the command menu and the hero's recent skills; a command opens a list (lists.cpp), an icon of it
// becomes the selected skill, and a press on a crosshair gives the command. The right button goes one step back.
//
// The other displays of the battle belong to this clip, too: see displays.cpp.
#pragma once
#include <array>
#include <string>
#include <vector>

#include "battle/battle.h"
#include "interface/icon.h"
#include "stage/clip.h"

class CommandMenu;
class IconPanel;
class PlayerArrow;
class SpeechBox;
struct Equip;
struct Speaker;
namespace kit {
class Button;
}

class BattleMenu : public stage::Clip {
 public:
  BattleMenu();
  void script() override;
  void tearDown();

  // While a command is awaited the battle stands still.
  bool turnStarted = false;
  std::string currentMenu;  // "", recent, attack, tactics, skill, special, summon, equip, item
  Battle::Selected selectedSkill;
  // Chosen in this turn, but not yet put on: weapon, flair 1, hat, flair 2, armour, flair 3; null where nothing was.
  std::array<Equip*, 6> newEquips{};
  int equipPos = 0;        // the place that is being changed
  bool equipFlag = false;  // newEquips holds something

  void startTurn();
  void selectSkill(Battle::Selected command);
  void selectTarget(Target* target);
  void quickSwapPlayer(Player& hero);
  void cancelSelection();
  void onRightClick();

  // The lists.
  void openRecentMenu();
  void openAttackMenu();
  void openTacticsMenu();
  void openSkillMenu();
  void openSpecialMenu();
  void openSummonMenu();
  void openEquipMenu();
  void openItemMenu();
  void hideSkillMenus();
  void selectEquip(Equip& worn);
  void selectEquip2(Equip* piece);
  void cancelEquipSelection();
  void removeFlair();
  void acceptEquips();

  // The crosshairs over possible targets.
  void showCrosshairs(Target::Kind kind);
  void showSwapCrosshairs();
  void removeCrosshairs();
  bool aimsAt(const Target& one) const;  // whether the pointer is on a crosshair that reaches it
  // The bubbles over foes that were scanned.
  void showInfoBubbles();
  void hideInfoBubbles();

  // The speech box: it holds the battle until the last line is closed.
  void say(const std::string& words, const Speaker& speaker);
  bool speaking() const;
  void nextText();

  // ---- displays.cpp: what shows the fight rather than commanding it.
  void updatePlayerBars();
  void updateFoeBars();
  void updateWave();
  void showStats(int slot);  // 1 to 3: the fighting heroes, 4: the standby one
  void hideStats();          // before anything else is shown
  void showFoeStats(Foe& foe);
  void hideFoeStats();
  void transition(const std::string& label);  // "fadeout", "gameover"
  void showAwards();
  void slideBars(double in);  // 0 below the screen, 1 in their place
  void shake(const std::string& kind);

 private:
  void makeDisplays();            // under the lists
  void makeOverlays();            // over all
  void giveWay(double listEnds);  // lets the foes' bars make room
  stage::Link<stage::Clip> playerBars, foeBars, awardDisplay, stats, foeStats, transitions;

  // Made once, and alive as long as the menu.
  CommandMenu* commandMenu;
  IconPanel *skillMenuSmall, *skillMenuBig, *skillMenuHuge, *equipMenu, *equipMenu2, *equipMenu3;
  PlayerArrow* playerArrow;
  stage::Clip *heroSide, *pointer, *pointer2;
  SpeechBox* speechBox;
  Icon* cursor;
  kit::Button* accept;  // in the equipment menu
  std::vector<stage::Link<stage::Clip>> crosshairs, bubbles;
  int rightButton = 0, pointerMoves = 0;  // listeners
  RestingPointer resting;

  void showCrosshair(Target& target, bool deadToo = false);
  void groupCrosshair(double x, double y, double size, std::vector<Target*> group);
  void addToRecent(Spell* spell);
  void moveCursor();
  void emptyCursor();
  void endTurn();
  bool canAfford(Spell& skill) const;
  // Closes what is open. False if that was this very menu: then the recent skills are shown instead.
  bool switchTo(const std::string& menu);
  void openList(IconPanel& panel);
  // `top`: the y of the first row in the panel. `upToTwoRows`: the panel's y for one or two rows; longer lists, or all
  // if it is 0, end at the lower edge.
  void openSkills(const std::vector<Spell*>& skills, IconPanel& panel, double top, double upToTwoRows);
};
