// The reason why the process ends, once it is asked to (signals.h).
#pragma once

namespace vlt {

// Returns true if another process has ended this one by a signal, as opposed to its user at the terminal.
bool WasKilled();

}  // namespace vlt
