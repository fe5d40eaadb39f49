// Makes the message file from library/messages.txt.
#pragma once

#include <string>
#include <string_view>

namespace vlt::library {

// Returns 152 records of 80 bytes, padded with zeros:
//
//   0 to 127     messages of the errors
//   128          the question at the end of a page
//   129 to 135   the names of months, weekdays and halves of the day, separated by commas; a comma
//                also follows each record
//   136          the names of the error details, separated by commas
//   140 to 151   the tables that convert letters to upper case, to lower case, and to letters without
//                accents: 64 bytes in each record, four records for a table, Windows-1252
std::string MessageFile(std::string_view text);

}  // namespace vlt::library
