#include "controls/kinds/grid/tracked_cell.h"

namespace vlt::gui {

TrackedCell::TrackedCell(const Sheet& sheet, CellPosition at)
    : at_(at),
      above_(RecordAt(sheet, at.row - 1)),
      record_(RecordAt(sheet, at.row)),
      below_(RecordAt(sheet, at.row + 1)) {}

// Returns an empty record if the row doesn't exist.
TrackedCell::Record TrackedCell::RecordAt(const Sheet& sheet, int row) {
  Record record;
  if (row < 0 || row >= sheet.rowCount()) return record;
  for (int column = 0; column < sheet.columnCount(); ++column)
    record.push_back(sheet.ValueOf({column, row}));
  return record;
}

bool TrackedCell::Stands(const Sheet& sheet, const Record& record, int row) {
  const auto count = static_cast<size_t>(sheet.columnCount());
  if (row < 0 || row >= sheet.rowCount()) return record.empty();
  if (record.empty() || record.size() > count) return false;
  for (size_t column = 0; column < count; ++column) {  // a LOAD may have added columns
    const std::string& value = sheet.ValueOf({static_cast<int>(column), row});
    if (column < record.size() ? value != record[column] : !value.empty()) return false;
  }
  return true;
}

// Returns true if the row is between the same two neighbours, and at least one of its values is unchanged.
bool TrackedCell::HasChangedInPlace(const Sheet& sheet) const {
  if (!sheet.IsBody(at_) || !Stands(sheet, above_, at_.row - 1) ||
      !Stands(sheet, below_, at_.row + 1))
    return false;
  const Record now = RecordAt(sheet, at_.row);
  for (size_t column = 0; column < std::min(now.size(), record_.size()); ++column)
    if (!now[column].empty() && now[column] == record_[column]) return true;
  return false;
}

bool TrackedCell::Find(const Sheet& sheet, bool isClick) {
  if (!isDoubtful_) return sheet.IsBody(at_);
  if (!Stands(sheet, record_, at_.row)) {
    std::vector<int> rows;
    for (int row = 0; row < sheet.rowCount() && rows.size() < 2; ++row)
      if (Stands(sheet, record_, row)) rows.push_back(row);
    if (rows.size() == 1) {
      at_.row = rows[0];
    } else if (!isClick || !HasChangedInPlace(sheet)) {
      return false;
    }
  }
  *this = TrackedCell(sheet, at_);
  return true;
}

void TrackedCell::Follow(const Sheet& sheet, const Moved& moved) {
  if (at_.row < 0) return;
  at_ = moved(at_).value_or(CellPosition());
  if (at_.row < 0 || !isDoubtful_) *this = TrackedCell(sheet, at_);
}

// A program may correct values next to the cell. If it writes the cell itself, it usually writes the whole
// row, one cell after the other, so the record is kept as it was at the beginning.
void TrackedCell::WillBeWritten(const Sheet& sheet, const Block& cells) {
  if (isDoubtful_ || !cells.Holds(at_)) return;
  if (cells.width() >= sheet.columnCount()) *this = TrackedCell(sheet, at_);
  isDoubtful_ = true;
}

}  // namespace vlt::gui
