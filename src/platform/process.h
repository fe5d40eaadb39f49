// Starts other programs, and returns facts about this process.
// Strings are in the form of programs (path.h). Functions throw OsError (os_error.h) if the system
// refuses something.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

class WaitPoint;

// Runs a command line in the user's shell (SHELL, or else /bin/sh); an empty one starts the shell
// itself. Other events are served while it runs, and Ctrl+C is meant only for the command. Returns
// its exit code, or 128 plus the signal that ended it. Throws kOsNotFound if the command doesn't exist.
struct CommandUse {
  // For callers without a terminal: the command reads nothing, and its output comes here. Ctrl+C is
  // then meant for this process, too.
  std::function<void(std::string_view)> onOutput;
  // As soon as this returns true, the command continues alone, and RunCommand returns 0.
  std::function<bool()> isLeft;
  int process = 0;  // process id, once the command runs
};
int RunCommand(std::string_view line, WaitPoint& wait, CommandUse& use);
inline int RunCommand(std::string_view line, WaitPoint& wait) {
  CommandUse use;
  return RunCommand(line, wait, use);
}

// Starts a command without waiting for it, detached from the terminal. Returns its process id.
int StartCommand(std::string_view line);

// Starts another program with its arguments, in the system's form, and finds it as a shell does.
// Ctrl+C and Ctrl+Z are meant only for this process. The standard streams of the program are these
// descriptors, or ours if one is -1.
int StartProgram(const std::vector<std::string>& words, int input, int output, int errors = -1);
// Forks this process, and returns 0 in the copy. Ctrl+C isn't meant for the copy.
// Requires: no other threads.
int ForkProcess();
// Waits for the end of a program, and returns the same as RunCommand. After `patience`
// milliseconds, the program is asked to end (-1: never).
int EndOfProgram(int process, int patience = -1);
bool HasEnded(int process);
void AskToEnd(int process);

// A program with its arguments, in the system's form, detached from the terminal. It continues when
// this object is destroyed.
class StartedProgram {
 public:
  explicit StartedProgram(const std::vector<std::string>& words);  // throws OsError
  ~StartedProgram();
  StartedProgram(const StartedProgram&) = delete;

  int Descriptor() const { return descriptor_; }  // can be read once the program has ended
  void End();

 private:
  int process_ = 0, descriptor_ = -1;
};

bool IsProgramFile(std::string_view name);  // that may be executed
// Opens a file or address as the desktop does after a double click. Throws OsError if there is no desktop.
void OpenByDesktop(std::string_view fileOrAddress);

int ProcessId();
int64_t ProcessSize();      // bytes of memory that this process uses now
std::string ProgramPath();  // of this interpreter
std::string HostName();
std::string LoginName();  // the user that runs this process, whatever the environment claims
std::string HomeOf(const std::string& user);  // empty if there is no such user

std::vector<std::string> Environment();  // as name=value
std::optional<std::string> EnvironmentValue(std::string_view name);
void SetEnvironmentValue(std::string_view name, std::string_view value);
void ForgetEnvironmentValue(std::string_view name);

}  // namespace vlt
