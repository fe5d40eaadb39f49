// Errors of the network as programs see them: an Error, and a text with the numbers that programs
// have always searched for, "[TCP][Winsock]Error status:10061 (-1:<Unk>) Connection refused".
#pragma once

#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Records a network error for the program and the log, and returns the Error for it. `osNumber` is
// that of an OsError. `socket` and `peer` identify the connection; -1 and empty if there is none
// yet.
Error NoteNetworkError(Interpreter& in, int osNumber, int socket = -1, std::string_view peer = {});

}  // namespace vlt
