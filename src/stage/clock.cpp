#include "stage/clock.h"

#include <chrono>

#include "stage/mailbox.h"
#include "stage/stage.h"

namespace stage {

static std::time_t moment = 0;
static std::int64_t setAt = 0;  // the tick in which `moment` was set

double milliseconds() {
  if (moment) return double(moment) * 1000 + double(ticksBegun() - setAt) * 1000 / ticksPerSecond;
  using namespace std::chrono;
  return double(duration_cast<std::chrono::milliseconds>(system_clock::now().time_since_epoch()).count());
}

std::time_t now() { return std::time_t(milliseconds() / 1000); }
void setNow(std::time_t there) {
  moment = there;
  setAt = ticksBegun();
}

std::tm localTime(std::time_t moment) {
  std::tm result{};
  localtime_r(&moment, &result);
  return result;
}

}  // namespace stage
