/*
 * Turns SQL literals into values and back, and bridges the gap between a double and the shorter
 * number that is shown for it. ReadLiteral sorts a literal by its first characters. ShortDouble
 * cuts a number to 15 digits, and AllShownAs goes the other way, to the range of doubles that
 * share those digits.
 */
#include "sql/client/literal.h"

#include <array>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "base/characters.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

constexpr int kSureDigits = 15;

std::string DigitsOf(double value, int count) {
  std::array<char, 40> text;
  const auto end =
      std::to_chars(text.begin(), text.end(), value, std::chars_format::general, count).ptr;
  return {text.begin(), end};
}

// Steps from double to neighbouring double until the 15 digits change, and returns the last that
// still had them, with the 17 digits that identify a double exactly. At infinity, nextafter
// returns its argument, which ends the loop.
std::string Edge(double value, double towards) {
  const std::string shown = DigitsOf(value, kSureDigits);
  for (;;) {
    const double next = std::nextafter(value, towards);
    if (next == value || DigitsOf(next, kSureDigits) != shown) return DigitsOf(value, 17);
    value = next;
  }
}

}  // namespace

Literal ReadLiteral(std::string_view written) {
  using Kind = Literal::Kind;
  if (written.starts_with("X'"))
    return {Kind::kBytes, HexToBytes(written.substr(2, written.size() - 3))};
  if (!written.starts_with('\'')) return {Kind::kNumber, std::string(written)};
  Literal literal{Kind::kText, ""};
  for (size_t i = 1; i + 1 < written.size(); ++i) {
    literal.text += written[i];
    i += written[i] == '\'';  // quotes are doubled there
  }
  return literal;
}

std::string InQuotes(std::string_view text) {
  std::string quoted = "'";
  for (char c : text) quoted.append(c == '\'' ? 2 : 1, c);
  return quoted + '\'';
}

std::string ShortDouble(const std::string& number) {
  const bool isLong = number.size() > kSureDigits && number.find('.') != number.npos;
  if (!isLong) return number;
  const std::string shown = DigitsOf(std::strtod(number.c_str(), nullptr), kSureDigits);
  // 3.0000000000000004 is cut to 3, and gets its point back as 3.0.
  return shown.find_first_of(".e") == shown.npos ? shown + ".0" : shown;  // as SQLite shows others
}

DoubleRange AllShownAs(const std::string& number) {
  const bool isExact = number.size() > kSureDigits && number.find('.') == number.npos;
  if (isExact) return {number, number};
  const double value = std::strtod(number.c_str(), nullptr);
  return {Edge(value, -HUGE_VAL), Edge(value, HUGE_VAL)};
}

}  // namespace vlt::sql
