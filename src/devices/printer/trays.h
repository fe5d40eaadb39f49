// Maps the tray numbers that programs store to the names that the print server has.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {

// Returns the server's name of a tray that is given by number or name. Empty if the printer has no
// such tray.
std::string TrayName(std::string_view source, const std::vector<std::string>& trays);
// Returns "1:top,2:bottom,".
std::string TrayList(const std::vector<std::string>& trays);

}  // namespace vlt
