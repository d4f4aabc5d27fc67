// Starts this very program once more, to play a part of its own: a test whose name begins with DISABLED_.
#pragma once
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>

#include <string>

class AnotherProcess {
 public:
  explicit AnotherProcess(const std::string& part) {
    std::string filter = "--gtest_filter=" + part, all = "--gtest_also_run_disabled_tests", brief = "--gtest_brief=1";
    std::string program = "/proc/self/exe";
    char* words[] = {program.data(), filter.data(), all.data(), brief.data(), nullptr};
    if (posix_spawn(&id, program.c_str(), nullptr, nullptr, words, environ)) id = 0;
  }
  ~AnotherProcess() { kill(); }
  void kill() {
    if (id > 0) ::kill(id, SIGKILL), waitpid(id, nullptr, 0);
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
