// The interpreter as a program of its own.
#include <functional>
#include <iostream>

#include "host/remote/client.h"
#include "host/remote/partners.h"
#include "host/remote/remote_terminal.h"
#include "host/session.h"
#include "host/window/window_terminal.h"
#include "host/window/window_wait.h"
#include "platform/os_error.h"
#include "platform/process.h"
#include "platform/signals.h"
#include "platform/standard_streams.h"

static int Run(const std::vector<std::string>& words, vlt::WaitPoint& wait,
               std::unique_ptr<vlt::Terminal> terminal) {
  auto session = std::make_unique<vlt::Session>(words, wait, *terminal);
  for (;;) {
    if (std::optional<int> code = session->Run()) return *code;
    vlt::Session::Kept kept = session->WhatIsKept();
    session = std::make_unique<vlt::Session>(words, wait, *terminal);
    session->TakeOver(kept);
  }
}

using OpenTerminal = std::function<std::unique_ptr<vlt::Terminal>()>;
using Work = std::function<int(vlt::WaitPoint& wait, const OpenTerminal& open)>;

static int InWindow(const Work& work) {
  std::string reason;
  vlt::ui::System* system = vlt::LoadWindowSystem(reason);
  if (!system) {
    std::cerr << "No window: " << reason << "\n";
    return 1;
  }
  vlt::WindowWait wait(*system);
  return work(wait, [&] { return vlt::OpenWindowTerminal(wait, *system); });
}

static int OnStandardStreams(const Work& work) {
  vlt::WaitPoint wait;
  return work(wait, [&] { return vlt::Terminal::OpenStandard(wait); });
}

static int Run(const std::vector<std::string>& words) {
  if (const vlt::StartOptions options = vlt::ReadCommandLine(words); !options.partners.empty()) {
    vlt::WaitPoint wait;
    return vlt::ServePartners(words, options, wait);
  }
  const std::string where = vlt::EnvironmentValue("VLTTERM").value_or("");
  if (where == "remote") {
    vlt::WaitPoint wait;
    return Run(words, wait, vlt::OpenRemoteTerminal(wait, vlt::TakeStandardStreams()));
  }
  const auto inTerminal = where == "window" ? InWindow : OnStandardStreams;
  if (vlt::EnvironmentValue(vlt::kAsksForPassword))
    return InWindow([&](vlt::WaitPoint&, const OpenTerminal& open) {
      return vlt::AskForPassword(words.empty() ? "" : words[0], *open());
    });
  const std::optional<vlt::RemoteProgram> remote = vlt::FindRemoteProgram(words);
  // All windows tell whose they are, also those of commands that the program runs here.
  if (remote) vlt::SetEnvironmentValue("VLTTITLE", remote->host);
  return inTerminal([&](vlt::WaitPoint& wait, const OpenTerminal& open) {
    return remote ? vlt::ShowRemoteProgram(*remote, wait, open) : Run(words, wait, open());
  });
}

int main(int argc, char** argv) {
  try {
    const std::vector<std::string> words(argv + 1, argv + argc);
    if (words.size() == 1 && vlt::AsksForHelp(words[0])) {
      std::cout << vlt::HelpText();
      return 0;
    }
    const int status = Run(words);
    vlt::EndAsRequested();
    return status;
  } catch (const vlt::OsError& error) {
    // Such as a current folder that somebody has erased.
    std::cerr << "vltwin cannot run here: " << vlt::OsErrorText(error.number) << "\n";
    return 1;
  } catch (const vlt::ValueError&) {
    std::cerr << "No address of a program: " << argv[argc - 1] << "\n";
    return 1;
  }
}
