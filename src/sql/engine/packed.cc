#include "sql/engine/packed.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "base/characters.h"

namespace vlt::sql {
namespace {

constexpr int kYearBase = 2080;  // 32 in each of the two bytes
constexpr int kBehindYears = 2300;

std::string MovePoint(std::string_view number, int places) {
  std::string text(number.starts_with('-') ? "-" : "");
  number.remove_prefix(text.size());
  std::string digits(number.substr(0, number.find('.')));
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

std::string PlainNumber(std::string_view number) {
  std::string text;
  for (size_t i = 0; i < number.size(); ++i) {
    const char c = number[i];
    if (c == 'e' || c == 'E') {
      text = MovePoint(text, std::atoi(std::string(number.substr(i + 1)).c_str()));
      break;
    }
    if (c != '$' && c != ',') text += c;  // types for money show them
  }
  if (text.find('.') != text.npos) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
    if (text.empty() || text == "-") return "0";
  }
  return text;
}

std::string PackNumber(std::string_view plain, size_t length, int decimals) {
  std::string bytes(length, '\0');
  const size_t point = std::min(plain.find('.'), plain.size());
  std::string digits(plain.substr(0, point));
  std::string behind(plain.substr(std::min(point + 1, plain.size())));
  behind.resize(static_cast<size_t>(std::max(decimals, 0)), '0');
  digits += behind;
  for (char digit : digits) {
    if (!IsDigit(digit)) return std::string(length, '\0');
    int carry = digit - '0';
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
  std::string digits = "0";  // the last one first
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
  if (digits.size() <= places) digits.append(places + 1 - digits.size(), '0');
  while (digits.size() > places + 1 && digits.back() == '0') digits.pop_back();
  std::ranges::reverse(digits);
  if (places) digits.insert(digits.size() - places, 1, '.');
  return PlainNumber(digits);
}

std::string PackYear(int year) {
  return {static_cast<char>(year / 64 + 32), static_cast<char>(year % 64 + 32)};
}

int UnpackYear(std::string_view bytes) {
  const int high = static_cast<uint8_t>(bytes[0]), low = static_cast<uint8_t>(bytes[1]);
  return high & 0x80 ? kBehindYears : high * 64 + low - kYearBase;
}

}  // namespace vlt::sql
