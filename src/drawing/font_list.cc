/*
 * Builds comma-ended lists from the fonts that ListFonts returns. SystemFontList splits the query
 * into an optional properties prefix and a family; a family alone gets the fixed range of sizes if
 * a font has that name, and an empty string otherwise.
 */
#include "drawing/font_list.h"

#include <algorithm>

#include "base/text.h"
#include "drawing/system_fonts.h"

namespace vlt {
namespace {

std::string Properties(const SystemFont& font) {
  std::string text = font.family + "=";
  if (font.isTrueType) text += "TRUETYPE+";
  text += font.isFixed ? "FIXED+" : "VARIABLE+";
  text += font.isSymbols ? "SYMBOL" : "ANSI";
  if (font.isTrueType && !font.style.empty()) {
    text += '+';
    // A style "Bold Italic" is written as BOLD+ITALIC.
    for (char c : font.style) text += c == ' ' ? '+' : MapByte(c, kUpperCase);
  }
  return text + ",";
}

}  // namespace

std::string FontSizes() {
  std::string sizes;
  for (int size = 4; size <= 127; ++size) sizes.append(std::to_string(size)).append(",");
  return sizes;
}

std::string SystemFontList(std::string_view query) {
  const std::vector<SystemFont> fonts = ListFonts();
  const bool tells = BeginsIgnoringCase(query, kFontProperties);
  const std::string_view family = tells ? query.substr(kFontProperties.size()) : query;
  const auto isOfFamily = [family](const SystemFont& font) {
    return EqualIgnoringCase(font.family, family);
  };
  if (!family.empty() && !tells)
    return std::ranges::any_of(fonts, isOfFamily) ? FontSizes() : std::string();
  std::string list;
  const SystemFont* before = nullptr;
  for (const SystemFont& font : fonts) {
    // Without a family, only the first of neighbouring faces of one family is listed, so a family
    // appears once only if its faces are adjacent in the list.
    const bool isWanted =
        family.empty() ? !before || before->family != font.family : isOfFamily(font);
    before = &font;
    if (isWanted) list += tells ? Properties(font) : font.family + ",";
  }
  return list;
}

}  // namespace vlt
