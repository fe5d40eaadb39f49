// The interpreter as a program of its own: vltwin.
#include <functional>
#include <iostream>
#include <stdexcept>
#include <thread>

#include "builtins/commands/command_entry.h"
#include "host/remote/client.h"
#include "host/remote/partners.h"
#include "host/remote/remote_terminal.h"
#include "host/service.h"
#include "host/session.h"
#include "host/window_terminal.h"
#include "platform/large_memory.h"
#include "platform/library.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/standard_streams.h"
#include "window/window_wait.h"

// The running interpreter, for code that its program has loaded (LIBRARY) and that sends commands
// back.
static vlt::Interpreter* running = nullptr;
static const std::thread::id runningThread = std::this_thread::get_id();

extern "C" __attribute__((visibility("default"))) int VltCommand(VltBlock* block) {
  if (!block) return 0;
  return vlt::Guarded(block, [block] {
    if (!running) throw vlt::CommandFailure{"<Nothing runs>"};
    if (std::this_thread::get_id() != runningThread)
      throw vlt::CommandFailure{"<Commands come from one thread>"};
    return vlt::CarryOutInside(*running, *block);
  });
}

static int Run(const vlt::StartOptions& options, vlt::WaitPoint& wait,
               std::unique_ptr<vlt::Terminal> terminal) {
  auto session = std::make_unique<vlt::Session>(options, wait, *terminal);
  running = &session->interpreter();
  for (;;) {
    if (std::optional<int> code = session->Run()) return *code;
    vlt::Session::RestartState kept = session->StateForRestart();
    running = nullptr;
    session.reset();  // the terminal must belong to one session at a time
    session = std::make_unique<vlt::Session>(options, wait, *terminal);
    running = &session->interpreter();
    session->RestoreState(kept);
  }
}

using OpenTerminal = std::function<std::unique_ptr<vlt::Terminal>()>;
using Work = std::function<int(vlt::WaitPoint& wait, const OpenTerminal& open)>;

static int InWindow(const vlt::StartOptions& options, const Work& work) {
  std::string reason;
  vlt::ui::System* system = vlt::LoadWindowSystem(reason);
  if (!system) {
    std::cerr << "No window: " << reason << "\n";
    return 1;
  }
  int status;
  {
    vlt::WindowWait wait(*system);
    status = work(wait, [&] { return vlt::OpenWindowTerminal(wait, *system, options); });
  }
  vlt::EndAsRequested();
  vlt::EndBeforeLibraries(status);
}

static int OnStandardStreams(const vlt::StartOptions&, const Work& work) {
  vlt::WaitPoint wait;
  return work(wait, [&] { return vlt::Terminal::OpenStandard(wait); });
}

static int RunService(std::vector<std::string> words) {
  if (!vlt::BeginService(words)) return 1;
  vlt::StartOptions options = vlt::ReadCommandLine(words);
  options.isService = true;
  vlt::WaitPoint wait;
  return Run(options, wait, vlt::Terminal::OpenHidden(wait, true));
}

static int Run(std::vector<std::string> words) {
  const std::string where = vlt::EnvironmentValue("VLTTERM").value_or("");
  const bool isShownElsewhere = where == "remote";
  // Programs that are started from here have their own standard streams, where no client answers
  // requests.
  if (isShownElsewhere) vlt::ForgetEnvironmentValue("VLTTERM");
  if (!isShownElsewhere && vlt::EnvironmentValue(vlt::kAsksForPassword))
    return InWindow({}, [&](vlt::WaitPoint&, const OpenTerminal& open) {
      return vlt::AskForPassword(words.empty() ? "" : words[0], *open());
    });
  switch (vlt::TakeServiceRequest(words)) {
    case vlt::ServiceRequest::kInstall:
      return vlt::InstallService(words);
    case vlt::ServiceRequest::kRemove:
      return vlt::RemoveService(words);
    case vlt::ServiceRequest::kRun:
      return RunService(words);
    case vlt::ServiceRequest::kNone:
      break;
  }
  std::optional<vlt::RemoteProgram> remote;
  try {
    if (!isShownElsewhere) remote = vlt::FindRemoteProgram(words);
  } catch (const vlt::ValueError&) {
    std::cerr << "Write a program on another machine as ssh://[USER@]HOST[:PORT]/PROGRAM\n";
    return 1;
  }
  // All windows show the name of that machine, including those of commands that the program runs
  // here.
  if (remote) vlt::SetEnvironmentValue("VLTTITLE", remote->host);
  const vlt::StartOptions options = vlt::ReadCommandLine(remote ? remote->ownWords : words);
  if (!options.partners.empty()) return vlt::ServePartners(options);
  if (isShownElsewhere) {
    vlt::WaitPoint wait;
    return Run(options, wait, vlt::OpenRemoteTerminal(wait, vlt::TakeStandardStreams()));
  }
  const auto inTerminal = where == "window" ? InWindow : OnStandardStreams;
  return inTerminal(options, [&](vlt::WaitPoint& wait, const OpenTerminal& open) {
    return remote ? vlt::ShowRemoteProgram(*remote, options, wait, open)
                  : Run(options, wait, open());
  });
}

int main(int argc, char** argv) {
  vlt::KeepFreedMemory();
  try {
    std::vector<std::string> words(argv + 1, argv + argc);
    for (std::string& word : words) word = vlt::NameFromNative(word);
    if (words.size() == 1 && vlt::AsksForHelp(words[0])) {
      std::cout << vlt::HelpText();
      return 0;
    }
    const int status = Run(words);
    vlt::EndAsRequested();
    return status;
  } catch (const vlt::OsError& error) {
    // For example, if the current folder has been deleted.
    std::cerr << "vltwin cannot run here: " << vlt::OsErrorText(error.number) << "\n";
    return 1;
  } catch (const vlt::ValueError& error) {
    std::cerr << "vltwin ended with error " << static_cast<int>(error.error) << "\n";
    return 1;
  } catch (const std::runtime_error& fault) {
    std::cerr << fault.what() << "\n";
    return 1;
  }
}
