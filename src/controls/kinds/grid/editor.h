// The field in which the value of a cell is typed, and the list from which it is chosen.
#pragma once

#include "controls/kinds/field.h"
#include "controls/kinds/grid/grid.h"
#include "controls/kinds/letter_search.h"

namespace vlt::gui {

class CellEditor : public Field {
 public:
  CellEditor(Controls& owner, TextWindow& in, const ListRequest& request, bool severalLines);

  void Open(ui::ControlMaker& maker, Box place, std::string_view value);
  // As if it had been typed over what is marked.
  void TypeFirst(std::string_view typed);
  void Mark(bool all);  // or the cursor stands at the end
  void BeginLine();     // where there was only one until now
  void NoteOffered() { offered_ = Text(); }
  // What becomes of the text when nobody types any more. Nothing while it means what was offered: perhaps not all of
  // the value could be shown.
  std::optional<std::string> Finish();

 private:
  std::optional<std::string> offered_;  // nothing where the cell was cleared first
};

// The choices of a cell while they are in view.
struct Grid::Choices : ui::Rows {
  std::vector<std::string> items;
  int current = -1;
  Spot beside;
  std::unique_ptr<ui::RowsView> view;
  LetterSearch search;

  int Count() const override { return static_cast<int>(items.size()); }
  std::string Text(int row, int) const override { return items[static_cast<size_t>(row)]; }
  bool IsSelected(int row) const override { return row == current; }
  void MoveTo(int item);
  void MoveToLetter(std::string_view typed, Terminal& terminal);
};

}  // namespace vlt::gui
