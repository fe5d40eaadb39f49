/*
 * Loads the window system from a library beside the program and builds a terminal that shows its
 * screen through a WindowView. Events noted by the wait go through WindowInput into the terminal's
 * input ring.
 */
#include "host/window/window_terminal.h"

#include "host/terminal/screen.h"
#include "host/window/window_input.h"
#include "host/window/window_view.h"
#include "host/window/window_wait.h"
#include "platform/library.h"
#include "platform/process.h"

namespace vlt {

ui::System* LoadWindowSystem(std::string& reason) {
  static Libraries libraries;  // a window system cannot be unloaded
  const std::string program = ProgramPath();
  // Without a slash rfind gives npos, npos + 1 is 0, and the folder is empty.
  const std::string folder = program.substr(0, program.rfind('/') + 1);
  const int64_t library = libraries.Load(folder + "libvltui.so");
  auto open = reinterpret_cast<ui::OpenSystem>(libraries.Find(library, ui::kOpenSystemName));
  if (open) return open(&reason);
  reason = libraries.LastFailure();
  return nullptr;
}

std::unique_ptr<Terminal> OpenWindowTerminal(WindowWait& wait, ui::System& system) {
  constexpr int kColumns = Screen::kLeastColumns, kLines = Screen::kLeastLines;
  auto view = std::make_unique<WindowView>(system, kColumns, kLines);
  const WindowView& shown = *view;
  std::unique_ptr<Terminal> terminal =
      Terminal::OpenWith(Terminal::Kind::kWindow, wait, kColumns, kLines, std::move(view));
  auto input = std::make_shared<WindowInput>(terminal->ring(), shown);
  // The handler shares ownership of input, which so outlives this call; wait is held by reference
  // and must outlive the handler.
  wait.OnEvents([&wait, input] {
    for (ui::Event event; wait.Take(event);) input->Take(event);
  });
  return terminal;
}

}  // namespace vlt
