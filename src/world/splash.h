// Short effects over everything: a word that pops up with sparks. menu.splash->go("eat")
#pragma once
#include "stage/clip.h"

class Splash : public stage::Clip {
 public:
  Splash();
  // Back to where it stands unless somebody moves it.
  void rest();
  void draw(stage::Canvas& canvas) const override;
};
