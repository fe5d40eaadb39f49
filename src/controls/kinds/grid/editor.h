// The editor for the value of a cell, and the drop-down list from which a value is chosen.
#pragma once

#include "controls/kinds/field.h"
#include "controls/kinds/grid/grid.h"
#include "controls/kinds/letter_search.h"

namespace vlt::gui {

class CellEditor : public Field {
 public:
  CellEditor(Controls& owner, TextWindow& in, const ListRequest& request, bool severalLines);

  void Open(ui::ControlMaker& maker, Box place, std::string_view value);
  // Types the first characters, which replace the selected text.
  void TypeFirst(std::string_view typed);
  void Mark(bool all);  // selects the text; false: places the cursor at its end
  void BeginLine();     // adds a second line
  void NoteOffered() { offered_ = Text(); }
  // Returns the new value. Returns nothing if the text still equals the offered one, because the editor may
  // not be able to display all of the original value.
  std::optional<std::string> Finish();

 private:
  std::optional<std::string> offered_;  // unset if the cell was cleared first
};

// The open drop-down list of a cell.
struct Grid::Choices : ui::Rows {
  std::vector<std::string> items;
  int current = -1;
  CellPosition beside;
  std::unique_ptr<ui::RowsView> view;
  LetterSearch search;

  int Count() const override { return static_cast<int>(items.size()); }
  std::string Text(int row, int) const override { return items[static_cast<size_t>(row)]; }
  bool IsSelected(int row) const override { return row == current; }
  void MoveTo(int item);
  void MoveToLetter(std::string_view typed, Terminal& terminal);
};

}  // namespace vlt::gui
