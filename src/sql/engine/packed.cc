/*
 * Converts numbers and years between the text or integers that programs use and their stored
 * forms. PlainNumber removes exponents and currency marks, which PackNumber can't digest, and
 * UnpackNumber ends with it to drop trailing zeros. PackNumber answers unfit input with zero
 * bytes, while PlainNumber hands back text that isn't a number. The functions share no state.
 */
#include "sql/engine/packed.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>
#include <cstdlib>

#include "base/characters.h"
#include "base/text.h"

namespace vlt::sql {
namespace {

constexpr int kYearBase = 2080;  // 32 in each of the two bytes
constexpr int kBehindYears = 2300;

// The new point may lie outside the digits, and zeros fill the gap. "1.25" moved by -3 has the
// digits 125 and point -2, so the loop starts at -3 and gives "0.00125".
std::string MovePoint(std::string_view number, int places) {
  std::string text(number.starts_with('-') ? "-" : "");
  number.remove_prefix(text.size());
  std::string digits(number.substr(0, number.find('.')));
  // The limit keeps a huge exponent from producing an enormous text.
  const int point = static_cast<int>(digits.size()) + std::clamp(places, -400, 400);
  digits += number.substr(std::min(digits.size() + 1, number.size()));
  const int end = static_cast<int>(digits.size());
  for (int i = std::min(point - 1, 0); i < std::max(point, end); ++i) {
    if (i == point) text += '.';
    text += i >= 0 && i < end ? digits[static_cast<size_t>(i)] : '0';
  }
  return text;
}

}  // namespace

// The result is a view of `number` or `made`, so both must outlive its use.
std::string_view PlainNumber(std::string_view number, std::string& made) {
  if (std::ranges::all_of(number, IsDigit)) return number;
  constexpr auto isPlain = [](char c) { return IsDigit(c) || c == '.' || c == '-'; };
  if (!std::ranges::all_of(number, isPlain)) {
    const size_t exponent = std::min(number.find_first_of("eE"), number.size());
    made = number.substr(0, exponent);
    // Types for money show both. "12,50" is a string, which a file may have in a column for numbers.
    if (made.find('$') != made.npos)
      std::erase_if(made, [](char c) { return c == '$' || c == ','; });
    if (exponent < number.size()) made = MovePoint(made, ToInt(number.substr(exponent + 1)));
    if (!std::ranges::all_of(made, isPlain))
      return number;  // a string, which some databases take too
    number = made;
  }
  // Only decimals may lose zeros: without this return, "100" would become "1".
  if (number.find('.') == number.npos) return number;
  number = number.substr(0, number.find_last_not_of('0') + 1);
  if (number.ends_with('.')) number.remove_suffix(1);
  // By now ".0" has shrunk to nothing and "-.0" to a lone sign.
  return number.empty() || number == "-" ? "0" : number;
}

std::string ShortSingle(const std::string& number) {
  std::array<char, 32> text;
  return {text.begin(),
          std::to_chars(text.begin(), text.end(), std::strtof(number.c_str(), nullptr)).ptr};
}

// Widening to double before printing exposes the rounding: "0.1" gives 0.10000000149011612, where
// ShortSingle gives 0.1.
std::string SingleAsDouble(const std::string& number) {
  std::array<char, 32> text;
  const double value = std::strtof(number.c_str(), nullptr);
  return {text.begin(), std::to_chars(text.begin(), text.end(), value).ptr};
}

std::string PackNumber(std::string_view plain, size_t length, int decimals) {
  std::string bytes(length, '\0');
  const size_t point = std::min(plain.find('.'), plain.size());
  std::string digits(plain.substr(0, point));
  std::string behind(plain.substr(std::min(point + 1, plain.size())));
  // Pads or cuts the decimals, without rounding. With two of them, "12.5" becomes 1250, stored in
  // two bytes as 04 E2.
  behind.resize(static_cast<size_t>(std::max(decimals, 0)), '0');
  digits += behind;
  for (char digit : digits) {
    if (!IsDigit(digit)) return std::string(length, '\0');
    int carry = digit - '0';
    // Multiplies all bytes by ten and adds the digit, from the low byte up. A carry that remains
    // means overflow.
    for (size_t i = length; i-- > 0;) {
      carry += static_cast<uint8_t>(bytes[i]) * 10;
      bytes[i] = static_cast<char>(carry & 0xFF);
      carry >>= 8;
    }
    if (carry) return std::string(length, '\0');
  }
  return bytes;
}

std::string UnpackNumber(std::string_view bytes, int decimals) {
  std::string digits = "0";  // the last digit first
  for (char byte : bytes) {
    int carry = static_cast<uint8_t>(byte);
    for (char& digit : digits) {
      carry += (digit - '0') * 256;
      digit = static_cast<char>('0' + carry % 10);
      carry /= 10;
    }
    for (; carry; carry /= 10) digits += static_cast<char>('0' + carry % 10);
  }
  const size_t places = static_cast<size_t>(std::max(decimals, 0));
  // Leaves a digit before the point: 5 with two decimals becomes "0.05".
  if (digits.size() <= places) digits.append(places + 1 - digits.size(), '0');
  while (digits.size() > places + 1 && digits.back() == '0') digits.pop_back();
  std::ranges::reverse(digits);
  if (places) digits.insert(digits.size() - places, 1, '.');
  std::string made;
  // The copy is needed because the view points into the local digits.
  return std::string(PlainNumber(digits, made));
}

// 2024 is 31 * 64 + 40, so the bytes are 63 and 72.
std::string PackYear(int year) {
  return {static_cast<char>(year / 64 + 32), static_cast<char>(year % 64 + 32)};
}

int UnpackYear(std::string_view bytes) {
  const int high = static_cast<uint8_t>(bytes[0]), low = static_cast<uint8_t>(bytes[1]);
  // Years from 1801 to 2299 have a first byte from 60 to 67, which leaves the high bit free for
  // the mark.
  return high & 0x80 ? kBehindYears : high * 64 + low - kYearBase;
}

}  // namespace vlt::sql
