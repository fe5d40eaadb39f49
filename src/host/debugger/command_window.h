// A window of its own for the prompt, while a developer debugs a program. It appears beside the
// program's form and isn't visible to programs.
#pragma once

#include "host/debugger/debugger.h"
#include "window/window_view.h"

namespace vlt {

class Terminal;

class CommandWindow {
 public:
  CommandWindow(Debugger& debugger, Terminal& terminal, WindowView& view)
      : debugger_(debugger), terminal_(terminal), view_(view) {}

  void Show();  // when the prompt appears or an error is reported
  void Hide();  // when the program continues
  // Returns false if the event isn't for this window.
  bool HandleEvent(const ui::Event& event);

 private:
  bool IsShown() const;

  Debugger& debugger_;
  Terminal& terminal_;
  WindowView& view_;
};

}  // namespace vlt
