// Values that records hold in a form of their own: numbers as bytes, and years.
#pragma once

#include <string>
#include <string_view>

namespace vlt::sql {

// Without an exponent and without zeros at the end of the decimals, as programs write numbers. `made` has it when
// it is no part of the number as it stands.
std::string_view PlainNumber(std::string_view number, std::string& made);

// A binary fraction of single precision: with no more digits than tell it from others, and with all that it has.
std::string ShortSingle(const std::string& number);
std::string SingleAsDouble(const std::string& number);

// An unsigned number, the high byte first, of which the last so many digits are decimals. What doesn't fit
// becomes zero.
std::string PackNumber(std::string_view plain, size_t length, int decimals);
std::string UnpackNumber(std::string_view bytes, int decimals);

// Two bytes that can be printed, from 1801 to 2299.
constexpr int kYearLength = 2;
std::string PackYear(int year);
int UnpackYear(std::string_view bytes);  // 2300 for a mark behind all dates

}  // namespace vlt::sql
