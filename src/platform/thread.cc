/*
 * Starts threads with all signals blocked, by changing the caller's mask for a moment.
 */
#include "platform/thread.h"

#include <signal.h>

#include <system_error>
#include <utility>

#include "platform/os_error.h"

namespace vlt {

std::thread StartThread(std::function<void()> work) {
  sigset_t all, before;
  sigfillset(&all);
  // A new thread inherits this mask, so it must be set before the thread exists.
  pthread_sigmask(SIG_SETMASK, &all, &before);
  struct Guard {  // without it, a failure would leave all signals blocked
    const sigset_t& mask;
    ~Guard() { pthread_sigmask(SIG_SETMASK, &mask, nullptr); }
  } guard{before};
  try {
    return std::thread(std::move(work));
  } catch (const std::system_error& refused) {
    FailOs(refused.code().value());
  }
}

}  // namespace vlt
