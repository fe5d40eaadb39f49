// Values with a mask, of a number or of a text.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/number.h"

namespace vlt::gui {

// As it is kept, without the mask's own characters. Nothing when it doesn't fit.
std::optional<std::string> ThroughMask(const Arithmetic& a, std::string_view mask,
                                       std::string_view value);
// What people see of one that is kept.
std::string ShownByMask(const Arithmetic& a, std::string_view mask, const std::string& value);

}  // namespace vlt::gui
