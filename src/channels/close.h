// What CLOSE runs for a channel.
#pragma once

#include <cstdint>

namespace vlt {

// MNEMONIC defines a program or a command by this code, and CLOSE runs it.
bool RunsAtClose(uint16_t mnemonic);

}  // namespace vlt
