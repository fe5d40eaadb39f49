// Files that are read and written in one piece: programs, settings, logs.
// Names are the program's (path.h); a refusal is an OsError (os_error.h).
#pragma once

#include <string>
#include <string_view>

namespace vlt {

std::string ReadWholeFile(std::string_view name);

// The new content replaces the old at one moment: whoever reads gets one of the two whole, also
// after a power cut. Rights stay as they are. kOsBusy while somebody has the file open. A device or
// pipe is written to.
void WriteWholeFile(std::string_view name, std::string_view content);

// Adds to the end, in one piece among other writers; makes the file when there is none.
void AppendToFile(std::string_view name, std::string_view text);

}  // namespace vlt
