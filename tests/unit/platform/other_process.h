// Runs work in a second, real process.
#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <exception>

#include "base/error.h"

namespace vlt {

// Waits for the work and returns its result, or minus the signal that ended it. The work must open
// its own files, and not use those that the test has open.
template <typename Work>
int InOtherProcess(Work work) {
  pid_t child = fork();
  if (child == 0) {
    int answer = 255;
    try {
      answer = work();
    } catch (const ValueError& e) {
      std::fprintf(stderr, "error %d in another process\n", static_cast<int>(e.error));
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

// A process that runs in parallel to the test. It inherits none of the files that the test has
// open, and can stop itself (StopAtStep).
class OtherProcess {
 public:
  template <typename Work>
  explicit OtherProcess(Work work) {
    process_ = fork();
    if (process_ != 0) return;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    close_range(3, ~0u, 0);
    int answer = 255;
    try {
      work();
      answer = testing::Test::HasFailure();
    } catch (const ValueError& e) {
      std::fprintf(stderr, "error %d in another process\n", static_cast<int>(e.error));
    } catch (const std::exception& e) {
      std::fprintf(stderr, "%s in another process\n", e.what());
    } catch (...) {
    }
    _exit(answer);
  }
  ~OtherProcess() { Kill(); }
  OtherProcess(const OtherProcess&) = delete;

  // Waits until the process stops itself or ends. Returns true if it has stopped.
  bool Stops() {
    if (!hasEnded_ && waitpid(process_, &status_, WUNTRACED) == process_)
      hasEnded_ = !WIFSTOPPED(status_);
    return !hasEnded_;
  }
  void GoOn() {
    if (!hasEnded_) kill(process_, SIGCONT);
  }
  // Kills the process. It must not have reported a failure before.
  void Kill() {
    if (hasEnded_) return;
    kill(process_, SIGKILL);
    while (Stops()) continue;
    EXPECT_TRUE(WIFSIGNALED(status_) || status_ == 0) << "ended with " << WEXITSTATUS(status_);
  }
  void End() {
    GoOn();
    while (Stops()) GoOn();
    EXPECT_EQ(status_, 0);
  }

 private:
  pid_t process_;
  int status_ = 0;
  bool hasEnded_ = false;
};

}  // namespace vlt
