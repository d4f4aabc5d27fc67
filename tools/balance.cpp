// build/balance --random N [FIRST]: fights N drawn battles on all cores and tells which went wrong.
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <iostream>
#include <thread>

#include "data/catalogue.h"
#include "pilot/drill.h"

namespace {

// The game is one, so each core plays in a process of its own.
int fightAtRandom(int count, int first) {
  const int cores = std::max(1u, std::thread::hardware_concurrency());
  for (int core = 0; core < cores; ++core) {
    if (fork()) continue;
    int wrong = 0;
    for (int i = first + core; i < first + count; i += cores) {
      pilot::Drill battle = pilot::drill(std::uint64_t(i));
      if (battle.fault.empty()) continue;
      ++wrong;
      std::cout << "battle " + std::to_string(i) + ":" + battle.who + ": " + battle.fault + "\n" << std::flush;
    }
    _exit(std::min(wrong, 100));
  }
  int wrong = 0;
  for (int status; wait(&status) > 0;) wrong += WIFEXITED(status) ? WEXITSTATUS(status) : 1;
  std::cout << count << " battles, " << wrong << " went wrong\n";
  return wrong != 0;
}

}  // namespace

int main(int count, char** words) {
  data::load();
  if (count > 2 && !std::strcmp(words[1], "--random"))
    return fightAtRandom(std::atoi(words[2]), count > 3 ? std::atoi(words[3]) : 1);
  std::cerr << "balance --random N [FIRST]\n";
  return 1;
}
