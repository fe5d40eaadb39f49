// The prompt in a window of its own, while a developer looks into a program: it stands beside the form, and no
// program ever meets it.
#pragma once

#include "host/debugger/debugger.h"
#include "window/window_view.h"

namespace vlt {

class Terminal;

class CommandWindow {
 public:
  CommandWindow(Debugger& debugger, Terminal& terminal, WindowView& view)
      : debugger_(debugger), terminal_(terminal), view_(view) {}

  void Show();  // where the prompt comes, or an error is told
  void Hide();  // the program goes on
  // False when it is for somebody else.
  bool Take(const ui::Event& event);

 private:
  bool IsShown() const;

  Debugger& debugger_;
  Terminal& terminal_;
  WindowView& view_;
};

}  // namespace vlt
