/*
 * Sends each line to standard error or the diverted writer, then to the listener. One mutex guards
 * both functions and keeps the output in order.
 */
#include "stage/log.h"

#include <atomic>
#include <cstdio>
#include <mutex>

namespace stage {
namespace {
std::atomic<int> lines{0};
std::function<void(const std::string&)> heard, diverted;
std::mutex lock;
}  // namespace

void logLine(const std::string& line) {
  std::function<void(const std::string&)> listener;
  {
    std::lock_guard guard(lock);
    if (diverted) {
      diverted(line);
    } else {
      ++lines;
      std::fprintf(stderr, "%s\n", line.c_str());
    }
    // Copied so that it runs after the lock is released, and may itself log or call onLog().
    listener = heard;
  }
  if (listener) listener(line);
}

void onLog(std::function<void(const std::string&)> listener) {
  std::lock_guard guard(lock);
  heard = std::move(listener);
}

void divertLog(std::function<void(const std::string&)> writer) {
  std::lock_guard guard(lock);
  diverted = std::move(writer);
}

int logCount() { return lines; }

}  // namespace stage
