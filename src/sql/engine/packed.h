// Values that have a form of their own in records: numbers as bytes, and years.
#pragma once

#include <string>
#include <string_view>

namespace vlt::sql {

// Returns a number without an exponent and without trailing zeros in its decimals, as programs write numbers. `made`
// holds it if it is not part of the given number.
std::string_view PlainNumber(std::string_view number, std::string& made);

// A floating-point number of single precision: with no more digits than distinguish it from others, and with all that
// it has.
std::string ShortSingle(const std::string& number);
std::string SingleAsDouble(const std::string& number);

// An unsigned number, the high byte first, whose last digits are decimals. A number that doesn't fit becomes zero.
std::string PackNumber(std::string_view plain, size_t length, int decimals);
std::string UnpackNumber(std::string_view bytes, int decimals);

// Two printable bytes, for years from 1801 to 2299.
constexpr int kYearLength = 2;
std::string PackYear(int year);
int UnpackYear(std::string_view bytes);  // 2300 for a mark after all dates

}  // namespace vlt::sql
