// The interpreter as a program of its own.
#include <iostream>

#include "host/session.h"
#include "platform/os_error.h"

static int Run(const std::vector<std::string>& words) {
  vlt::WaitPoint wait;
  std::unique_ptr<vlt::Terminal> terminal = vlt::Terminal::OpenStandard(wait);
  auto session = std::make_unique<vlt::Session>(words, wait, *terminal);
  for (;;) {
    if (std::optional<int> code = session->Run()) return *code;
    vlt::Session::Kept kept = session->WhatIsKept();
    session = std::make_unique<vlt::Session>(words, wait, *terminal);
    session->TakeOver(kept);
  }
}

int main(int argc, char** argv) {
  try {
    return Run({argv + 1, argv + argc});
  } catch (const vlt::OsError& error) {
    // Such as a current folder that somebody has erased.
    std::cerr << "vltwin cannot run here: " << vlt::OsErrorText(error.number) << "\n";
    return 1;
  }
}
