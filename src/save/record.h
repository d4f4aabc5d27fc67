// A play-through as one record: written from the running game, tested, and taken over by it. The order of the
// catalogues' lists is part of its form, and so is the order of what stands in its arrays.
#pragma once
#include "stage/json.h"

namespace SaveData {

// `blocks`: with the places of the blocks that can be pushed on the present screen.
stage::Json writeRecord(bool blocks);

// Whether it holds all that a game needs. Only then may one of the two below be asked.
bool isComplete(const stage::Json& record);
// How many values are of the wrong kind or beyond what the game knows.
int countFaults(const stage::Json& record);
// The game becomes what the record tells. It must have been begun anew. Faults are put right, and their number is the
// answer.
int takeRecord(const stage::Json& record);

}  // namespace SaveData
