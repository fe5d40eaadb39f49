// What a window does by itself for the person at it, whatever the program reads: it closes, copies what is
// marked, and pastes.
#pragma once

#include <string>

#include "host/terminal/terminal.h"
#include "host/window/window_view.h"
#include "platform/wait.h"

namespace vlt {

class WindowCommands {
 public:
  WindowCommands(Terminal& terminal, WindowView& view, ui::System& system, WaitPoint& wait)
      : terminal_(terminal), view_(view), system_(system), wait_(wait) {}

  // False when it is for the program.
  bool Take(const ui::Event& event);
  void Paste(std::string text);

 private:
  bool TakeKey(const ui::Event& event);
  void Close();
  void AskWhetherToEnd();
  // Asks as soon as the events that are being taken are done with: the answer is one of them.
  void Later(std::function<void()> question) { wait_.After(0, std::move(question)); }

  Terminal& terminal_;
  WindowView& view_;
  ui::System& system_;
  WaitPoint& wait_;
  int64_t closeWished_ = -1;
};

}  // namespace vlt
