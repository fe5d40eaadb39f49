// Helpers for text as programs see it: single bytes, Windows-1252 where a letter counts.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>

#include "base/error.h"

namespace vlt {

// What each of the 256 bytes becomes.
using ByteTable = std::array<char, 256>;

namespace text_detail {

// Both texts are constants of one length; the compiler refuses any other.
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

// What a program's three tables hold until it sets its own.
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

// Orders as unsigned upper-case bytes: less than 0, 0, or greater than 0.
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
// For maps and sets of names.
struct LessIgnoringCase {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const {
    return CompareIgnoringCase(a, b) < 0;
  }
};

// A map by texts that is asked with any part of a text.
struct TextHash {
  using is_transparent = void;
  size_t operator()(std::string_view text) const { return std::hash<std::string_view>()(text); }
};
template <class T>
using TextMap = std::unordered_map<std::string, T, TextHash, std::equal_to<>>;

// The translation of the language: the table's first byte is a mask for each byte of the text, the
// entries follow it. A masked byte beyond them stays.
std::string TranslateBytes(std::string_view text, std::string_view table);

// Brings text into the form of a mask. Nothing when it fits, else Error::Mask for a byte that the
// mask refuses or Error::Length when bytes are left over.
//
//   0      a digit
//   A a    a letter or a blank; the capital as a capital letter, also below
//   Z z    a letter, a digit or a blank
//   X x    any byte
//   \c     c itself
//   c(n)   the mask byte c, n times
//
// Everything else stands for itself. A text that is too short goes on with blanks.
std::optional<Error> ApplyStringMask(std::string_view text, std::string_view mask,
                                     std::string& result);

std::string QuoteBasicString(std::string_view text);  // in quotes, each quote in it doubled
std::string QuoteForShell(std::string_view word);     // in single quotes, if the word needs any

std::string_view TrimRight(std::string_view text, char pad = ' ');
std::string_view TrimLeft(std::string_view text, char pad = ' ');
std::string PadRight(std::string_view text, size_t width);  // cuts what is longer

// The integer at the start of a text, after blanks and a sign: 12 for "12 mm". 0 if there is none, or if it doesn't fit.
int ToInt(std::string_view text);
std::string ZeroPadded(int number, size_t digits);  // at least so many; not for negative numbers
std::string FormatLineNumber(int line);             // at least four digits

// Cuts the part before the delimiter off the front, without the blanks around it. Nothing at the
// end of the text.
std::optional<std::string_view> NextDelimitedToken(std::string_view& text, char delimiter);
// Cuts what stands before the next of the ends off the front, as it is, and that end with it.
std::string_view TakePart(std::string_view& text, std::string_view ends);

std::string BytesToHex(std::string_view bytes);
std::string HexToBytes(std::string_view digits);  // Error::Length, Error::HexDigits

}  // namespace vlt
