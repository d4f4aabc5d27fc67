// For tests with two processes: starts this program a second time to play a part.
#pragma once
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <functional>
#include <map>
#include <string>

#include "stage/stage.h"

// A part that another process can play, defined beside the test that starts it. It returns whether all went well.
struct Part {
  Part(const std::string& name, std::function<bool()> play) { all()[name] = std::move(play); }
  static std::map<std::string, std::function<bool()>>& all() {
    static std::map<std::string, std::function<bool()>> parts;
    return parts;
  }
};

class AnotherProcess {
 public:
  static constexpr std::string_view PLAY = "--play";
  explicit AnotherProcess(std::string part) {
    std::string program = "/proc/self/exe", play(PLAY);
    char* words[] = {program.data(), play.data(), part.data(), nullptr};
    if (posix_spawn(&id, program.c_str(), nullptr, nullptr, words, environ)) id = 0;
  }
  ~AnotherProcess() { kill(); }
  void kill() {
    if (id > 0) {
      ::kill(id, SIGKILL);
      waitpid(id, nullptr, 0);
    }
    id = 0;
  }
  bool endedWell() {
    int status = 1;
    if (id > 0) waitpid(id, &status, 0);
    id = 0;
    return status == 0;
  }

 private:
  pid_t id = 0;
};

// Ticks until something has happened, for ten seconds at most.
inline bool tickUntil(const std::function<bool()>& happened) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
  while (!happened() && std::chrono::steady_clock::now() < end) {
    stage::tick();
    usleep(300);
  }
  return happened();
}
