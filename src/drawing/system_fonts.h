// The fonts of this machine, as fontconfig lists them. The library is loaded when it is needed
// first.
#pragma once

#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace vlt {

struct SystemFont {  // names are Windows-1252; the file name keeps the system's encoding
  std::string family, style, file;
  bool bold = false, italic = false;
  bool isFixed = false, isSymbols = false, isTrueType = false;
};

// Starts to read fontconfig's settings in the background, before the first font is needed.
std::thread StartReadingFonts();

// Returns the fonts sorted by family, the plain face of each first. `folder`: only the fonts in it.
std::vector<SystemFont> ListFonts(const std::string& folder = {});

// Returns metric-compatible families: their letters are as wide as those of this one.
std::vector<std::string> FamiliesLike(std::string_view family);

}  // namespace vlt
