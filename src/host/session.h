// An interpreter with its terminal: start-up, the prompt and error messages.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "core/interpreter.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "host/debug_link.h"
#include "host/debugger/debugger.h"
#include "host/log_file.h"
#include "host/named_settings.h"
#include "host/program_listing.h"
#include "host/prompt.h"
#include "host/slip_reports.h"
#include "host/start.h"
#include "host/system_commands.h"
#include "platform/ini_file.h"
#include "platform/wait.h"
#include "terminal/terminal.h"

namespace vlt {

class DebuggerAtClient;
class WindowHost;

// Registers all modules in the tables of an interpreter.
void RegisterModules(Interpreter& in);

class Session {
 public:
  Session(const StartOptions& options, WaitPoint& wait, Terminal& terminal);
  ~Session();

  // For code that runs the interpreter itself: Begin prepares it for commands, or returns false
  // after writing the reason to standard error. End follows the last command.
  bool Begin();
  void End();
  Interpreter& interpreter() { return in_; }
  Debugger& debugger() { return debugger_; }

  // Runs until the interpreter ends. Returns the exit code, or nothing if it has to be restarted.
  std::optional<int> Run();

  // START in the library's start-up program restarts the interpreter, but only once.
  enum class StartUp { kFirst, kAgain, kOver };

  // State that outlives a restart: the next session takes it over.
  struct RestartState {
    Parameters parameters;
    int64_t memoryLimit;
    int lineStep;
    std::string program;
    Debugger::RestartState debugger;
    bool isRestarted;
    StartUp startUp;
  };
  RestartState StateForRestart() const;
  void RestoreState(const RestartState& kept);

 private:
  class Port;

  bool LoadLibrary();
  bool RunLibraryPrograms();
  void Start(const HostPort::Restart& restart);
  void StartUpAgain(const HostPort::Restart& restart);
  void ReadSettings();
  void NameTerminal(Channel& terminal);
  bool Ends() const { return restart_ || in_.parameters[param::kEndsInsteadOfPrompt]; }
  void RunPrompt(const InnerPrompt* inner = nullptr);
  void PromptComes();  // also when an error is reported
  void RunTyped(std::string line);
  void TellOfSlips();
  std::string ShownStop();
  bool Stopped(bool byInterrupt);
  std::optional<std::string> ReadCommand();
  void ShowLine(std::string_view text, bool inErrorColour = false);
  void TellBelow(const std::vector<std::string>& lines);
  void Complain(const std::vector<std::string>& lines);
  void LogEnd(const std::vector<std::string>& message);
  void ReportError(int error);
  void ReportFailedCall(int error);

  StartOptions options_;
  std::optional<HostPort::Restart> restart_;
  bool isRestarted_ = false;  // by a program or at the prompt, to which it returns
  StartUp startUp_ = StartUp::kFirst;
  std::optional<Debugger::RestartState> debuggerBefore_;
  bool wasInterrupted_ = false;  // the program that is stopped now
  std::string stoppedIn_;        // name of the called program; empty for the main one
  IniFile settings_;
  WaitPoint& wait_;
  Terminal& terminal_;
  Interpreter in_;
  Prompt prompt_;
  LintReports slips_;
  ProgramListing listing_;
  SystemCommands commands_;
  LogFile log_;
  Debugger debugger_;
  NamedSettings namedSettings_;
  std::unique_ptr<WindowHost> window_;  // null if the terminal isn't a window
  std::unique_ptr<DebuggerAtClient> clientDebugger_;
  std::unique_ptr<DebugLink> debugLink_;
  // Destroyed first. The terminal outlives the session and uses this to check whether its pages
  // still exist.
  std::shared_ptr<const bool> lives_ = std::make_shared<bool>(true);
};

}  // namespace vlt
