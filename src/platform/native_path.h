// For the room itself: system calls on program names.
#pragma once

#include <sys/stat.h>

#include <cerrno>
#include <string>
#include <string_view>

#include "platform/folder.h"
#include "platform/path.h"

namespace vlt {

// The name in the system's form, without a look at the disk.
std::string PlainNativePath(std::string_view name);

// Replaces every part that doesn't exist by its only namesake in another case. False when there is
// none.
bool FindNamesake(std::string& path);

// Tries the name as it was typed, and when nothing is there its namesake, which then stands in
// path. call(path) answers -1 and sets errno on failure, as system calls do.
template <typename Call>
auto CallOnPath(std::string& path, Call call) {
  auto result = call(path.c_str());
  if (result == -1 && errno == ENOENT) {
    if (FindNamesake(path)) return call(path.c_str());
    errno = ENOENT;
  }
  return result;
}

// A path to what is open, whatever has become of its name.
std::string LinkTo(int descriptor);
// The path by which the system knows it now; empty when there is none.
std::string PathNow(int descriptor);

void MoveWithoutReplacing(const std::string& from, const std::string& to);  // native names

inline constexpr unsigned kStatusWanted = STATX_BASIC_STATS | STATX_BTIME;
FileInfo InfoFrom(const struct statx& status);

}  // namespace vlt
