// A cell at which somebody is at work: he types there, or has pressed the mouse on it. It goes along with its record.
// Where that goes when rows and columns are moved is known. A program that loads rows puts texts over others, and
// perhaps in another order: the record is then looked for, by all that stands in its row.
#pragma once

#include <string>
#include <vector>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

class CellInHand {
 public:
  CellInHand() = default;
  CellInHand(const Sheet& sheet, Spot at);

  Spot at() const { return at_; }  // good behind Find
  // False when its record has gone. A program that answers what somebody has typed changes that very record, and may
  // do so before he has let the mouse go: `isClick` also knows one that has changed where it stands.
  bool Find(const Sheet& sheet, bool isClick = false);
  void Follow(const Sheet& sheet, const Moved& moved);
  void WillBeWritten(const Sheet& sheet, const Block& cells);

 private:
  using Record = std::vector<std::string>;
  static Record RecordAt(const Sheet& sheet, int row);
  static bool Stands(const Sheet& sheet, const Record& record, int row);
  bool HasChangedInPlace(const Sheet& sheet) const;

  Spot at_;
  Record above_, record_, below_;
  bool isDoubtful_ = false;  // another record may stand there now
};

}  // namespace vlt::gui
