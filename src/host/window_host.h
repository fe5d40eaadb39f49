// Connects a window to its interpreter: menu entries for the interpreter, the debugger's windows,
// and the request to the desktop not to log out while a program runs.
#pragma once

#include <memory>

#include "host/debugger/command_window.h"
#include "host/debugger/debugger_windows.h"
#include "window/list_window.h"
#include "window/window_view.h"

namespace vlt {

class WindowHost {
 public:
  // Returns null if the terminal isn't a window.
  static std::unique_ptr<WindowHost> For(Interpreter& in, Debugger& debugger, Terminal& terminal);
  ~WindowHost();

  void Begin();        // before the first program
  void PromptComes();  // also when an error is reported
  void ProgramRuns();
  int clicks() const { return clicks_; }  // number of the user's clicks in any of its windows

 private:
  WindowHost(Interpreter& in, Debugger& debugger, Terminal& terminal, WindowView& view,
             ui::System& system);
  std::vector<MenuAction> Menu();
  bool TakeMenuKey(const ui::Event& event);
  void TogglePdf();
  void SetUpPrinter();
  void ShowAbout();
  void ShowState();
  void HoldSession(bool on);

  Interpreter& in_;
  Debugger& debugger_;
  Terminal& terminal_;
  WindowView& view_;
  ui::System& system_;
  DebuggerWindows debuggerWindows_;
  CommandWindow commandWindow_;
  std::unique_ptr<ListWindow> state_;
  std::vector<std::string> stateLines_;
  bool holdsSession_ = false, isAtPrompt_ = false;
  int clicks_ = 0;
};

}  // namespace vlt
