// The screen of the overworld: the field, the strip below it with party and buttons, and whatever lies over them: talk,
// rewards, tips, and the pages behind the buttons. At most one page is open, named by `currentMenu`; a press on the
// same button closes it again. A new one is built whenever a game begins and after each battle.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "stage/clip.h"
#include "world/dialogue.h"
#include "world/goods.h"

class MapText;
class Maps;
class Player;
class Splash;
class Strip;
struct NPC;

class MapMenu : public stage::Clip {
 public:
  // Puts a new one on the stage. The start position (Game::tempSave) can still be set before its first tick.
  static MapMenu& enter();
  MapMenu();
  void script() override;
  void teardown();
  void quit(bool leave);  // to the title if `leave`, else back to the field
  static void quitFromGameOver();

  Maps* maps = nullptr;

  // ---- pages
  // Each page is registered under its name: items skills stats equips forge players medals minimap goals save options
  // quit, and "shop", which counters open. It is built into an empty clip each time it opens, and removed when it
  // closes.
  //   MapMenu::page("forge", [](MapMenu& menu, stage::Clip& page) { ... });
  static void page(const std::string& name, std::function<void(MapMenu&, stage::Clip&)> build);
  std::string currentMenu;
  std::string shop, keeper;                // the open shop's wares ("ITEM_SHOP_1"), and who stands behind its counter
  bool openMenu(const std::string& name);  // false if the page was open: this closes it
  void clearMenus();                       // hides them all, but remembers which was open
  void closeMenus();
  bool shows(const std::string& name) const { return currentMenu == name; }
  void showShop(const std::string& wares, const std::string& keeper = {});
  stage::Clip* openPage() const;  // the panel that the page has built; null if none is open
  // Choices that pages remember from one opening to the next.
  Player* prevPlayer = nullptr;
  bool bonusSkill = false;
  int prevSkillpage = 1, previousChoice = 0, bpage = 0;

  // ---- the strip
  void updatePlayerBars();

  // ---- talk, one page after the other
  void showText(const std::string& key, int emotion = 0);
  void talkTo(NPC& npc);
  // Keeps the hero from moving until it is over. A scene that is asked for during another one follows it.
  void playScene(const std::vector<Page>& pages);
  void sayBunny();
  bool isTalking() const;
  bool showsScene() const;          // no page opens until it is over
  const std::string& said() const;  // the page that is shown, or was last
  bool hasMore() const;             // whether another page follows
  void dropPages();
  void moreText();

  // ---- rewards: GAIN shows what the party gets, EXCHANGE also what it paid, WANTED what somebody wants and how much
  // of it is there
  enum Treasure { GAIN = 1, EXCHANGE, WANTED };
  void showTreasure(const Goods& goods, Treasure mode = GAIN, const Goods& paid = {});
  bool showsTreasure() const;
  void hideTreasure();

  // ---- tips; both lists are saved
  static inline std::vector<bool> tipStartFlag = std::vector<bool>(8), tipCompleteFlag = std::vector<bool>(8);
  void startTips();
  void showTipBubbles();
  static void completeTip(int number) { tipCompleteFlag[std::size_t(number)] = true; }

  void showBanner(const std::string& place);  // "GREENWOOD"
  void hideBanner();
  void fade(const std::string& how);  // "fadeIn", "fadeOut", "fadeOut2"
  // A short effect over everything: "saved", "skillup" ...
  Splash* splash = nullptr;

 private:
  friend class MapText;
  void hideTip();
  stage::Clip *view = nullptr, *rim = nullptr, *pages = nullptr, *curtain = nullptr;
  Strip* strip = nullptr;
  stage::Link<stage::Clip> treasurebox, banner;
  MapText* textbox = nullptr;
  bool tornDown = false;
};
