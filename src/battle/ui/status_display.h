// The statuses and stat changes that float above a combatant's head.
#pragma once
#include "stage/clip.h"

class Target;

class StatusDisplay : public stage::Clip {
 public:
  StatusDisplay() : Clip("statusDisplay") {}
  void update(const Target& of);
};
