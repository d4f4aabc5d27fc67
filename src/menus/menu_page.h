// What the pages of the field menu have in common: they lie over the dimmed field in panels that always stand at the
// same places, and have one way back. What the mouse rests on explains itself; a finger holds it for that.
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

  // In the game area, where all children of a page count from. Numbers stand on the left, what is chosen on the right.
  static constexpr stage::Box LEFT{9, 19, 266, 372}, RIGHT{284, 19, 408, 372}, WHOLE{9, 19, 683, 372};
  static constexpr double LINE = 349;  // of the lowest buttons

 protected:
  MapMenu& menu;
  // From back to front: panels and what is written on them; the way back, and whatever else stays; all that is pressed.
  stage::Clip *ground, *frame, *content;
  kit::Button* back;

  void clear();  // ground and content
  // A golden rim for the icon that a page is about.
  void markChosen(stage::Clip* icon);
  virtual void pointAt(Icon&) {}  // the mouse has come to it
  kit::Panel& panel(const stage::Box& box, const std::string& title = {}, const std::string& look = "panel");
  kit::Label& write(double x, double y, const std::string& words, const stage::TextStyle& style);
  // In the middle of a box, and never larger.
  void writeIn(const stage::Box& box, const std::string& words, const stage::TextStyle& style);
  // Acts on the press.
  kit::Button& button(const std::string& name, const stage::Box& box, const std::string& caption,
                      const std::string& tone, std::function<void()> use);

  // A press that does nothing says why, where it was made.
  void refuse(const std::string& why);

 private:
  stage::Link<stage::Clip> mark;
  RestingPointer pointer;
};

// How full something is: 1 is nothing, 101 all.
void drawGauge(stage::Canvas& canvas, std::string_view kind, const stage::Box& box, int percent,
               const std::string& words = {});

// The brass bar that a page's heads or sections stand in.
void drawRail(stage::Canvas& canvas, const stage::Box& box);

// The widths of buttons side by side: each gets what its words need, so that all are written in the same size.
std::vector<double> shareRow(const std::vector<std::string>& captions, double room, double gap);

// The sections of a page, side by side. They stand there alone until one is chosen.
class Sections : public stage::Clip {
 public:
  struct Section {
    std::string name, caption;
    stage::Picture icon;
    std::string hint;  // under the pointer, where a picture has to do
  };
  Sections(const std::string& name, const std::vector<Section>& sections, std::function<void(int)> choose);
  void light(int section);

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
