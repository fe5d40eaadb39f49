// Helpers for this folder only: system calls with names of programs.
#pragma once

#include <sys/stat.h>

#include <cerrno>
#include <string>
#include <string_view>

#include "platform/folder.h"
#include "platform/path.h"

namespace vlt {

// Converts a name to the system's form, without a search for names that differ in case.
std::string PlainNativePath(std::string_view name);

// Replaces every part that doesn't exist by the only name that differs just in case. Returns false
// if there is none.
bool FindNamesake(std::string& path);

// Tries the name as it was typed. If nothing exists there, tries the only name that differs just in
// case, and stores it in `path`. call(path) returns -1 and sets errno on failure, as system calls do.
template <typename Call>
auto CallOnPath(std::string& path, Call call) {
  auto result = call(path.c_str());
  if (result == -1 && errno == ENOENT) {
    if (FindNamesake(path)) return call(path.c_str());
    errno = ENOENT;
  }
  return result;
}

// Returns a path to an open file, whatever has become of its name.
std::string LinkTo(int descriptor);
// Returns the path by which the system knows the file now, or an empty string if there is none.
std::string PathNow(int descriptor);

// Returns digits for the name of a temporary file. The number of the process wouldn't do: in a
// container it is the same after each start, and a killed process may have left its file.
std::string UniqueNumber();

void MoveWithoutReplacing(const std::string& from, const std::string& to);  // native names

// Returns false if the file is on an SMB server. An attempt to replace an open file fails there, and
// deletes the file. So the caller must rename it first.
bool CanReplaceOpenFile(const std::string& path);

inline constexpr unsigned kStatusWanted = STATX_BASIC_STATS | STATX_BTIME;
FileInfo InfoFrom(const struct statx& status);

}  // namespace vlt
