// Short answers over everything: a word that pops up with sparks, and its sound. menu.splash->go("eat")
#pragma once
#include <string>

#include "stage/clip.h"

class Splash : public stage::Clip {
 public:
  Splash();
  // Back to where it stands unless somebody moves it.
  void rest();
  // A press that can't do what it wants: a bubble tells why, where it was made.
  void refuse(const std::string& why);
  void draw(stage::Canvas& canvas) const override;

 private:
  void drawRefusal(stage::Canvas& canvas, double at) const;  // 0 to 1
  std::string why;
};
