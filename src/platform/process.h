// Other programs, and what the system knows about this one.
// Texts are the program's bytes; a refusal is an OsError (os_error.h).
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

class WaitPoint;

// The user's shell (SHELL, else /bin/sh) runs the command line; an empty one is the shell itself.
// Other events are served while it runs, and Ctrl+C is meant for it alone. The answer is its exit
// code, or 128 and the signal that ended it. A command that doesn't exist is kOsNotFound.
struct CommandUse {
  // For who has no terminal to give: it reads nothing, and what it writes comes here.
  std::function<void(std::string_view)> onOutput;
  // As soon as this is true the command goes on alone, and the answer is 0.
  std::function<bool()> isLeft;
  int process = 0;  // its number, once it runs
};
int RunCommand(std::string_view line, WaitPoint& wait, CommandUse& use);
inline int RunCommand(std::string_view line, WaitPoint& wait) {
  CommandUse use;
  return RunCommand(line, wait, use);
}

// The same without waiting, cut off from the terminal; the number of the new process.
int StartCommand(std::string_view line);

// Another program with its words, in the system's own bytes, found as a shell finds it. Ctrl+C and Ctrl+Z are
// meant for this process alone. Its standard streams are these descriptors, or ours where one is -1.
int StartProgram(const std::vector<std::string>& words, int input, int output, int errors = -1);
// A copy of this process; there the answer is 0. It must have no other threads. Ctrl+C is not meant for the copy.
int StartTwin();
// What RunCommand would answer, once the program has ended; waits for that. After so many milliseconds the program is
// asked to end.
int EndOfProgram(int process, int patience = -1);
bool HasEnded(int process);
void AskToEnd(int process);

// A program beside this one with its words, in the system's own bytes, cut off from the terminal. It goes on when whoever has started it forgets it.
class StartedProgram {
 public:
  explicit StartedProgram(const std::vector<std::string>& words);  // OsError
  ~StartedProgram();
  StartedProgram(const StartedProgram&) = delete;

  int Descriptor() const { return descriptor_; }  // can be read once it has ended
  void End();

 private:
  int process_ = 0, descriptor_ = -1;
};

bool IsProgramFile(std::string_view name);  // that may be started
// Opens a file or address as the desktop does by a double click. OsError where there is no desktop.
void OpenByDesktop(std::string_view fileOrAddress);

int ProcessId();
int64_t ProcessSize();      // the bytes of memory that it has now
std::string ProgramPath();  // of this interpreter
std::string HostName();
std::string LoginName();  // of the user that the process runs as, never what the environment claims
std::string HomeOf(const std::string& user);  // empty: there is no such user

std::vector<std::string> Environment();  // as name=value
std::optional<std::string> EnvironmentValue(std::string_view name);
void SetEnvironmentValue(std::string_view name, std::string_view value);
void ForgetEnvironmentValue(std::string_view name);

}  // namespace vlt
