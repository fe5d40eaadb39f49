// Converts cell values with a mask, which may be numeric or for text.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/number.h"

namespace vlt::gui {

// Returns the value to store, without the mask's own characters. Returns nothing if the value doesn't match
// the mask.
std::optional<std::string> ThroughMask(const Arithmetic& a, std::string_view mask,
                                       std::string_view value);
// Returns the displayed text for a stored value.
std::string ShownByMask(const Arithmetic& a, std::string_view mask, const std::string& value);

}  // namespace vlt::gui
