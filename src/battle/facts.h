// What the words of clips and foes can ask about a battle, and those steps that mean the same for everybody.
#pragma once
#include <functional>

#include "data/script.h"

class Target;
class TargetMC;

double battleFact(const Ask& ask, const Target* owner, const TargetMC* clip);

using StepValue = std::function<double(std::size_t value, double otherwise)>;
// Speech, sounds, shakes, medals, story. False for a step that only its player can do.
bool performCommon(const Step& step, const StepValue& value);

// "field=5", "field-=1": of the owner, its clip or the battle; `own` finds the numbers that the player keeps himself.
void assign(const Step& step, double value, Target* owner, TargetMC* clip, const std::function<double&(Name)>& own);
