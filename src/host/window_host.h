// What a window has of its interpreter: the menu entries about it, the debugger's windows, and the wish that nobody logs
// out while a program runs.
#pragma once

#include <memory>

#include "host/debugger/command_window.h"
#include "host/debugger/debugger_windows.h"
#include "window/list_window.h"
#include "window/window_view.h"

namespace vlt {

class WindowHost {
 public:
  // Null where the terminal is no window.
  static std::unique_ptr<WindowHost> For(Interpreter& in, Debugger& debugger, Terminal& terminal);
  ~WindowHost();

  void Begin();        // before the first program
  void PromptComes();  // or an error is told
  void ProgramRuns();
  int clicks() const { return clicks_; }  // of people, anywhere in its windows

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
