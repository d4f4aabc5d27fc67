// Tests have a profile and channels of their own, so that nobody's saves and medals are touched. Programs that a test
// starts share them.
#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "another_process.h"

namespace {

const struct Profile {
  char folder[32] = "/tmp/valdrune4-tests-XXXXXX";
  bool own = !getenv("VALDRUNE_TESTS") && mkdtemp(folder);
  Profile() {
    if (!own) return;
    for (auto* name : {"HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR", "VALDRUNE_TESTS"}) setenv(name, folder, 1);
  }
  ~Profile() {
    std::error_code ignored;
    if (own) std::filesystem::remove_all(folder, ignored);
  }
} profile;

}  // namespace

int main(int count, char** words) {
  if (count == 3 && words[1] == AnotherProcess::PLAY) {
    const auto part = Part::all().find(words[2]);
    return part != Part::all().end() && part->second() ? 0 : 1;
  }
  testing::InitGoogleTest(&count, words);
  return RUN_ALL_TESTS();
}
