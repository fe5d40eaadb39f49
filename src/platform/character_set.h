// Character encodings with one byte for each character, by the names that files give them.
#pragma once

#include <array>
#include <optional>
#include <string>

namespace vlt {

// Returns the character of each byte, or -1 if a byte has none. Returns nothing if the name is
// unknown, or if a character of the encoding can take several bytes.
std::optional<std::array<int32_t, 256>> SingleByteCharacters(const std::string& name);

}  // namespace vlt
