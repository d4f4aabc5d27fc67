// Answers to what the scripts of clips and foes ask about a battle, and the steps that do the same in both.
#pragma once
#include <functional>

#include "data/script.h"

class Target;
class TargetMC;

double battleFact(const Ask& ask, const Target* owner, const TargetMC* clip);

using StepValue = std::function<double(std::size_t value, double otherwise)>;
// Runs steps for speech, sounds, shakes, medals and the story. False if only the ScriptPlayer itself can run this step.
bool performCommon(const Step& step, const StepValue& value);

// The value that "field=5", "field+=1", "field-=1" or "field*=3" gives to a field.
double changed(const Step& step, double before, double by);
// Runs such a step on the owner, its clip or the battle. A ScriptPlayer sets its own fields (Fact::own) itself.
void assign(const Step& step, double value, Target* owner, TargetMC* clip);
