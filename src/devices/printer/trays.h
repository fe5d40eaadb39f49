// The trays of a printer, by the numbers that programs store and the names that the print server has.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {

// What the server calls it, by its number or its name. Empty where the printer has no such tray.
std::string TrayName(std::string_view source, const std::vector<std::string>& trays);
// 1:top,2:bottom,
std::string TrayList(const std::vector<std::string>& trays);

}  // namespace vlt
