// The calendar and the hour as the game sees them. Tests set them; everything else reads them here.
#pragma once
#include <ctime>

namespace stage {

std::time_t now();
double milliseconds();  // since 1970
// It is this moment, and from here on time goes by in ticks, however fast they follow each other; 0 gives the real time
// back.
void setNow(std::time_t);
std::tm localTime(std::time_t moment = now());
// Santa's clothes are sold and snow slimes wear his hat.
inline bool december() { return localTime().tm_mon == 11; }

}  // namespace stage
