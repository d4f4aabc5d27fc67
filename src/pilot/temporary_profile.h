// A temporary folder for saves and options, so that a tool never touches the user's own:
//   static const pilot::TemporaryProfile profile;
#pragma once
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "stage/store.h"

namespace pilot {

class TemporaryProfile {
 public:
  TemporaryProfile() {
    if (!mkdtemp(folder)) {
      std::perror(folder);
      std::exit(1);
    }
    stage::storeFolder(folder);
  }
  ~TemporaryProfile() {
    stage::finishStores();
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
  }

 private:
  char folder[32] = "/tmp/valdrune4-tool-XXXXXX";
};

}  // namespace pilot
