// Runs commands of the operating system, where the person sits and so that he sees what they write.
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

  // The system's error number, or 0.
  int Run(const HostPort::Command& command);

  std::function<int()> clicks;  // of people in the window so far: one leaves a command that runs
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
