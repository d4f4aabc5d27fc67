// The calendar and the hour as the game sees them. Tests set them; everything else reads them here.
#pragma once
#include <ctime>

namespace stage {

std::time_t now();
double milliseconds();  // since 1970
// Sets the time, which from then on advances by ticks, however fast they follow each other. 0 returns to the real time.
void setNow(std::time_t);
std::tm localTime(std::time_t moment = now());
// In December Santa's clothes are sold and some foes look different.
inline bool december() { return localTime().tm_mon == 11; }

}  // namespace stage
