// The interpreter as a program of its own.
#include <iostream>

#include "host/remote/partners.h"
#include "host/session.h"
#include "host/window/window_terminal.h"
#include "host/window/window_wait.h"
#include "platform/os_error.h"
#include "platform/process.h"
#include "platform/signals.h"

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

static int RunInWindow(const std::vector<std::string>& words) {
  std::string reason;
  vlt::ui::System* system = vlt::LoadWindowSystem(reason);
  if (!system) {
    std::cerr << "No window: " << reason << "\n";
    return 1;
  }
  vlt::WindowWait wait(*system);
  return Run(words, wait, vlt::OpenWindowTerminal(wait, *system));
}

static int Run(const std::vector<std::string>& words) {
  if (const vlt::StartOptions options = vlt::ReadCommandLine(words); !options.partners.empty()) {
    vlt::WaitPoint wait;
    return vlt::ServePartners(words, options, wait);
  }
  if (vlt::EnvironmentValue("VLTTERM") == "window") return RunInWindow(words);
  vlt::WaitPoint wait;
  return Run(words, wait, vlt::Terminal::OpenStandard(wait));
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
  }
}
