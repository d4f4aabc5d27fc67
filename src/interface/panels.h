// The pieces that every screen is made of: panels, buttons, bars, icon cells, labels and tips, in one style. They are
// drawn in interface/kit.svg and stretched to any size there without losing their corners.
//
//   auto& panel = page.make<kit::Panel>(stage::Box{0, 0, 300, 200}, words("equips"));
//   auto& button = panel.make<kit::Button>(88, 35, words("attack"), "red");
//   button.icon = anim::icon(196);
//   button.onUse = [&] { ... };
#pragma once
#include <string>
#include <string_view>

#include "stage/clip.h"
#include "stage/text.h"

namespace kit {

constexpr stage::Colour ink = stage::rgb(0x1c1a38), text = stage::rgb(0xfff8e4), dim = stage::rgb(0xb9b9e0),
                        gold = stage::rgb(0xffd667), rune = stage::rgb(0x7de8e0), good = stage::rgb(0xb0ffb0),
                        bad = stage::rgb(0xff6666), onPaper = stage::rgb(0x4a3428),
                        shade = stage::rgb(0x14122c, 0.45);  // lies over the field below a page

// Styles of text, to be changed where a place needs it: auto style = kit::body(); style.width = 200;
stage::TextStyle heading(double size = 20);  // gold with an outline
stage::TextStyle body(double size = 14);     // on panels
stage::TextStyle caption(double size = 12);  // dim, on panels
stage::TextStyle paper(double size = 17);    // on paper
stage::TextStyle number(double size = 13);   // outlined, over icons and bars
stage::TextStyle onButton(std::string_view tone, double size = 14);

// A piece of the kit by its name in kit.svg, drawn over this box. Tones: blue gold green red violet teal grey.
void draw(stage::Canvas& canvas, std::string_view piece, const stage::Box& box, std::string_view tone = {});
// Pieces with a size of their own, their (0, 0) here: "target", "target-over", "swap", "info", "arrow", "cursor",
// "stud", "next", "end", "stand", "bubble", "here".
void draw(stage::Canvas& canvas, std::string_view piece, double x, double y, double scale = 1);
// Text with its upper left corner here (or its middle or end, as the style says).
void write(stage::Canvas& canvas, double x, double y, const std::string& text, const stage::TextStyle& style);
// Text in the middle of a box, made smaller until it fits.
void writeIn(stage::Canvas& canvas, const stage::Box& box, const std::string& text, stage::TextStyle style);
// Words on a ribbon with this middle and upper edge: titles, and names of speakers.
void drawRibbon(stage::Canvas& canvas, double middle, double top, const std::string& words, double size = 15);
double ribbonWidth(const std::string& words, double size = 15);
// The brass moulding round the game area, which begins at (0, 0).
void drawFrame(stage::Canvas& canvas);

// A text as a clip.
class Label : public stage::Clip {
 public:
  explicit Label(std::string text = {}, stage::TextStyle style = body(), std::string name = {})
      : Clip(std::move(name)), text(std::move(text)), style(style) {}
  std::string text;
  stage::TextStyle style;
  void draw(stage::Canvas& canvas) const override { stage::drawText(canvas, text, style); }
};

// The background of a page or a box. Presses on it don't reach what lies below.
class Panel : public stage::Clip {
 public:
  // `look`: "panel", "paper", "tip" or "well".
  explicit Panel(const stage::Box& box, std::string title = {}, std::string look = "panel");
  std::string title, look;
  double titleAt = 0;  // the middle of the title's ribbon; 0: of the panel
  void draw(stage::Canvas& canvas) const override;
};

class Button : public stage::Clip {
 public:
  Button(double width, double height, std::string caption = {}, std::string tone = "blue");
  std::string caption, tone;
  stage::Picture icon;  // 50 x 50, at the left of the caption; in the middle without one
  double iconSize = 0;  // 0: as high as its face
  double textSize = 14;
  bool enabled = true;
  bool chosen = false;  // stays lit
  // Called on a click while the button is enabled, by the onClick that the constructor sets.
  std::function<void()> onUse;
  void draw(stage::Canvas& canvas) const override;
};

// Three hopping dots for waiting, with their middle at (x, y).
class Dots : public stage::Clip {
 public:
  Dots() : Clip("dots") { frames = 60; }
  void draw(stage::Canvas& canvas) const override;
};

// HP, MP and the like. Kinds: hp mp limit sp exp foe.
class Bar : public stage::Clip {
 public:
  Bar(std::string kind, double width, double height) : kind(std::move(kind)), width(width), height(height) {}
  std::string kind;
  double part = 1;   // 0 to 1
  std::string text;  // over its middle
  void draw(stage::Canvas& canvas) const override { drawBar(canvas, kind, {0, 0, width, height}, part, text); }
  static void drawBar(stage::Canvas& canvas, std::string_view kind, const stage::Box& box, double part,
                      const std::string& text = {});

 private:
  double width, height;
};

// A bubble with an explanation. Its tail points at (x, y), and it is kept on the canvas.
class Tip : public stage::Clip {
 public:
  explicit Tip(std::string title, std::string text = {}, double width = 220);
  void draw(stage::Canvas& canvas) const override;
  stage::Box box() const { return bubble; }
  double tailAt = 45;  // how far the tail hangs from the bubble's left side

 private:
  std::string title, text;
  stage::Box bubble;
  stage::TextStyle titleStyle, textStyle;
};

// Whether this clip, or something in it, is the topmost one at this point of the canvas.
bool isOnTop(const stage::Clip& clip, stage::Point there);
// Whether the pointer is over this clip, and nothing covers it there.
bool pointed(const stage::Clip& clip);

}  // namespace kit
