// What every skill, limit break, summon, thrown item and foe's spell does when its effect lands. Effect clips call them
// by name at the frame where it lands: Skills::land("firestorm"), Skills::land("oak", 3).
#pragma once
#include <string_view>

#include "data/identifiers.h"

class Target;
struct DamageObject;

namespace Skills {

// The acting combatant. Spell records are read at their learnt level for heroes, at the first for foes.
inline Target* user = nullptr;
void setUser(Target* acting);

// False if there is no such effect; the clip then goes on without it.
bool land(std::string_view effect, int stage = 0);
bool known(std::string_view effect);  // build/check asks this for every effect that clips name

void giveStatus(Target* target, Status::Id status, int turns);
void groundPound(int damage = 20);
void basicFoeAttack(int damage = 30, Element::Id element = Element::NONE, int elementDegree = 0,
                    Status::Id status = Status::NONE, int statusDegree = 0, int statusChance = 0);
void slimeAttack(int chance = 10);
void slimeAttack2(int chance = 30);
void bomb();
void shuriken();

}  // namespace Skills
