// A play-through as one record: written, tested and loaded. Values are found by their index: never change the order of
// a catalogue, nor that of the arrays in record.cpp.
#pragma once
#include <vector>

#include "stage/json.h"
#include "state/progress.h"

namespace SaveData {

// `blocks`: with the places of the blocks that can be pushed on the present screen.
stage::Json writeRecord(bool blocks);

// Whether the record has all parts that a game needs. Test this before calling either function below.
bool isComplete(const stage::Json& record);
// The number of values that have a wrong type or are out of range.
int countFaults(const stage::Json& record);
// Loads a record into a game that was just begun anew. Corrects faults and returns their number.
int takeRecord(const stage::Json& record);
// The sessions that led to a save, at least one. takeRecord() leaves them to whoever begins the next session.
std::vector<Session> sessionsOf(const stage::Json& record);
// The same save, marked as a copy that the game keeps by itself.
stage::Json copyOf(stage::Json record);

}  // namespace SaveData
