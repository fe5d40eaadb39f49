// Test support: a process that dies in the middle of its work, at an exact place.
#pragma once

#include <cstdint>

namespace vlt {

// Ends the process by SIGKILL at its n-th change of a file from now on (0: never). With torn, the
// pages of that write up to its middle still reach the file. The environment variable VLT_KILL_AT_WRITE does the same
// from the start of a process; "-5" there is the fifth write, torn.
void KillAtWrite(int64_t n, bool torn = false);

// For the room itself, before every change of a file. True when this one is to be torn: write half
// of it, then call DieNow.
bool ChangeIsTorn();
[[noreturn]] void DieNow();

}  // namespace vlt
