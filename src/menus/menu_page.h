// Base of the pages of the field menu: panels at fixed places over the dimmed field, and one way back. Tooltips appear
// where the mouse rests, or where a finger is held.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "interface/icon.h"
#include "interface/panels.h"
#include "stage/clip.h"
#include "world/map_menu.h"

class MenuPage : public stage::Clip {
 public:
  explicit MenuPage(MapMenu& menu);
  void script() override;
  void draw(stage::Canvas& canvas) const override;

  // Opens the page that has led to this one, for "Back". Empty: it leads to the land.
  std::function<void()> goBack;

  // In coordinates of the game area, like all children of a page. LEFT shows details, RIGHT what can be chosen.
  static constexpr stage::Box LEFT{9, 19, 266, 372}, RIGHT{284, 19, 408, 372}, WHOLE{9, 19, 683, 372};
  static constexpr double BUTTON_Y = 349;  // y of the lowest buttons

 protected:
  MapMenu& menu;
  // From back to front. ground: panels and their texts; frame: the back button and whatever else stays; content: all
  // that can be pressed.
  stage::Clip *ground, *frame, *content;
  kit::Button* back;

  virtual void pointAt(Icon&) {}  // called when the mouse reaches an icon

  void clear();                        // empties ground and content
  void markChosen(stage::Clip* icon);  // gives this icon alone a golden rim; null: none
  kit::Panel& panel(const stage::Box& box, const std::string& title = {}, const std::string& look = "panel");
  kit::Label& write(double x, double y, const std::string& words, const stage::TextStyle& style);
  // Centred in the box, and shrunk to fit.
  void writeIn(const stage::Box& box, const std::string& words, const stage::TextStyle& style);
  // Runs `use` on the press, not on the release.
  kit::Button& button(const std::string& name, const stage::Box& box, const std::string& caption,
                      const std::string& tone, std::function<void()> use);
  // Tells the player at the pointer why a press did nothing.
  void refuse(const std::string& why);

 private:
  stage::Link<stage::Clip> mark;
  RestingPointer pointer;
};

// A gauge. percent: 1 is empty, 101 is full.
void drawGauge(stage::Canvas& canvas, std::string_view kind, const stage::Box& box, int percent,
               const std::string& words = {});

// The brass bar that a page's heads or sections stand in.
void drawRail(stage::Canvas& canvas, const stage::Box& box);

// The widths of buttons side by side: each gets what its words need, so that all are written in the same size.
std::vector<double> shareRow(const std::vector<std::string>& captions, double room, double gap);

// The sections of a page, side by side. Until one is chosen, the page shows nothing else.
class Sections : public stage::Clip {
 public:
  struct Section {
    std::string name, caption;
    stage::Picture icon;
    std::string hint;  // tooltip, for a section with an icon instead of a caption
  };
  Sections(const std::string& name, const std::vector<Section>& sections, std::function<void(int)> choose);
  void light(int section);           // the open one
  void shine(int section, bool on);  // one in which there is something to do

 private:
  std::vector<kit::Button*> buttons;
  void draw(stage::Canvas& canvas) const override { drawRail(canvas, hitBox); }
};

// A piece of a page that is only drawn.
class Drawn : public stage::Clip {
 public:
  explicit Drawn(std::function<void(stage::Canvas&)> how) : how(std::move(how)) { touchable = false; }
  void draw(stage::Canvas& canvas) const override { how(canvas); }

 private:
  std::function<void(stage::Canvas&)> how;
};
