#include "host/system_commands.h"

#include <algorithm>

#include "base/encoding.h"
#include "builtins/program/program_files.h"
#include "core/interpreter.h"
#include "core/parameter_names.h"
#include "host/remote/remote_terminal.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/signals.h"

namespace vlt {
namespace {

// Returns the path of a document, which the desktop opens with the program for it; it may be in
// quotes. Returns an empty string for any other command.
std::string DocumentIn(std::string_view line) {
  if (line.size() > 1 && line.starts_with('"') && line.find('"', 1) == line.size() - 1)
    line = line.substr(1, line.size() - 2);
  std::optional<FileInfo> file;
  try {
    file = FindFile(line);
  } catch (const OsError&) {  // the name is too long for a file
  }
  if (!file || file->kind != FileKind::kFile) return {};
  std::string path = RealPath(line);
  return IsProgramFile(path) ? std::string() : path;
}

}  // namespace

int SystemCommands::Run(const HostPort::Command& command) {
  if (RunCommandOnClient(in_, command)) return 0;
  in_.channels->Flush();                    // the command may read the files
  const bool isOurs = terminal_.Suspend();  // false while another command uses the terminal
  startError = startedProcess = 0;
  try {
    RunHere(command);
  } catch (const OsError& e) {
    startError = e.number;
  }
  in_.Request(0);  // so that an interrupt that ended the wait is handled before the next statement
  if (isOurs) terminal_.Resume();
  return static_cast<int>(startError);
}

void SystemCommands::RunHere(const HostPort::Command& command) {
  const std::string& line = command.line;
  const Terminal::Kind kind = terminal_.kind();
  if (const std::string document = DocumentIn(line); !document.empty())
    OpenByDesktop(document);
  else if (kind == Terminal::Kind::kWindow && line.empty())
    StartedProgram shell({"x-terminal-emulator"});
  else if (!command.waits)
    startedProcess = StartCommand(line);
  else if (kind == Terminal::Kind::kWindow)
    RunInWindow(line);
  else if (kind == Terminal::Kind::kRemote)
    RunForClient(line);
  else
    RunAtTty(line);
}

void SystemCommands::RunAtTty(std::string_view line) {
  CommandUse use{.isLeft = EndRequested};  // an interrupt only applies to the command
  RunCommand(line, wait_, use);
  startedProcess = use.process;
}

void SystemCommands::RunInWindow(std::string_view line) {
  RunPrinting(line, [this](const std::string& text) {
    for (std::string_view rest = text; !rest.empty();) {
      const size_t end = std::min(rest.find('\n'), rest.size());
      terminal_.Write(rest.substr(0, end));
      if (end < rest.size()) terminal_.Mnemonic(MnemonicCode("LF"));
      rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    terminal_.Flush();
  });
}

void SystemCommands::RunForClient(std::string_view line) {
  RunPrinting(line, [this](std::string text) {
    std::erase(text, kEscape);
    terminal_.Write(text);
  });
}

// There is no tty for the command, so its output is printed here. It arrives in pieces, which may
// split a character.
void SystemCommands::RunPrinting(std::string_view line,
                                 const std::function<void(std::string)>& print) {
  const int clicksBefore = clicks ? clicks() : 0;
  Utf8Pieces pieces;
  CommandUse use;
  use.onOutput = [&](std::string_view bytes) { print(pieces.Take(bytes)); };
  use.isLeft = [&] {
    if (SignalPending()) return true;
    return clicks && !in_.parameters[param::kClicksLeaveCommandsAlone] && clicks() != clicksBefore;
  };
  RunCommand(line, wait_, use);
  startedProcess = use.process;
  print(pieces.TakeRest());
}

}  // namespace vlt
