// The terminal as a window of the desktop.
#pragma once

#include <memory>
#include <string>

#include "terminal/terminal.h"
#include "ui/system.h"

namespace vlt {

struct StartOptions;
class WindowWait;

// The window system of this process, from the library beside the interpreter. It stays until the
// process ends. Null, with the reason, where no window can be shown.
ui::System* LoadWindowSystem(std::string& reason);

std::unique_ptr<Terminal> OpenWindowTerminal(WindowWait& wait, ui::System& system,
                                             const StartOptions& options);

}  // namespace vlt
