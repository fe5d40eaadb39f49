// UTF-8 text for a terminal.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Returns how many bytes of a piece of text form whole characters. The remaining bytes begin a
// character that the next piece completes.
size_t WholeUtf8(std::string_view text);

// Replaces control characters by `instead`, since a terminal would obey them. For text from untrusted
// sources, such as names of files. Line ends and tabs stay.
std::string WithoutControls(std::string_view text, std::string_view instead = {});

}  // namespace vlt
