#include "host/session.h"

#include <cstdlib>
#include <iostream>

#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/program/program_files.h"
#include "builtins/program/programs.h"
#include "channels/channels.h"
#include "core/command_mode.h"
#include "core/compiler.h"
#include "core/control.h"
#include "core/lexicon.h"
#include "core/source.h"
#include "core/statements.h"
#include "host/prompt.h"
#include "host/terminal/input_ring.h"
#include "host/terminal/terminal_functions.h"
#include "host/terminal_channel.h"
#include "keyed/driver/keyed.h"
#include "platform/folder.h"
#include "platform/ini_file.h"
#include "platform/os_error.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/whole_file.h"

namespace vlt {

// What the language asks of its host.
class Session::Port : public HostPort {
 public:
  explicit Port(Session& session) : session_(session) {}

  void BetweenStatements() override {
    Terminal& terminal = TerminalOf(session_.in_);
    terminal.FlushNowAndThen();
    session_.in_.channels->FlushNowAndThen();
    if (timers_ || attendsInput_) session_.wait_.Serve(0);
    if (InterruptPending()) {
      ClearInterrupt();
      session_.in_.interrupts = 1;
    }
    if (EndRequested() || terminal.IsGone()) {
      session_.in_.wantsExit = true;
      session_.in_.Request(kPendingStop);
    }
  }
  void Wait(int hundredths) override {
    TerminalOf(session_.in_).Flush();
    session_.wait_.Until([] { return InterruptPending() || EndRequested(); }, hundredths * 10);
  }
  void Log(std::string_view text) override {
    const Interpreter& in = session_.in_;
    session_.log_.Write(Clock(), in.level->program->name, in.CurrentLine(), text);
  }
  void PreInput(int code) override { TerminalOf(session_.in_).PutEvent(code); }
  int StartTimer(int milliseconds, std::function<void()> handler) override {
    ++timers_;
    return session_.wait_.Every(milliseconds, std::move(handler));
  }
  void StopTimer(int number) override {
    --timers_;
    session_.wait_.Forget(number);
  }
  void AttendInput(bool on) override { attendsInput_ = on; }
  void ReportError(int error) override { session_.ReportError(error); }
  void ShowError(const std::string& text) override { session_.ShowError(text); }
  const Step* Stopped(const Step* next) override { return session_.Stopped(next); }
  int RunCommand(const Command& command) override;
  void Start(const Restart& restart) override { session_.Start(restart); }
  bool ShowBox(const Box& box) override;
  void ListProgram(Cursor& c) override { session_.listing_.List(c); }
  void ShowPages(std::string_view lines) override { session_.listing_.ShowPages(lines); }
  void EditProgram(Cursor& c) override { session_.listing_.Edit(c); }
  void SearchProgram(Cursor& c) override { session_.listing_.Search(c); }

