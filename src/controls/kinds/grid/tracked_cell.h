// Tracks the cell in which the user is working, by typing or with the mouse pressed, and follows its record
// when rows move. If rows and columns are moved, the new place is known. If a program loads rows, perhaps in
// another order, the record is found again by comparing all values in its row.
#pragma once

#include <string>
#include <vector>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

class TrackedCell {
 public:
  TrackedCell() = default;
  TrackedCell(const Sheet& sheet, CellPosition at);

  CellPosition at() const { return at_; }  // valid after Find
  // Returns false if the record no longer exists. `isClick`: also accepts a changed record at the same place,
  // because a program that reacts to the user's input may change that record before the mouse button is
  // released.
  bool Find(const Sheet& sheet, bool isClick = false);
  void Follow(const Sheet& sheet, const Moved& moved);
  void WillBeWritten(const Sheet& sheet, const Block& cells);

 private:
  using Record = std::vector<std::string>;
  static Record RecordAt(const Sheet& sheet, int row);
  static bool Stands(const Sheet& sheet, const Record& record, int row);
  bool HasChangedInPlace(const Sheet& sheet) const;

  CellPosition at_;
  Record above_, record_, below_;
  bool isDoubtful_ = false;  // the cell may contain another record now
};

}  // namespace vlt::gui
