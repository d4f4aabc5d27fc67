// Parts of the services' windows: a text over up to three buttons, and a shade that keeps the pointer from the game.
#pragma once
#include <array>
#include <functional>
#include <string>

#include "stage/clip.h"

// Covers the whole canvas, so that only its children can be pressed. `share` is its opacity; `click` runs when the
// shade itself is pressed.
class Shade : public stage::Clip {
 public:
  Shade(std::string name, double share, std::function<void()> click = {});
  void draw(stage::Canvas& canvas) const override;

 private:
  double share;
};

struct Choice {
  std::string name, label;  // an empty label means no button
  std::function<void()> run;
};
void addButtons(stage::Clip& panel, double y, const std::array<Choice, 3>& choices);

// One line, cut to this width.
std::string titleOf(std::string words, double width);

// A window in the middle of the canvas, as high as its text (see marked_text.h) needs.
stage::Clip& addWindow(stage::Clip& page, const std::string& title, const std::string& words,
                       const std::array<Choice, 3>& choices, std::function<void(const std::string&)> link = {});
