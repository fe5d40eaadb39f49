// Character sets of one byte for each character, by the names that files give them.
#pragma once

#include <array>
#include <optional>
#include <string>

namespace vlt {

// The character of each byte, -1 where it has none. Nothing for a name that is unknown, and for sets
// in which a character takes several bytes.
std::optional<std::array<int32_t, 256>> SingleByteCharacters(const std::string& name);

}  // namespace vlt
