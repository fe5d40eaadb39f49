// Searching, editing and layout of a listed program line, for the statements that show, search and
// change program text.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vlt {

// Returns the position of a string in a line, or npos.
size_t FindInLine(std::string_view line, std::string_view wanted, size_t from, bool ignoreCase);
// Replaces all occurrences of a string after the line number. Returns the line unchanged if there
// are none.
std::string ReplaceInLine(std::string_view line, std::string_view wanted,
                          std::string_view replacement, bool ignoreCase);

struct EditClause {
  enum Action { kCopy, kDrop, kOverwrite, kInsert } action;
  std::string_view text;
};
// Edits a line from its first character on: copies or drops everything up to and including a
// string, overwrites as many characters as a string has, or inserts one. Raises Error::TextNotFound
// or Error::TextTooShort.
std::string EditLine(std::string_view line, const std::vector<EditClause>& clauses);

// Splits a listed line into rows of at most `width` columns and expands tabs. Further rows have a
// colon in the place of the line number. Escape sequences (ESC and two bytes) take no column.
std::vector<std::string> LayOutLine(std::string_view line, int number, int width);

}  // namespace vlt
