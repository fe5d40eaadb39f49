// Why the process ends, once it is asked to (signals.h).
#pragma once

namespace vlt {

// By a signal of somebody else's, and not because the person at its terminal has had enough.
bool WasKilled();

}  // namespace vlt
