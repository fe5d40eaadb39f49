#include "platform/write_fault.h"

#include <signal.h>
#include <unistd.h>

#include <cstdlib>

namespace vlt {
namespace {

struct Fault {
  int64_t changesLeft = 0;
  bool torn = false;
};

Fault FromEnvironment() {
  const char* text = std::getenv("VLT_KILL_AT_WRITE");
  int64_t n = text ? std::atoll(text) : 0;
  return {n < 0 ? -n : n, n < 0};
}

// The one thing here that outlives an interpreter: a kill belongs to the process.
Fault& TheFault() {
  static Fault fault = FromEnvironment();
  return fault;
}

}  // namespace

void KillAtWrite(int64_t n, bool torn) {
  TheFault() = {n, torn};
}

bool ChangeIsTorn() {
  Fault& fault = TheFault();
  if (fault.changesLeft == 0 || --fault.changesLeft > 0) return false;
  if (!fault.torn) DieNow();
  return true;
}

void DieNow() {
  kill(getpid(), SIGKILL);
  for (;;) pause();
}

}  // namespace vlt
