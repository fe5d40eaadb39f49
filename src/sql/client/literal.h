// Values as SQL writes them: 12.5, 'text', X'0A'.
//
// In a column without a type, as CREATE TABLE AS and views of sums have them, SQLite stores numbers and strings side by
// side, and 7 is another value than '7'. A calculated number may have more digits than it shows, and is only found by
// all of them. Such columns are read in this form, and their values keep it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt::sql {

struct Literal {
  enum class Kind : uint8_t { kNumber, kText, kBytes } kind;
  std::string text;  // a number with all its digits
};
Literal ReadLiteral(std::string_view written);
std::string InQuotes(std::string_view text);

// Returns the number with the 15 digits that are certain.
std::string ShortDouble(const std::string& number);
// The least and the greatest number that are shown alike.
struct DoubleRange {
  std::string least, most;
};
DoubleRange AllShownAs(const std::string& number);

}  // namespace vlt::sql
