// What the pointer shows on the field: the cell that a press would select, and what the press would do there.
#pragma once
#include <string>

#include "stage/clip.h"

// Marks the cell under the pointer.
class CellMarker : public stage::Clip {
 public:
  CellMarker() : Clip("cursor2") {
    touchable = false;
    visible = false;
  }
  bool blocked = false;
  void draw(stage::Canvas& canvas) const override;
};

// Shows at the pointer what a press would do there.
class Pointer : public stage::Clip {
 public:
  Pointer() : Clip("cursor") {
    touchable = false;
    visible = false;
  }
  enum Look { WALK = 2, BLOCKED, TALK, ACT, TO_LEFT, TO_RIGHT, TO_UP, TO_DOWN } look = WALK;
  static Look arrowTo(const std::string& side);  // over a way out on this side
  void draw(stage::Canvas& canvas) const override;
};
