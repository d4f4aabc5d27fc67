// One hit of a skill, a thrown item or a foe. The same object is sent to all its targets in turn. The damage comes from
// content/spells.tsv or content/foes; Target::sendHit() scales it for the sender, Target::takeHit() for the target.
#pragma once
#include "data/spells.h"

class Target;

struct DamageObject {
  DamageObject() = default;
  DamageObject(const SpellStats& stats);

  Stats::Id type = Stats::ATTACK;  // NONE: scaled by nothing, and meets no defence
  double damage = 0;
  int randomness = 10;
  Element::Id element = Element::NONE;
  int elementDegree = 0;  // percent of the damage
  Status::Id statusEffect = Status::NONE;
  int statusChance = 0, statusDegree = 0;
  Stats::Id buffEffect = Stats::NONE;
  int buffChance = 0, buffDegree = 0;
  double accuracy = 100;
  int critical = 10;
  bool statusOnly = false;
  bool berserkable = false;
  bool ignoreDef = false;     // meets the defence without stat changes and equipment
  bool statusDamage = false;  // burn, poison, doom: meets no defence at all
  Target* sender = nullptr;
};
