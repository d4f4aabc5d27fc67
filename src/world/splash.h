// Short answers over everything: a word that pops up with sparks, and its sound. menu.splash->go("eat")
#pragma once
#include <string>

#include "stage/clip.h"

class Splash : public stage::Clip {
 public:
  Splash();
  // Back to its usual place, unseen: the page that it answered on is closed.
  void rest();
  // Says in a bubble above the pointer why a press can't do what it should; `below` it where the reason is seen above.
  void refuse(const std::string& why, bool below = false);
  void draw(stage::Canvas& canvas) const override;

 private:
  void drawRefusal(stage::Canvas& canvas, double at) const;  // `at`: progress, 0 to 1
  std::string why;
  stage::Point bubble;  // where the tip of the bubble with the reason is, seen from this clip
};
