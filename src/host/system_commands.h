// Runs commands of the operating system on the user's machine, and shows their output.
#pragma once

#include <cstdint>
#include <functional>
#include <string_view>

#include "core/ports.h"
#include "platform/wait.h"
#include "terminal/terminal.h"

namespace vlt {

class SystemCommands {
 public:
  SystemCommands(Interpreter& in, WaitPoint& wait, Terminal& terminal)
      : in_(in), wait_(wait), terminal_(terminal) {}

  // Returns the system's error number, or 0.
  int Run(const HostPort::Command& command);

  // Number of the user's clicks in the window so far; a click stops waiting for a command.
  std::function<int()> clicks;
  int64_t startError = 0, startedProcess = 0;  // of the last command, for SYSTEM_INFO

 private:
  void RunHere(const HostPort::Command& command);
  void RunInWindow(std::string_view line);
  void RunForClient(std::string_view line);
  void RunAtTty(std::string_view line);
  void RunPrinting(std::string_view line, const std::function<void(std::string)>& print);

  Interpreter& in_;
  WaitPoint& wait_;
  Terminal& terminal_;
};

}  // namespace vlt
