#include "battle/ui/damage_number.h"

#include "anim/target_mc.h"
#include "battle/battle.h"
#include "battle/battle_stage.h"
#include "battle/target.h"
#include "stage/text.h"

void DamageNumber::displayDamage(int, double, Target&) {}
void DamageNumber::displayStatus(Status::Id, Target&) {}
void DamageNumber::displayBuff(Stats::Id, bool, Target&) {}
