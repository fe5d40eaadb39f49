// Windows for the debugger's tools, beside that of the program: trace, watches, breakpoints. The
// fourth tool is the prompt (command_window.h).
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <vector>

#include "host/debugger/debugger.h"
#include "window/input_form.h"
#include "window/list_window.h"
#include "window/window_view.h"

namespace vlt {

class Terminal;

class DebuggerWindows {
 public:
  DebuggerWindows(Interpreter& in, Debugger& debugger, Terminal& terminal, WindowView& view,
                  ui::System& system);
  ~DebuggerWindows();

  std::vector<MenuAction> Menu();  // entries that open the windows
  // Called when the command window has been opened or closed.
  std::function<void()> onCommandWindow;
  bool HandleEvent(const ui::Event& event);
  void Show();  // updates everything that has changed since the last call

 private:
  using Tool = Debugger::Tool;
  struct Window {
    std::unique_ptr<ListWindow> list;
    bool isStale = false, isNew = false, isOnTop = false;
  };
  void Changed(Tool tool);
  void Open(Tool tool);
  void Close(Tool tool);
  void Renew(Tool tool);  // reopens the window after "always on top" has changed
  Box PlaceFor(Tool tool);
  void GoBack(Tool tool);  // scrolls to the lines that were visible when the window was last closed
  bool TakeKey(Tool tool, const ui::Event& key);

  std::vector<MenuAction> MenuOf(Tool tool);
  std::vector<MenuAction> EditMenu(Tool tool);
  std::vector<MenuAction> TraceOptions();
  std::vector<MenuAction> WatchOptions();
  MenuAction Switch(Tool tool, const char* text, const char* key, bool& value);
  MenuAction TraceOption(const char* text, int option);

  void Ask(Tool tool, const char* title, const std::vector<InputForm::Field>& fields,
           std::function<std::optional<InputForm::Fault>(const InputForm::Texts&)> check,
           std::function<void(const InputForm::Texts&)> done);
  void AddWatch();
  void AddBreakpoint();
  void ChooseProgram();
  void Delete(Tool tool);
  void Find();
  void FindNext();
  void ChooseFont(Tool tool);
  void Save(Tool tool);
  void Load(Tool tool);
  void Tell(std::string text);
  void Later(std::function<void()> action);

  Interpreter& in_;
  Debugger& debugger_;
  Terminal& terminal_;
  WindowView& view_;
  ui::System& system_;
  std::array<Window, Debugger::kTools> windows_;
  std::array<std::vector<std::string>, Debugger::kTools> lines_;  // of watches and breakpoints
  std::unique_ptr<InputForm> form_;
  Tool asking_ = Debugger::kTrace;  // tool to which the form belongs
  std::string wanted_;              // text of the last search
  int timer_ = 0;
  Box beside_;  // default place of the first window
};

}  // namespace vlt
