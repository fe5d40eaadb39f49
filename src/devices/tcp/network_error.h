// What programs hear when the network refuses something: an error, and a text with the numbers that they have
// always looked for, "[TCP][Winsock]Error status:10061 (-1:<Unk>) Connection refused".
#pragma once

#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Keeps what the network has refused for the program and the log, and gives the error for it. The number is an
// OsError's. `peer` says whose connection it was; -1 and nothing while there is none.
Error NoteNetworkError(Interpreter& in, int osNumber, int socket = -1, std::string_view peer = {});

}  // namespace vlt
