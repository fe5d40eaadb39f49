// The message file, made from library/messages.txt.
#pragma once

#include <string>
#include <string_view>

namespace vlt::library {

// 152 records of 80 bytes, filled with zeros:
//
//   0 to 127     the texts of the errors
//   128          the question at the end of a page
//   129 to 135   the names of months, weekdays and halves of the day, joined by commas; a comma also
//                follows each record
//   136          the names of what is known about an error, joined by commas
//   140 to 151   the tables that make letters capital, small, and free of marks: 64 bytes in each
//                record, four records for a table, Windows-1252
std::string MessageFile(std::string_view text);

}  // namespace vlt::library
