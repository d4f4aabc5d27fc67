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

// Runs "field=5" or "field-=1" on the owner, its clip or the battle. `own` finds the fields of the ScriptPlayer.
void assign(const Step& step, double value, Target* owner, TargetMC* clip, const std::function<double&(Name)>& own);
