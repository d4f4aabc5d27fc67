// build/pilot [--profile DIR] SCRIPT: plays the game without a window. "-" reads the script from standard input.
// The commands stand in src/pilot/pilot.h. Ends with status 1 and a line that says what is wrong.
#include "pilot/pilot.h"

#include <cstring>
#include <fstream>
#include <iostream>

#include "pilot/temporary_profile.h"
#include "shell/main.h"
#include "stage/picture.h"
#include "stage/store.h"

int main(int count, char** words) {
  std::string script, profile;
  for (int i = 1; i < count; ++i) {
    if (!std::strcmp(words[i], "--profile") && i + 1 < count) profile = words[++i];
    else script = words[i];
  }
  if (script.empty()) {
    std::cerr << "pilot [--profile DIR] SCRIPT\n";
    return 1;
  }
  if (!profile.empty()) stage::storeFolder(profile);
  else static const pilot::TemporaryProfile passing;
  Main::start();
  Main::initMore();
  pilot::Pilot player;
  std::ifstream file(script);
  bool good = script == "-" ? player.run(std::cin) : file ? player.run(file) : player.fail("can't read " + script);
  if (!good) std::cerr << player.error << std::endl;
  stage::stopDrawing();
  stage::finishStores();
  return good ? 0 : 1;
}
