// One hit on its way: what a skill, a thing thrown or a foe's strike does to whoever it reaches.
#pragma once
#include "data/identifiers.h"
#include "data/spell.h"

class Target;

struct DamageObject : HitStats {
  DamageObject() = default;
  DamageObject(const HitStats& stats) : HitStats(stats) {}
  Target* sender = nullptr;  // set when it is sent; none for the damage of statuses
};
