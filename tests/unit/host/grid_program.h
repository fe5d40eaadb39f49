// A grid in a fake window, used by a program and a user in turn.
#pragma once

#include "channels/program.h"
#include "controls/kinds/grid/grid.h"
#include "controls/register.h"
#include "host/fake_forms.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "terminal/view.h"

namespace vlt {

struct CountingView : NullView {
  void Bell() override { ++bells; }
  int bells = 0;
};

struct WindowProgram {
  // The forms, handlers and channel have to be in place before Run(), whose statements create the
  // grid as control 10 and give it the focus.
  WindowProgram() {
    terminal->SetForms(std::make_unique<FakeForms>());
    RegisterTerminal(program.in.handlers);
    RegisterControls(program.in);
    SetTerminal(program.in, std::make_unique<TerminalChannel>(program.in, *terminal));
    Run("GRID 10,@(0,0,50,18.75),SEP=\",\"\nC=10\nSET_FOCUS 10");
  }
  // Flushes the terminal so that the window shows what the statements did before a test looks at
  // it. Tests expect -1 where a statement succeeds.
  int Run(const std::string& lines) {
    const int error = program.Run(lines);
    terminal->Flush();
    return error;
  }
  // Goes through the program's own variable N, so a test can't keep a value there. Text() uses T$
  // likewise.
  int64_t Number(const std::string& expression) {
    Run("N=" + expression);
    return program.Number("N");
  }
  std::string Text(const std::string& expression) {
    Run("T$=" + expression);
    return program.Text("T");
  }

  // Returns the view with the focus: the grid, its editor or its list.
  FakeForms::Shown& focused() {
    const auto view = forms().views.find(forms().focused);
    return view == forms().views.end() ? *forms().views.at(grid().view()->id()) : *view->second;
  }
  void Type(std::string_view text) {
    for (char c : text) forms().Type(focused(), {&c, 1});
  }
  void Press(int key, int modifiers = 0) { forms().Key(focused(), key, modifiers); }
  int bells() { return static_cast<CountingView&>(terminal->view()).bells; }
  FakeForms& forms() { return static_cast<FakeForms&>(*terminal->forms()); }
  gui::Grid& grid() { return static_cast<gui::Grid&>(gui::Controls::Of(*terminal).Need(10)); }

  // Members are destroyed in reverse order: the program, whose channel was made with *terminal,
  // goes before the terminal, and that before wait.
  WaitPoint wait;
  std::unique_ptr<Terminal> terminal =
      Terminal::OpenWith(Terminal::Kind::kWindow, wait, 80, 25, std::make_unique<CountingView>());
  BasicProgram program;
};

}  // namespace vlt
