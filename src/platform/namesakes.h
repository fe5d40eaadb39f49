// Names in a folder that differ only in case, or have a certain piece, found fast.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// The only entry of the folder that differs from the name in nothing but case; empty when there is none,
// or a choice. Both names are native.
std::string FindNamesakeIn(const std::string& folder, std::string_view name);
// Whether an entry has this piece between blanks, control characters and letters outside ASCII. Of pieces only those are
// looked for that can mean more than a file.
bool HasPieceIn(const std::string& folder, std::string_view piece);
// The program waits for a person: what made it fast for many new files is needed by others (watched_folders.h).
void ForgetWatchedFolders();

}  // namespace vlt
