// The interpreter as a program of its own.
#include "host/session.h"

int main(int argc, char** argv) {
  std::vector<std::string> words(argv + 1, argv + argc);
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
