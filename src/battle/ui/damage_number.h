// The numbers and words that rise over a combatant: damage, healing, misses, statuses and stat changes.
#pragma once
#include "data/identifiers.h"
#include "stage/clip.h"

class Target;

class DamageNumber : public stage::Clip {
 public:
  // Numbers of the styles: those from 9 on are words for statuses, from 30 on for stat changes.
  enum Style { DAMAGE = 1, HEAL = 2, CRITICAL = 3, MISS = 4, HEAL_MP = 5, LOSE_MP = 6, DEATH = 7, LIMIT = 8, SP = 44, SCAN = 45,
               SUPER_EFFECTIVE = 48, NOT_EFFECTIVE = 49 };

  static void displayDamage(int style, double amount, Target& over);
  static void displayStatus(Status::Id status, Target& over);
  static void displayBuff(Stats::Id stat, bool up, Target& over);
};
