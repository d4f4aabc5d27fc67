// A page with all settings, and one with all cheats and challenges. The title shows the first, the field menu both;
// each needs an area of 660 x 372.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class OptionsPage : public stage::Clip {
 public:
  static constexpr double width = 660, height = 372;
  // `renamed` runs after a change of language, so that the texts around this page can change, too.
  explicit OptionsPage(std::function<void()> renamed = {});

  // Does what the button of this name does: "low", "epic", "music" (with its value), "keyboard", "tips" ...
  static void optionClick(const std::string& name, int value = 0);
};

class CheatsPage : public stage::Clip {
 public:
  explicit CheatsPage(std::function<void()> changed = {});
  static void cheatClick(int number);  // 1 to 18
};
