// The notice that slides in when a medal was won, above whatever is on the screen.
#pragma once
#include "stage/clip.h"

class MedalBox : public stage::Clip {
 public:
  // Shows Medals::current. One that is still being announced gives way.
  static void announce();
  // What it hides of the stage; empty while there is none.
  static stage::Box covered();

  MedalBox();
  void script() override;
  void draw(stage::Canvas& canvas) const override;
};
