// The fonts of this machine, as fontconfig knows them. That library is loaded by its name when somebody asks.
#pragma once

#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace vlt {

struct SystemFont {  // names are Windows-1252, the file is named as the system does
  std::string family, style, file;
  bool bold = false, italic = false;
  bool isFixed = false, isSymbols = false, isTrueType = false;
};

// Begins to read the machine's settings for fonts, before somebody needs them.
std::thread StartReadingFonts();

// By their families, the plain face of each first. A folder gives those that lie in it.
std::vector<SystemFont> ListFonts(const std::string& folder = {});

// Other families whose letters are as wide as those of this one.
std::vector<std::string> FamiliesLike(std::string_view family);

}  // namespace vlt
