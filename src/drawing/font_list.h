// Font lists for 'FONT'(LIST. Each entry ends with a comma. The query is
//
//     (empty)          every family
//     *prop*           every family with its properties: Arial=TRUETYPE+VARIABLE+ANSI+REGULAR,
//     *prop*Arial      the same for each face of that family
//     Arial            the sizes that it comes in
#pragma once

#include <string>
#include <string_view>

namespace vlt {

inline constexpr std::string_view kFontProperties = "*prop*";

// For devices that can print with all fonts of this machine.
std::string SystemFontList(std::string_view query);
// Returns the sizes of a scalable font.
std::string FontSizes();

}  // namespace vlt
