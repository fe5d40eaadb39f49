// Texts as zlib packs them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace vlt {

std::string Deflate(std::string_view text);
// Nothing when it is damaged; of a text beyond the limit only so much that one sees it.
std::optional<std::string> Inflate(std::string_view packed, size_t limit);

}  // namespace vlt
