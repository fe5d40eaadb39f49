// Opens the terminal as a window of the desktop.
#pragma once

#include <memory>
#include <string>

#include "terminal/terminal.h"
#include "ui/system.h"

namespace vlt {

struct StartOptions;
class WindowWait;

// Loads the window system from the library in the interpreter's folder. It stays loaded until the
// process ends. Returns null and sets `reason` if no window can be shown.
ui::System* LoadWindowSystem(std::string& reason);

std::unique_ptr<Terminal> OpenWindowTerminal(WindowWait& wait, ui::System& system,
                                             const StartOptions& options);

}  // namespace vlt
