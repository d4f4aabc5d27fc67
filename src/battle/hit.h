// One hit on its way: what a skill, a thing thrown or a foe's strike does to whoever it reaches. The same one visits
// all its targets in turn. What a number on the stage comes from: the skill's damage (content/spells.tsv) or that of
// the foe's strike (content/foes), then what Target::sendHit makes of it for the sender, and Target::takeHit for whom
// it meets.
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
