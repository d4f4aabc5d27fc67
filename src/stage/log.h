// The game's log: lines go to standard error and to onLog()'s listener. Never log what players type or own.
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

// `listener` gets every line, on the thread that logs it (tests, wrapper); an empty function ends that.
void onLog(std::function<void(const std::string&)> listener);
// `writer` gets the lines in place of standard error, and logCount() leaves them out (tests that provoke complaints);
// an empty function ends that.
void divertLog(std::function<void(const std::string&)> writer);
// How many lines were logged since the start: a test that expects a clean run compares it.
int logCount();

}  // namespace stage
