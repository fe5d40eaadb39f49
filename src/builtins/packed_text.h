// Compresses strings with zlib.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

std::string Deflate(std::string_view text);
// Returns nothing if the data is damaged. If the result is longer than `limit`, it is cut off
// somewhere after it.
std::optional<std::string> Inflate(std::string_view packed, size_t limit);

}  // namespace vlt
