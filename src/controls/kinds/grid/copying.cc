// Copies cells to the clipboard: the text of a cell, or a table in the format of spreadsheets. Tabs separate
// columns and line ends separate rows. A text that contains one of these is quoted.
#include <algorithm>

#include "base/text.h"
#include "controls/kinds/grid/grid.h"

namespace vlt::gui {

// Returns a cell's text for the clipboard. Spreadsheets would take " 12.50-" for a text, so spaces are
// removed and the minus is moved to the front. A check box is copied as 1 or 0.
std::string Grid::CopiedText(CellPosition at) const {
  if (sheet_.TypeOf(at).kind == CellType::kCheck) return IsChecked(at) ? "1" : "0";
  const std::string text = ShownText(at);
  if (!IsNumber(at, text)) return text;
  const std::string_view number = TrimLeft(TrimRight(text));
  const bool isBelowZero = number.size() > 1 && number.back() == '-';
  return isBelowZero ? "-" + std::string(number.substr(0, number.size() - 1)) : std::string(number);
}

static std::string Quoted(std::string text) {
  if (text.find_first_of("\t\r\n\"") == text.npos) return text;
  for (size_t at = text.find('"'); at != text.npos; at = text.find('"', at + 2))
    text.insert(at, 1, '"');
  return '"' + text + '"';
}

// Copies all rows and columns that contain selected cells. Hidden ones are omitted.
std::string Grid::CopiedText() const {
  const auto isCopied = [&](CellPosition at) {
    return selection_.IsEmpty() ? at == current_ : selection_.Holds(at) && sheet_.FirstOf(at) == at;
  };
  std::vector<int> rows, columns;
  const int width = sheet_.columnCount();
  for (auto at = selection_.First(sheet_, current_); at;
       at = selection_.Next(sheet_, {width, at->row}))
    if (sheet_.HeightOf(at->row) > 0) rows.push_back(at->row);
  for (int column = 0; column < width; ++column)
    if (sheet_.WidthOf(column) > 0 && std::any_of(rows.begin(), rows.end(), [&](int row) {
          return isCopied({column, row});
        }))
      columns.push_back(column);
  if (rows.size() == 1 && columns.size() == 1) return CopiedText({columns[0], rows[0]});
  std::string text;
  for (int row : rows) {
    if (row != rows.front()) text += '\n';
    for (int column : columns) {
      if (column != columns.front()) text += '\t';
      if (const CellPosition at{column, row}; isCopied(at)) text += Quoted(CopiedText(at));
    }
  }
  return text;
}

}  // namespace vlt::gui
