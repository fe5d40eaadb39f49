// What the host keeps for an interpreter.
#pragma once

#include <memory>

#include "host/terminal/terminal.h"
#include "platform/wait.h"

namespace vlt {

struct HostState {
  WaitPoint wait;                      // the one place where this interpreter sleeps
  std::unique_ptr<Terminal> terminal;  // channel 0
};

}  // namespace vlt
