/*
 * Shows the prompt in a separate window while a program is stopped, and takes it off the screen
 * when the program continues. Show and Hide both follow the debugger's isOpen flag: a window that
 * is still open is set aside with its contents and brought back later, a closed one is dropped.
 */
#include "host/debugger/command_window.h"

#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/terminal.h"

namespace vlt {

bool CommandWindow::IsShown() const {
  return terminal_.screen().HasWindow(Screen::kSystemNumber);
}

void CommandWindow::Show() {
  constexpr int kColumns = 82, kLines = 18, kGap = 1;
  Screen& screen = terminal_.screen();
  if (!debugger_.Of(Debugger::kCommand).isOpen || IsShown()) return;
  if (screen.IsAside(Screen::kSystemNumber)) return screen.BringBack();
  // The frame's height is divided by the cell height to get rows: 480 with cells of 16 gives 30,
  // plus 4 for the gap.
  const Box main = view_.frame().place();
  const Size cell = view_.cell();
  screen.Open(
      // Below the main window.
      {.place = {0, main.height / cell.height + 4 * kGap, kColumns, kLines},
       .number = Screen::kSystemNumber,
       .title = "Command mode",
       .kind = window_mnemonic::kStandAloneWindow,
       .letters = "*-"});
  TextWindow& window = screen.window();
  window.attributes = window.normal = Attributes{0x70000};  // black on white
  window.keys = {};
  const Rectangle inside = window.area();
  window.SetArea({0, 0, kColumns, kLines});  // clears the border, too
  window.Clear();
  window.SetArea(inside);
}

// The window keeps its position and its contents until the program stops again.
void CommandWindow::Hide() {
  Screen& screen = terminal_.screen();
  if (IsShown()) screen.SetAside();
  if (!debugger_.Of(Debugger::kCommand).isOpen) screen.DropAside();
}

bool CommandWindow::HandleEvent(const ui::Event& event) {
  if (event.kind != ui::Event::kCloseWished ||
      !view_.IsFrameOf(Screen::kSystemNumber, event.source))
    return false;
  // Must come before Hide, which drops the window only if it is no longer marked as open.
  debugger_.Close(Debugger::kCommand);
  Hide();
  return true;
}

}  // namespace vlt
