// Whose word a settings file is: it can name programs that run.
#pragma once

#include <cstdint>
#include <string_view>

namespace vlt {

// A file that the user, the system or the folder's owner has made, but to which others may give this name, or write it, is
// shared: what it says may be theirs. Root believes the owner of no folder.
enum class Trust { kNone, kShared, kWhole };
Trust TrustIn(std::string_view name);

// The file and its folder belong to this user or root, and nobody else may write either.
bool IsOnlyOurs(std::string_view name);

// Nobody but this user or root is in the group.
bool IsOwnGroup(uint32_t group);

}  // namespace vlt
