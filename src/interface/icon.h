// The square, pressable picture that every menu of the game is built from: skills, food, equipment, medals, foes. A
// short press chooses the thing; a long one, or a press on what can't be chosen, opens its tooltip. Icons are made by
// GUI::createIcon and laid out by GUI::createIconMatrix.
#pragma once
#include <functional>
#include <string>

#include "interface/thing.h"
#include "interface/tooltip.h"
#include "stage/clip.h"
#include "stage/stage.h"

class Icon : public stage::Clip, public HasTooltip {
 public:
  enum Mode { EQUIP, ITEM, DROP, TACTIC, SKILL, SUMMON, TREASURE, BUBBLE, CURSOR, FOE, MEDAL, QUEST };
  using OnClick = std::function<void(const Thing&)>;
  struct Settings {
    bool enabled = true;
    Mode mode = SKILL;
    double x = 0, y = 0;
    int number = 0;             // in the corner, unless 0 or 1
    int param = -1;             // the owner's tag: see Tags
    int tooltip = 0;            // a Tooltip::Kind; 0: what suits the mode
    bool tooltipLayer = false;  // the tooltip lies above the owner and all beside it
  };
  // What some tags mean to an icon. Equipment takes 0 to 6 as the slot that it stands for.
  enum Tags { ON_SKILL_PAGE = 1, FOR_SHOW = 7, IN_EQUIP_LIST = 9, IN_SHOP = 22 };
  // Icon numbers of placeholders.
  enum Pictures { EMPTY = 140, QUEST_PICTURE = 550, LOCKED_MEDAL = 600 };
  // Its looks, by frame.
  enum Looks { NORMAL = 2, HIGHLIGHTED = 3, PRESSED = 4, DISABLED = 5, PRESSED_DISABLED = 6 };

  Icon(Thing data, OnClick onClick, const Settings& settings);

  // While not empty, every new icon shows this instead of its own number: a price, "2/3", a blank for none. Clear it
  // once the icons are made.
  static inline std::string text;

  Thing data;
  Mode mode;
  OnClick onChoose;                // may be empty: then a press opens the tooltip
  std::function<void()> onRefuse;  // a press on one that can't be chosen
  int param, tooltip;
  bool tooltipLayer, disabled;
  std::string number;
  // The hero shown in the upper left corner, 1 to 4. 5: none; 8: the mark of an aced medal.
  int player = 5;
  void showWearer();  // of a piece of equipment

  void show(int picture);
  void draw(stage::Canvas& canvas) const override;

  void choose();
  void showTooltip() override;
  void hideTooltip();

 private:
  void press();
  void release();
  void leave();
  void unhighlight();
  int usualTooltip() const;
  int picture = 0;
  bool pressedHere = false;
};

// Opens the tooltip of what the pointer was moved onto: an icon's when the mouse rests there (a finger holds the icon
// for that), others at once. After a press, and where things appear under a resting pointer, it waits for the next
// move, so that no page opens with a tooltip over it. Call watch() in every tick. The statistics of a scanned foe wait
// for a press on its bubble, since they cover half of the stage.
class RestingPointer {
 public:
  // The icon that the pointer has just moved onto, or null.
  Icon* watch(const stage::Clip& page);

 private:
  stage::Link<stage::Clip> answered;  // what was last explained or returned
  bool over = false;                  // something that has a tooltip lay under the pointer in the last tick
  stage::Point at = stage::pointer();
  int rested = 0;  // ticks
  bool waits = true;
  bool used = false;        // it waits since a press: a light that stayed would look like a choice
  stage::Point since = at;  // where the pointer was when the waiting began
};

// The info bubble over a foe that was scanned.
class Bubble : public Icon {
 public:
  Bubble(Thing foe, OnClick onClick) : Icon(std::move(foe), std::move(onClick), {.mode = BUBBLE}) {}
};

// A page that shows how a piece would change the statistics, while the piece's tooltip is open in its equipment list.
class ComparesEquips {
 public:
  virtual void showStats(const Equip& piece) = 0;
  virtual void hideStats() = 0;

 protected:
  ~ComparesEquips() = default;
};

// A hero's head, bare, filling this square.
void drawHead(stage::Canvas& canvas, int playerNo, double x, double y, double size);
// A foe, scaled to fit an icon. May be called on worker threads.
void drawFoe(stage::Canvas& canvas, const FoeKind& kind);
