// What 'FONT'(LIST answers: lists whose entries end with commas. A query is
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

// For whatever can print with all fonts of this machine.
std::string SystemFontList(std::string_view query);
// Of a font that has every size.
std::string FontSizes();

}  // namespace vlt
