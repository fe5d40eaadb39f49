#include "platform/thread.h"

#include <signal.h>

#include <utility>

namespace vlt {

std::thread StartThread(std::function<void()> work) {
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  struct Guard {  // a thread that cannot be had must not leave the process deaf
    const sigset_t& mask;
    ~Guard() { pthread_sigmask(SIG_SETMASK, &mask, nullptr); }
  } guard{before};
  return std::thread(std::move(work));
}

}  // namespace vlt
