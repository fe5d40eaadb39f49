// The debugger's tools in windows of their own, beside that of the program: trace, watches, breakpoints. The fourth
// has the prompt (command_window.h).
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

  std::vector<MenuAction> Menu();         // opens them
  std::function<void()> onCommandWindow;  // it was opened or closed
  bool Take(const ui::Event& event);
  void Show();  // what has changed since the last time

 private:
  using Tool = Debugger::Tool;
  struct Window {
    std::unique_ptr<ListWindow> list;
    bool isStale = false, isNew = false, isOnTop = false;
  };
  void Changed(Tool tool);
  void Open(Tool tool);
  void Close(Tool tool);
  void Renew(Tool tool);  // where it stays on top now, or no longer
  Box PlaceFor(Tool tool);
  void GoBack(Tool tool);  // to the lines that were seen before it was closed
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
  Tool asking_ = Debugger::kTrace;  // whose form that is
  std::string wanted_;              // was looked for last
  int timer_ = 0;
  Box beside_;  // where the first of them stands, when nobody has chosen a place
};

}  // namespace vlt
