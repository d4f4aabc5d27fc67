// For tests that provoke complaints: while this lives, the log is kept here instead of being printed. Every other line
// that is logged during a test fails it (main.cpp).
#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <vector>

#include "stage/log.h"

class Complaints {
 public:
  Complaints() {
    stage::divertLog([this](const std::string& line) { lines.push_back(line); });
  }
  ~Complaints() {
    stage::divertLog({});
    for (const std::string& line : lines) stage::log(line);  // nobody expected them
  }
  // What was logged until now: one line for each of these beginnings, in any order, since some come from other threads.
  void expect(std::vector<std::string> beginnings) {
    std::sort(lines.begin(), lines.end());
    std::sort(beginnings.begin(), beginnings.end());
    for (std::size_t i = 0; i < std::min(lines.size(), beginnings.size()); ++i)
      if (lines[i].starts_with(beginnings[i])) beginnings[i] = lines[i];
    EXPECT_EQ(lines, beginnings);
    lines.clear();
  }

 private:
  std::vector<std::string> lines;
};
