// The inner side of the stage, for its own files only.
#pragma once
#include <memory>

#include "stage/clip.h"

namespace stage {

class Ticker {
 public:
  static void leaving(Clip& clip);
  static void keepUntilTickEnds(std::unique_ptr<Clip> clip);

  static void step(Clip& clip);        // every playing clip moves one frame on
  static bool runScripts(Clip& clip);  // answers whether any was due
  static void draw(const Clip& clip, Canvas& canvas);
  static Clip* touched(const Clip& clip, Point there);  // `there` in the parent's units

  static inline bool watched = false;  // somebody looks: something has been drawn
};

}  // namespace stage
