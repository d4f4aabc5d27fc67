// Starts this very program once more, to play a part of its own in a test.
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

// What the other process does, told beside the test that starts it: true if all went well.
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

// The game goes on until the other process has done something, for ten seconds at most.
inline bool tickUntil(const std::function<bool()>& happened) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
  while (!happened() && std::chrono::steady_clock::now() < end) {
    stage::tick();
    usleep(300);
  }
  return happened();
}
