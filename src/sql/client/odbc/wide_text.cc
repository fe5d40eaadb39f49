/*
 * Turns bytes and UTF-8 into UTF-16 and back. WideToUtf8 joins surrogate pairs into one character
 * again, while AppendNarrow puts '?' for whatever has no byte and reports the loss. Nothing is
 * kept between calls.
 */
#include "sql/client/odbc/wide_text.h"

#include <algorithm>

#include "base/encoding.h"

namespace vlt::sql::odbc {

WideText ToWide(std::string_view text) {
  WideText wide;
  wide.reserve(text.size());
  for (char c : text) wide += static_cast<SQLWCHAR>(ToUnicode(c));
  return wide;
}

static constexpr char32_t kFirstPair = 0x10000;  // from here on, a character takes two

WideText WideOf(const Content& value) {
  if (value.form != Content::Form::kUtf8) return ToWide(value.text);
  WideText wide;
  for (std::string_view rest = value.text; !rest.empty();) {
    const auto character = static_cast<char32_t>(std::max(NextUtf8(rest), int32_t{0}));
    // U+1F600 gives 0xD83D here, from 0xF600 >> 10, and 0xDE00 in the next step.
    if (character >= kFirstPair)
      wide += static_cast<SQLWCHAR>(0xD800 + ((character - kFirstPair) >> 10));
    wide +=
        static_cast<SQLWCHAR>(character < kFirstPair ? character : 0xDC00 + (character & 0x3FF));
  }
  return wide;
}

std::string WideToUtf8(const SQLWCHAR* wide, size_t count) {
  std::string utf8;
  for (size_t i = 0; i < count; ++i) {
    // A first half at the very end has no partner: the bound keeps ++i inside the array.
    const bool isPair = (wide[i] & 0xFC00) == 0xD800 && i + 1 < count;
    const char32_t high = isPair ? kFirstPair + ((wide[i] & 0x3FFu) << 10) : wide[i];
    AppendUtf8(utf8, isPair ? high + (wide[++i] & 0x3FFu) : high);
  }
  return utf8;
}

bool AppendNarrow(std::string& text, const SQLWCHAR* wide, size_t count) {
  bool isLossy = false;
  for (size_t i = 0; i < count; ++i) {
    if (wide[i] < 0x80) {
      text += static_cast<char>(wide[i]);
      continue;
    }
    const bool isPair = (wide[i] & 0xFC00) == 0xD800;
    const int byte = isPair ? -1 : ToByte(wide[i]);
    // Skips the second half, so that a pair leaves one '?', not two.
    if (isPair) ++i;
    isLossy |= byte < 0;
    text += byte < 0 ? '?' : static_cast<char>(byte);
  }
  return isLossy;
}

}  // namespace vlt::sql::odbc
