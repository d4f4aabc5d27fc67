// Internals of the stage, only for the files of this folder.
#pragma once
#include <memory>

#include "stage/clip.h"

namespace stage {

class Ticker {
 public:
  static void callOnLeave(Clip& clip);
  static void keepUntilTickEnds(std::unique_ptr<Clip> clip);

  static void step(Clip& clip);        // every playing clip moves one frame on
  static bool runScripts(Clip& clip);  // returns whether any was due
  static void draw(const Clip& clip, Canvas& canvas);
  static Clip* touched(const Clip& clip, Point there);  // `there` in the parent's units

  static inline bool watched = false;  // a frame has been drawn: the game has a window or takes screenshots
};

}  // namespace stage
