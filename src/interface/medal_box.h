// The notice that slides in when a medal was won, above whatever is on the screen.
#pragma once
#include "stage/clip.h"

struct Medal;

class MedalBox : public stage::Clip {
 public:
  // Shows Medals::current, in place of a medal that is still being announced; in battle, once nobody acts.
  static void announce();
  // The area of the stage that the notice covers; empty if none is shown.
  static stage::Box covered();

  MedalBox();
  void script() override;
  void draw(stage::Canvas& canvas) const override;

 private:
  const Medal* medal = nullptr;
};
