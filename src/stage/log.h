// The game's log: one line each, to standard error and kept for tests. Nothing that players type or own goes in here.
#pragma once
#include <functional>
#include <sstream>
#include <string>

namespace stage {

void logLine(const std::string& line);

template <class... Parts>
void log(const Parts&... parts) {
  std::ostringstream line;
  (line << ... << parts);
  logLine(line.str());
}

// Tests and the shell's wrapper channel listen in; an empty function stops it.
void onLog(std::function<void(const std::string&)> listener);
// How many lines were logged since the start: a test that expects a clean run compares it.
int logCount();

}  // namespace stage
