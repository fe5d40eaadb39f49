// Decides whether to trust a settings file, since it can name programs that run.
#pragma once

#include <cstdint>
#include <string_view>

namespace vlt {

// kWhole: the file belongs to the user, the system or the owner of its folder, and only these can
// change it. kShared: it belongs to one of them, but its group can write it, or others can give this
// name to another file of these owners, so its content may be theirs. kNone: anything else, such as
// a file that everybody can write. If the user is root, the owner of the folder isn't trusted.
enum class Trust { kNone, kShared, kWhole };
Trust TrustIn(std::string_view name);

// Returns true if the file and its folder belong to this user or root, and nobody else can write either.
bool IsOnlyOurs(std::string_view name);

// Returns true if only this user or root is in the group.
bool IsOwnGroup(uint32_t group);

}  // namespace vlt