 private:
  Session& session_;
  int timers_ = 0;
  bool attendsInput_ = false;
};

// In a script it is only told; at a terminal Y or Enter agrees.
bool Session::Port::ShowBox(const Box& box) {
  Terminal& terminal = TerminalOf(session_.in_);
  if (terminal.kind() != Terminal::Kind::kText) {
    std::cerr << box.caption << " " << box.text << "\n";
    if (box.timeLimit > 0) Wait(box.timeLimit);
    return box.buttons != BoxButtons::kYesNo;
  }
  constexpr const char* kAnswers[] = {" (Enter)", " (Enter, or N for Cancel)", " (Y or N)"};
  session_.ShowError(box.caption + " " + box.text + kAnswers[static_cast<int>(box.buttons)]);
  std::optional<uint8_t> key = terminal.ReadKey(box.timeLimit);
  if (!key && box.timeLimit >= 0) return true;
  if (box.buttons == BoxButtons::kYesNo) return key && (*key == 'Y' || *key == 'y');
  return key && *key != 'N' && *key != 'n';
}

int Session::Port::RunCommand(const Command& command) {
  session_.in_.channels->Flush();  // the command may look at the files
  session_.terminal_.Suspend();
  int number = 0;
  try {
    if (command.waits)
      vlt::RunCommand(command.line, session_.wait_);
    else
      StartCommand(command.line);
  } catch (const OsError& e) {
    number = e.number;
  }
  session_.terminal_.Resume();
  return number;
}

Session::Session(const std::vector<std::string>& words, WaitPoint& wait, Terminal& terminal)
    : options_(ReadCommandLine(words)),
      wait_(wait),
      terminal_(terminal),
      prompt_(in_),
      listing_(in_) {
  in_.host = std::make_unique<Port>(*this);
  terminal_.ring().onInput = [this] { in_.objects->InputArrived(0); };
  in_.debugging = std::make_shared<Debugging>();
  in_.start = {.interpreter = ProgramPath(),
               .words = words,
               .program = options_.program,
               .arguments = options_.arguments,
               .settingsFile = FindSettingsFile(options_.settingsFile, ProgramPath()),
               .folder = CurrentFolder()};
  log_ = LogFile(IniFile(in_.start.settingsFile).Text("Config", "LogFile"));
  RegisterFunctions(in_);
  RegisterPrograms(in_);
  RegisterChannels(in_);
  RegisterKeyed(in_);
  SetTerminal(in_, std::make_unique<TerminalChannel>(in_, terminal_));
  RegisterTerminal(in_.handlers);
}

namespace {

// The file for the language that the environment names, else the English one.
std::string ReadLanguageFile(const std::string& name) {
  std::string language = EnvironmentValue("VLTLANG").value_or("");
  if (language.empty()) language = EnvironmentValue("LANG").value_or("");
  if (!language.empty() && language.find('/') == language.npos) {
    try {
      return ReadWholeFile(name + language);
    } catch (const ValueError&) {
    }
  }
  return ReadWholeFile(name + "en");
}

}  // namespace

bool Session::LoadLibrary() {
  std::string folder = FindLibraryFolder(in_.start.interpreter);
  try {
    in_.messages = Messages(ReadLanguageFile(folder + "/_mlfile."));
    in_.lexicon = std::make_shared<Lexicon>(ReadLanguageFile(folder + "/_lextbl."));
  } catch (const ValueError&) {
    std::cerr << "The library folder is missing or damaged: " << folder << "\n";
    return false;
  }
  in_.fileNames.libraryFolder = folder;
  return true;
}

// The program that prepares the terminal, which must be there, and "*start.up", which may be.
bool Session::RunLibraryPrograms() {
  constexpr const char* kTerminalProgram = "*dev/windows";
  bool exits = std::exchange(in_.wantsExit, false);
  std::optional<Error> failed = Protected(in_, [&] {
    ExecuteText(in_, "CALL " + QuoteBasicString(kTerminalProgram));
    if (!FindOnSearchPath(in_, "*start.up").empty()) ExecuteText(in_, "CALL \"*start.up\"");
  });
  in_.wantsExit |= exits;
  if (!failed) return true;
  std::cerr << "Error #100 - No driver for terminal type or library missing\n";
  return false;
}

std::optional<int> Session::Run() {
  if (!LoadLibrary()) return 1;
  CatchSignals();
  for (const StartOptions::Parameter& p : options_.parameters)
    SetParameter(in_, p.first, p.second, p.value);
  if (!options_.folder.empty()) ChangeFolder(options_.folder);
  if (!RunLibraryPrograms()) return 1;

  if (!options_.program.empty()) {
    in_.wantsExit = true;
    ExecuteCommand(in_, "RUN " + QuoteBasicString(options_.program));
  } else {
    RunPrompt();
  }
  in_.objects->End();
  in_.channels->CloseAll();
  EndRedirection(in_);
  terminal_.Flush();
  if (restart_) return std::nullopt;
  return in_.exitCode;
}

Session::Kept Session::WhatIsKept() const {
  return {in_.parameters, in_.memory.limit, restart_->program};
}

void Session::TakeOver(const Kept& kept) {
  in_.parameters = kept.parameters;
  in_.memory.limit = kept.memoryLimit;
  options_.parameters.clear();
  options_.folder.clear();
  options_.program = in_.start.program = kept.program;
}

void Session::Start(const HostPort::Restart& restart) {
  if (restart.kilobytes) in_.memory.limit = int64_t{restart.kilobytes} * 1024;
  if (restart.whole) {
    restart_ = restart;
    in_.wantsExit = true;
    return;
  }
  EndProgram(in_);
  ClearVariables(in_);
  in_.level->program->Replace({});
  if (!restart.program.empty()) {
    std::string command = "RUN " + QuoteBasicString(restart.program);
    TerminalOf(in_).TypeAhead({command, 0});
  }
}

void Session::RunPrompt() {
  while (!in_.wantsExit) {
    std::optional<std::string> command = prompt_.Read();
    if (!command) return;
    ExecuteCommand(in_, *command);
    in_.executedLines.clear();
    // Lines that were edited away may still be where a loop goes back to, or RETRY.
    if (in_.level->frames.empty() && !in_.level->caller && !in_.level->errors.retry)
      in_.level->program->ForgetRetiredLines();
  }
}

// A function, trigger or event stands still while the statement that needs it waits: the prompt comes
// here, and RUN or a step goes on.
const Step* Session::Stopped(const Step* next) {
  if (std::string line = ShownLine(in_, *next->line); !line.empty()) ShowError(line);
  if (!in_.nestedRuns) return nullptr;
  while (!in_.wantsExit) {
    std::optional<std::string> command = prompt_.Read();
    if (!command) break;
    if (PrepareSteps(in_, *command) || EqualCaseBlind(*command, "RUN"))
      return std::exchange(in_.level->continueStep, nullptr);
    ExecuteCommand(in_, *command);
  }
  return nullptr;
}

void Session::ShowError(const std::string& text) {
  TerminalOf(in_).Write(text);
  TerminalOf(in_).Mnemonic(MnemonicCode("LF"));
}

void Session::ReportError(int error) {
  std::string line;
  if (in_.IsRunningProgram()) line = ShownLine(in_, *in_.step->line);
  if (!in_.wantsExit) {
    if (!line.empty()) ShowError(line);
    if (error) ShowError(ErrorText(in_, error));
    return;
  }
  terminal_.Suspend();  // the message belongs below the last picture
  std::cerr << ErrorText(in_, error) << " (error " << error << ") in " << in_.level->program->name
            << "\n"
            << line << "\n";
  in_.exitCode = 1;
}

}  // namespace vlt
