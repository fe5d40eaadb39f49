// Programs and commands that CLOSE runs for a channel
#pragma once

#include <cstdint>

namespace vlt {

// Returns true if a program or command that MNEMONIC defines by this code is run by CLOSE.
bool RunsAtClose(uint16_t mnemonic);

}  // namespace vlt
