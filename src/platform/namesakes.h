// Cache of the names in folders: finds names that differ only in case, or that contain a certain piece.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Returns the only entry of the folder that differs from the name just in case, or an empty string
// if there is none or more than one. Both names are in the system's form.
std::string FindIgnoringCase(const std::string& folder, std::string_view name);
// Returns true if an entry contains this piece between blanks, control characters and letters
// outside ASCII. Only searches for pieces that can mean something else than a file.
bool HasPieceIn(const std::string& folder, std::string_view piece);
// Call this when the program waits for a user: other programs need the watchers that make it fast
// with many new files (watched_folders.h).
void ForgetWatchedFolders();

}  // namespace vlt
