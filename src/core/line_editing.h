// What the statements that show, search and change a program's text do with one listed line.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {

// The place of a text in a line, npos when it is not there.
size_t FindInLine(std::string_view line, std::string_view wanted, size_t from, bool ignoreCase);
// Replaces a text wherever it stands behind the line's number. Without a change the line is as it was.
std::string ReplaceInLine(std::string_view line, std::string_view wanted,
                          std::string_view replacement, bool ignoreCase);

struct EditClause {
  enum Action { kCopy, kDrop, kOverwrite, kInsert } action;
  std::string_view text;
};
// Goes through a line from its first character on: copies or drops all up to and with a text, writes
// over as many characters as a text has, or inserts one. Error::TextNotFound, Error::TextTooShort.
std::string EditLine(std::string_view line, const std::vector<EditClause>& clauses);

// A listed line as it is shown: in lines of at most `width` columns, the further ones behind a colon
// where the number stands, tabs as blanks. Escapes (ESC and two bytes) take no column.
std::vector<std::string> LayOutLine(std::string_view line, int number, int width);

}  // namespace vlt
