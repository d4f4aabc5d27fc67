// The pieces of a window that services share: a text over up to three buttons, and what keeps the pointer from the
// game.
#pragma once
#include <array>
#include <functional>
#include <string>

#include "interface/panels.h"

// Over the whole canvas. Only what stands on it can be pressed; a press on itself may mean something, too.
class Shade : public stage::Clip {
 public:
  Shade(std::string name, double share, std::function<void()> click = {});
  void draw(stage::Canvas& canvas) const override;

 private:
  double share;
};

struct Choice {
  std::string name, label;  // without a label there is none
  std::function<void()> run;
};
void addButtons(stage::Clip& panel, double y, const std::array<Choice, 3>& choices);

// On one line, and no longer than this.
std::string titleOf(std::string words, double width);

// In the middle of the canvas, as high as its text (see marked_text.h) needs.
stage::Clip& addWindow(stage::Clip& page, const std::string& title, const std::string& words,
                       const std::array<Choice, 3>& choices, std::function<void(const std::string&)> link = {});
