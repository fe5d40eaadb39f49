// Characters of source text. Keywords and names are ASCII, whatever strings and remarks contain.
#pragma once

#include <algorithm>
#include <string_view>

namespace vlt {

constexpr bool IsBlank(char c) {
  return c == ' ' || c == '\t';
}
constexpr bool IsDigit(char c) {
  return c >= '0' && c <= '9';
}
constexpr char Capital(char c) {
  return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
}
// Returns the value of a hexadecimal digit, or -1.
constexpr int HexDigit(char c) {
  c = Capital(c);
  return IsDigit(c) ? c - '0' : c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}
constexpr char Small(char c) {
  return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
constexpr bool IsLetter(char c) {
  return Capital(c) >= 'A' && Capital(c) <= 'Z';
}
// For names of variables and labels.
constexpr bool IsNameCharacter(char c) {
  return IsLetter(c) || IsDigit(c) || c == '_' || c == '.';
}

inline constexpr size_t kLongestName = 127;  // of a variable's name

// Expects the name without the $ of a string variable. A % before the name makes the variable
// global, a % after it makes it an integer.
constexpr bool IsVariableName(std::string_view text) {
  if (text.starts_with('%')) text.remove_prefix(1);
  if (text.ends_with('%')) text.remove_suffix(1);
  if (text.empty() || IsDigit(text[0]) || text[0] == '.') return false;
  return std::all_of(text.begin(), text.end(), IsNameCharacter);
}

}  // namespace vlt
