#include "stage/clock.h"

namespace stage {

static std::time_t fixed = 0;

std::time_t now() { return fixed ? fixed : std::time(nullptr); }

void setNow(std::time_t moment) { fixed = moment; }

std::tm localTime() {
  std::time_t moment = now();
  std::tm result{};
  localtime_r(&moment, &result);
  return result;
}

}  // namespace stage
