// All settings on one page, and all cheats and challenges on another. The title shows the first, the field menu both;
// whoever shows them gives them a ground of 660 x 372.
#pragma once
#include <functional>
#include <string>

#include "stage/clip.h"

class OptionsPage : public stage::Clip {
 public:
  static constexpr double width = 660, height = 372;
  // `renamed` follows a change of language: whoever stands around this page has old words on it.
  explicit OptionsPage(std::function<void()> renamed = {});

  // "low", "epic", "music" (with its value), "keyboard", "tips" ...: what its button does.
  static void optionClick(const std::string& name, int value = 0);
};

class CheatsPage : public stage::Clip {
 public:
  explicit CheatsPage(std::function<void()> changed = {});
  static void cheatClick(int number);  // 1 to 18
};
