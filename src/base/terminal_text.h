// Text in UTF-8 on its way to a terminal that shows it.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// How much of a text that comes in pieces makes whole characters: the bytes behind that begin one.
size_t WholeUtf8(std::string_view text);

// For what somebody else has a say in, such as a file's name: the terminal would obey control characters. Line ends and
// tabs stay.
std::string WithoutControls(std::string_view text, std::string_view instead = {});

}  // namespace vlt
