// Work done by a second, real process while the test waits.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <exception>

namespace vlt {

// What the work answers, or minus the signal that ended it. Files that the test has open stay the
// test's: the work opens its own.
template <typename Work>
int InOtherProcess(Work work) {
  pid_t child = fork();
  if (child == 0) {
    int answer = 255;
    try {
      answer = work();
    } catch (const std::exception& e) {
      std::fprintf(stderr, "%s in another process\n", e.what());
    } catch (...) {
    }
    _exit(answer);
  }
  int status = 0;
  waitpid(child, &status, 0);
  return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
}

}  // namespace vlt
