/*
 * Works on one line of program text as it is listed: finds and replaces strings, applies a list of
 * edit clauses, and breaks the line into rows. ReplaceInLine() searches through FindInLine(),
 * while EditLine() and LayOutLine() scan the line on their own. Nothing is kept between calls, and
 * each edit builds a new string.
 */
#include "core/line_editing.h"

#include "base/characters.h"
#include "base/error.h"
#include "base/mnemonic_code.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr int kTabColumns = 6;
constexpr int kLastTab = 41;  // a tab after this column is one blank

int NumberColumns(int number) {
  return number < 10000 ? 5 : 6;  // including the blank after it
}

}  // namespace

size_t FindInLine(std::string_view line, std::string_view wanted, size_t from, bool ignoreCase) {
  if (!ignoreCase) return line.find(wanted, from);
  for (size_t at = from; at + wanted.size() <= line.size(); ++at)
    if (BeginsIgnoringCase(line.substr(at), wanted)) return at;
  return line.npos;
}

std::string ReplaceInLine(std::string_view line, std::string_view wanted,
                          std::string_view replacement, bool ignoreCase) {
  size_t at = 0;
  while (at < line.size() && IsDigit(line[at])) ++at;
  std::string changed(line.substr(0, at));
  // The search goes on in the original line behind the match, so replacing A by AA ends. An empty
  // string would match at the same place forever.
  while (!wanted.empty()) {
    size_t found = FindInLine(line, wanted, at, ignoreCase);
    if (found == line.npos) break;
    changed += line.substr(at, found - at);
    changed += replacement;
    at = found + wanted.size();
  }
  return changed += line.substr(at);
}

std::string EditLine(std::string_view line, const std::vector<EditClause>& clauses) {
  std::string edited;
  size_t at = 0;
  for (const EditClause& clause : clauses) {
    switch (clause.action) {
      case EditClause::kCopy:
      case EditClause::kDrop: {
        size_t found = line.find(clause.text, at);
        if (found == line.npos) Fail(Error::TextNotFound);
        size_t end = found + clause.text.size();
        if (clause.action == EditClause::kCopy) edited += line.substr(at, end - at);
        at = end;
        break;
      }
      case EditClause::kOverwrite:
        if (line.size() - at < clause.text.size()) Fail(Error::TextTooShort);
        // Skips the characters that are replaced, then inserts the text below: XY over ABC gives
        // XYC.
        at += clause.text.size();
        [[fallthrough]];
      case EditClause::kInsert:
        edited += clause.text;
    }
  }
  return edited += line.substr(at);
}

std::vector<std::string> LayOutLine(std::string_view line, int number, int width) {
  const int margin = number ? NumberColumns(number) : 0;
  std::vector<std::string> shown(1);
  int column = 0;
  auto goOn = [&](std::string_view start) {
    shown.emplace_back(start);
    // Without a number the margin is 0, and resize() removes this colon again.
    shown.back() += ':';
    shown.back().resize(margin, ' ');
    column = margin;
  };
  for (size_t i = 0; i < line.size(); ++i) {
    char c = line[i];
    if (c == kEscape) {
      shown.back() += line.substr(i, 3);
      i += 2;
      continue;
    }
    if (c == '\n') {
      goOn("");
      continue;
    }
    // Checked before a character is written, so a line that just fills the width gets no empty
    // row.
    if (column >= width) goOn(line.substr(0, margin ? margin - 1 : 0));
    int blanks = 1;
    if (c == '\t' && column < kLastTab) {
      // With margin 5 and column 7 this is 6 - 2 = 4, so the text goes on at column 11.
      blanks = kTabColumns - (column - margin) % kTabColumns;
      if (column < margin) blanks = margin - column;
    }
    shown.back().append(blanks, c == '\t' ? ' ' : c);
    column += blanks;
  }
  return shown;
}

}  // namespace vlt
