// Helpers for strings as programs see them: single bytes, in Windows-1252 where letters matter.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/error.h"

namespace vlt {

// A replacement for each of the 256 bytes.
using ByteTable = std::array<char, 256>;

namespace text_detail {

// Both strings are constants of the same length; otherwise the code doesn't compile.
constexpr ByteTable MakeTable(std::string_view from, std::string_view to) {
  ByteTable table{};
  for (size_t i = 0; i < table.size(); ++i) table[i] = static_cast<char>(i);
  for (size_t i = 0; i < from.size(); ++i) table[static_cast<unsigned char>(from[i])] = to.at(i);
  return table;
}

inline constexpr std::string_view kLower =
    "abcdefghijklmnopqrstuvwxyz\x9A\x9C\xFF\xE0\xE1\xE2\xE3\xE4\xE5\xE6\xE7\xE8\xE9\xEA\xEB\xEC"
    "\xED\xEE\xEF\xF0\xF1\xF2\xF3\xF4\xF5\xF6\xF8\xF9\xFA\xFB\xFC\xFD\xFE";
inline constexpr std::string_view kUpper =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZ\x8A\x8C\x9F\xC0\xC1\xC2\xC3\xC4\xC5\xC6\xC7\xC8\xC9\xCA\xCB\xCC"
    "\xCD\xCE\xCF\xD0\xD1\xD2\xD3\xD4\xD5\xD6\xD8\xD9\xDA\xDB\xDC\xDD\xDE";
inline constexpr std::string_view kAccented =
    "\x8A\x8E\x9A\x9E\x9F\xC0\xC1\xC2\xC3\xC4\xC5\xC7\xC8\xC9\xCA\xCB\xCC\xCD\xCE\xCF\xD1\xD2\xD3"
    "\xD4\xD5\xD6\xD8\xD9\xDA\xDB\xDC\xDD\xE0\xE1\xE2\xE3\xE4\xE5\xE7\xE8\xE9\xEA\xEB\xEC\xED\xEE"
    "\xEF\xF1\xF2\xF3\xF4\xF5\xF6\xF8\xF9\xFA\xFB\xFC\xFD\xFF";
inline constexpr std::string_view kPlain =
    "SZszYAAAAAACEEEEIIIINOOOOOOUUUUYaaaaaaceeeeiiiinoooooouuuuyy";

}  // namespace text_detail

// Initial contents of a program's three conversion tables.
inline constexpr ByteTable kUpperCase =
    text_detail::MakeTable(text_detail::kLower, text_detail::kUpper);
inline constexpr ByteTable kLowerCase =
    text_detail::MakeTable(text_detail::kUpper, text_detail::kLower);
inline constexpr ByteTable kWithoutAccents =
    text_detail::MakeTable(text_detail::kAccented, text_detail::kPlain);

inline char MapByte(char c, const ByteTable& table) {
  return table[static_cast<unsigned char>(c)];
}
std::string MapBytes(std::string_view text, const ByteTable& table);

// Compares unsigned bytes in upper case. Returns less than 0, 0, or more than 0.
int CompareIgnoringCase(std::string_view a, std::string_view b);
inline bool EqualIgnoringCase(std::string_view a, std::string_view b) {
  return a.size() == b.size() && CompareIgnoringCase(a, b) == 0;
}
inline bool BeginsIgnoringCase(std::string_view text, std::string_view begin) {
  return EqualIgnoringCase(text.substr(0, begin.size()), begin);
}
inline bool EndsIgnoringCase(std::string_view text, std::string_view end) {
  return text.size() >= end.size() && EqualIgnoringCase(text.substr(text.size() - end.size()), end);
}
// Order for maps and sets of names.
struct LessIgnoringCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const {
    return CompareIgnoringCase(a, b) < 0;
  }
};

// Lets callers search a TextMap with a string_view, without copying it to a string.
struct TextHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
template <class T>
using TextMap = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;

// Converts a string by a table, as the language defines it: each byte is ANDed with the first byte
// of the table and then replaced by the entry with that number. The entries follow the first byte.
// A byte that has no entry stays as it is after the AND.
std::string TranslateBytes(std::string_view text, std::string_view table);

// Formats a string by a mask. Returns nothing on success, Error::Mask if the mask doesn't allow a byte,
// or Error::Length if the string is longer than the mask.
//
//   0      a digit
//   A a    a letter or a blank; the capital converts to upper case, as do Z and X
//   Z z    a letter, a digit or a blank
//   X x    any byte
//   \c     c itself
//   c(n)   the mask byte c, n times
//
// All other characters stand for themselves. Blanks complete a string that is too short.
std::optional<Error> ApplyStringMask(std::string_view text, std::string_view mask,
                                     std::string& result);

std::string QuoteBasicString(std::string_view text);  // in quotes, with each quote doubled
std::string QuoteForShell(std::string_view word);     // in single quotes, if the word needs them

std::string_view TrimRight(std::string_view text, char pad = ' ');
std::string_view TrimLeft(std::string_view text, char pad = ' ');
std::string PadRight(std::string_view text, size_t width);  // truncates a longer string

// Returns the integer at the start of a string, after blanks and a sign: 12 for "12 mm". Returns 0
// if there is none, or if it doesn't fit.
int ToInt(std::string_view text);
std::string ZeroPadded(int number, size_t digits);  // at least that many; not for negative numbers
std::string FormatLineNumber(int line);             // at least four digits

// Removes the part before the next delimiter, and the delimiter, from the text. Returns the part
// without the blanks around it, but the last part keeps its trailing blanks. Returns nothing at the
// end of the text.
std::optional<std::string_view> NextDelimitedToken(std::string_view& text, char delimiter);
// Removes everything before the next of the characters in `ends`, and that character, from the
// text. Returns the removed part unchanged, without the character.
std::string_view TakePart(std::string_view& text, std::string_view ends);

std::string BytesToHex(std::string_view bytes);
std::string HexToBytes(std::string_view digits);  // throws Error::Length or Error::HexDigits

}  // namespace vlt
