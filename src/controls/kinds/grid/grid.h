// GRID: an editable table. Sheet contains its data and Viewport the visible part. This control connects them
// to programs and to the user's actions.
//
//     grid.cc          creation, and changes to cells by statements and properties
//     values.cc        codes, masks and rows as strings: how programs read and write values
//     moving.cc        the current cell, and the events when it is left
//     editing.cc       typing into a cell, choosing from its list
//     copying.cc       copying selected cells to the clipboard
//     mouse.cc         clicks, dragging, sizes of columns and rows
//     painter.cc       drawing
#pragma once

#include <deque>
#include <optional>

#include "controls/controls.h"
#include "controls/kinds/grid/moves.h"
#include "controls/kinds/grid/selection.h"
#include "controls/kinds/grid/tracked_cell.h"
#include "controls/kinds/grid/viewport.h"

namespace vlt::gui {

class CellEditor;

struct GridSettings {
  int sequenceColumn = 0;  // column that displays row numbers, from 1; -1: the headings
  int tracking = 0;        // 'AutoTrack: how cells follow a scroll bar
  int highlight = 1;       // 2 and 3: the current cell is highlighted like a selected one
  int tabMode = 0, enterMode = 0;
  int skipLocked = 1;  // flags: 1 for left and right, 2 for up and down
  int wheel = 1;       // 0: the mouse wheel doesn't scroll
  int sortsOnClick = 0;
  int ruler = 0, rulerUnit = 0;
  bool hasLines = true;    // 'ExcelStyle
  bool wholeRows = false;  // selects whole rows, and frames the current row
  bool insertsAndDeletes = false;
  bool textRunsOn = true;
  bool columnsCanMove = false;
  bool columnsCanSize = true, rowsCanSize = true;
  bool sortsByCase = true, emptyLast = false;
  std::optional<Rgb> track, currentCell, fill;
};

struct GridEvent {  // an event that the program hasn't read yet
  int column = 0, row = 0;
  std::string text;
  char code = 0;
};

class Grid : public Control, private ui::Cells {
 public:
  Grid(Controls& owner, const ControlKind& kind, const ListRequest& request);
  ~Grid() override;

  // --- Functions for programs ---

  void Do(GridRequest& request) override;
  bool GoTo(const GridCells& cell);      // returns false if the cell doesn't exist
  void Activate(const GridCells& cell);  // GRID GOTO: also gives the grid the keyboard focus
  void SetSize(int columns, int rows);   // negative: unchanged
  void Insert(int column, int row);
  void Delete(int column, int row);
  void Clear(const GridCells& cells);
  void Select(const GridCells& cells);
  void SelectNone();
  std::optional<CellPosition> FirstSelected();
  std::optional<CellPosition> NextSelected();
  CellPosition SelectedAt(int index) const;  // {-1, -1} if fewer cells are selected
  int SelectedCount() const { return selection_.Count(sheet_); }
  void SetSelectionMode(bool several, bool wholeRows);
  bool CanSelect() const { return selection_.mode() != Selection::kNone; }

  std::string Read(CellPosition at) const;  // in the format for programs
  void Write(const GridCells& cells, std::string_view value);
  void Write(const GridCells& cells, Number value);
  // Returns the number in a cell with a numeric mask. Text without a digit is 0. Throws Error::ValueKind for
  // other text that isn't a number.
  std::optional<Number> ReadNumber(CellPosition at) const;
  void Load(int column, int row, std::string_view text);
  void LoadRow(int row, std::string_view text);
  std::string RowText(int row) const;
  void SetFormat(std::string_view format);
  std::string Format() const;
  GridEvent NextEvent(bool takes);

  int FindColumn(std::string_view name) const;  // from 1; throws Error::Component
  std::string ColumnName(int column) const;     // empty for a column without a heading
  // Throws Error::Component for cells that don't exist.
  Block Resolve(const GridCells& cells) const;
  CellPosition One(const GridCells& cell) const;  // like Resolve, for a single cell
  bool IsColumns(const GridCells& cells) const { return cells.row == 0 && cells.column >= 0; }

  // Sets a property of cells, or the default of whole columns.
  template <typename Value>
  void Set(const GridCells& cells, std::optional<Value> CellStyle::*property,
           const std::optional<Value>& value) {
    const Block block = Resolve(cells);
    for (int column = block.first.column; column <= block.last.column; ++column) {
      if (IsColumns(cells)) {
        sheet_.Standard(column).*property = value;
        continue;
      }
      for (int row = block.first.row; row <= block.last.row; ++row)
        if (value || sheet_.Get(property, {column, row}))
          sheet_.OwnStyle({column, row}).*property = value;
    }
    MarkStale();
  }
  template <typename Value>
  const Value* Get(const GridCells& cell, std::optional<Value> CellStyle::*property) {
    if (cell.row != 0 || cell.column < 1) return sheet_.Get(property, One(cell));
    const auto& standard = sheet_.Standard(Resolve(cell).first.column).*property;
    return standard ? &*standard : nullptr;
  }

  Size SizeOf(const GridCells& cell) const;
  void SetSizeOf(const GridCells& cell, int width, int height);  // negative: unchanged
  void LockFirst(int columns, int rows);
  Point PlaceOf(const GridCells& cell);  // -1 for a cell that isn't visible
  void Join(const GridCells& cells);
  void Part(const GridCells& cell);
  Size JoinedSize(const GridCells& cell) const;
  // Sorts by a column from 1; negative: descending; 0: clicks no longer sort. The selection follows the rows
  // only if the user sorts. Programs sort after a LOAD, and then the first row should be the current one.
  void Sort(int column, MovedBy who = MovedBy::kProgram);

  const Sheet& sheet() const { return sheet_; }
  Sheet& ChangeSheet() {
    MarkStale();
    return sheet_;
  }
  const Viewport& viewport() const { return view_; }
  CellPosition current() const { return current_; }

  GridSettings settings;
  GridCells cell;  // the cell to which properties refer
  GridCells dragged, droppedOn, menuCell;
  int selectIndex = 0;
  int sortColumn = 0;                  // as passed to Sort
  std::vector<std::string> loadNames;  // names of the columns that LOAD fills, in that order
  char separator, recordSeparator = '\n';
  enum Exit { kNoExit, kExitOfCell, kExitOfRow, kExitOfGrid };
  int signalsExit;  // an Exit: the event that is reported when the user leaves it
  bool reportsAll, enterFollowsTab = false;
  bool impliesDecimals = false;

  // --- The user's actions ---

  bool HandleEvent(const ui::Event& event) override;
  void FocusGained(bool marks) override;
  void FocusLost() override;
  ui::View* focusView() override;
  bool IsTypedInto() const override { return editor_ != nullptr; }
  bool TakeTab(bool back) override;
  void LeaveByKey(const ui::Event& key) override;
  void FinishEntry() override { EndEdit(true, 0), CloseChoices(true, 0); }
  void OnContextMenu(const ui::Event& click) override;
  void AllowDrag() override { canBeDragged_ = true; }
  void Dropped(Point at) override;
  void ForgetEvents() override { events_.clear(); }
  void Retry() override { isRetried_ = true; }
  void ShowChanges() override;
  ui::ControlView* view() override { return drawn_.get(); }
  bool Owns(ui::Id id) override;

  // Returns the point at which to click on that cell or heading, or on its check box or button (`part`).
  Point PointOn(CellPosition at, bool part);

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override;
  void ShowState() override;

 private:
  // values.cc
  // Returns the displayed value for the program's code.
  std::string Translated(CellPosition at, std::string_view value) const;
  void Store(CellPosition at, std::string_view value);
  // Null for text cells, and for cells with a code table.
  const std::string* NumberMaskAt(CellPosition at) const;
  std::string CodeOf(CellPosition at, const std::string& value) const;
  void GrowTo(int rows);
  // Sort indicator in the headings: sortColumn while the rows are in that order, else 0.
  int SortMark();
  void LockColumnsFrom(int first);
  std::vector<int> LoadColumns() const;  // from 0; -1: no column has that name
  bool ImpliesDecimals(CellPosition at) const;

  // moving.cc
  enum class By { kKeys, kMouse, kDrag, kRightButton };
  void MoveTo(CellPosition to, By by, int modifiers = 0);
  void CurrentChanged(CellPosition before);
  void Leave(char code);
  void ReportLeftCell(CellPosition cell, char code);  // at most once for each action of the user
  void ReportExit(CellPosition cell, char code);      // like ReportLeftCell, for a row or the grid
  void Report(int column, int row, std::string text, char code);
  void ReportCell(CellPosition at, char code) { Report(at.column + 1, at.row + 1, Read(at), code); }
  bool MoveByKey(const ui::Event& event);
  bool Stop(int key, bool back);
  void KeepCurrent();  // called after columns or rows were deleted
  // Updates positions after cells have moved: the cell being edited, events that the program hasn't read, and
  // the sort column. The selection and the current cell follow only if the user has moved the cells, because
  // programs refer to positions.
  void Follow(const Moved& moved, MovedBy who = MovedBy::kProgram);
  void FollowInHand(const Moved& moved);
  void WillBeWritten(const Block& cells);  // the program is about to write these cells
  bool LoadsBeside(CellPosition first, std::string_view text) const;

  // editing.cc
  enum class Begin { kMarked, kAtEnd, kEmpty };
  bool Edit(Begin how, std::string_view typed = {});
  bool IsEntered() const { return editor_ || choices_; }  // true if an editor or a list is open
  // Returns false if the record no longer exists.
  bool FindEdited();
  void LoseEdited();
  void EndEdit(bool keeps, char code);
  void PlaceEditor();
  bool TakeInEditor(const ui::Event& event);
  bool TakeInCell(const ui::Event& event);
  bool TakeText(std::string_view typed);
  bool TakeCopyKey(int code);
  bool TakeBehindLost(const ui::Event& event);
  bool IsChecked(CellPosition at) const;
  void Toggle(CellPosition at, char code);
  bool OpenChoices();
  Box ChoicesPlace(int count) const;
  void PlaceChoices();
  void CloseChoices(bool chooses, char code);
  bool TakeInChoices(const ui::Event& event);
  static char CodeOfKey(const ui::Event& key);

  // mouse.cc
  void Press(const ui::Event& event);
  void PressCell(CellPosition at, Point place, bool twice, bool wasCurrent);
  void PressHeading(CellPosition at);
  GridCells NamedAt(Point place) const;
  void Move(const ui::Event& event);
  void Release(const ui::Event& event);
  void PointAt(Point place);
  void DragSelection(Point place);
  void AimColumn(Point place);
  void DropColumn(int from, int before);
  void Wheel(const ui::Event& event);
  void ScrollTo(const ui::Event& event);
  struct Edge {  // between two columns or rows; can be dragged
    bool isColumns = false;
    int index = -1;
  };
  std::optional<Edge> EdgeAt(Point place) const;
  void DragEdge(Point place);
  void FitColumn(int column);
  Box ButtonOf(CellPosition at) const;  // button of a list or lookup in the cell
  Box BoxOf(CellPosition at) const;     // check box in the cell
  bool HasButton(CellPosition at) const;

  // copying.cc
  std::string CopiedText(CellPosition at) const;
  std::string CopiedText() const;  // for all selected cells

  // painter.cc
  friend class GridPainter;
  void LayOut();
  void PlaceBars();
  std::string ShownText(CellPosition at) const;
  const std::string* EmptyTextAt(CellPosition at) const;
  bool IsNumber(CellPosition at, std::string_view shown) const;
  std::string FontText(CellPosition at) const;
  Font FontOf(CellPosition at) const;
  ui::Colours ColoursOf(CellPosition at) const;

  // ui::Cells
  Size Count() const override { return {sheet_.columnCount(), sheet_.rowCount()}; }
  Point Current() const override { return {current_.column, current_.row}; }
  std::string Name(Point cell) const override;
  std::string Text(Point cell) const override;
  Box PlaceOf(Point cell) const override { return view_.SeenBox({cell.x, cell.y}); }

  Sheet sheet_;
  Viewport view_{sheet_};
  Selection selection_;
  Sheet::SortOptions sortedBy_;  // options with which sortColumn was sorted
  // Whether the rows are still sorted; unset: rows were loaded since the last check.
  std::optional<bool> isSorted_;
  Size cell_;                                 // size of a character to which all sizes refer
  Size headings_;                             // sizes before the headings were hidden
  CellPosition current_, target_;             // keys with Shift move target_ and leave current_
  std::optional<CellPosition> lastSelected_;  // the last selected cell that a program has read
  std::deque<GridEvent> events_;
  // Numbers of the user's actions for which leaving a cell, and leaving a row or the grid, was last reported.
  int cellReportedIn_ = -1, exitReportedIn_ = -1;
  bool canBeDragged_ = false;  // allows dragging its cells to another control
  // The program has returned the focus: leaving the cell must be reported.
  bool isRetried_ = false;
  int tabIn_ = -1;  // the action in which Tab was pressed, which may leave the grid

  std::unique_ptr<ui::DrawnView> drawn_;
  Box pane_;                                 // place of the pane, including the frame
  std::unique_ptr<ui::ControlMaker> maker_;  // for views on the pane
  std::unique_ptr<ui::ScrollBarView> rightBar_, lowerBar_;
  std::unique_ptr<CellEditor> editor_;
  TrackedCell edited_;
  Box editorFrame_;
  struct Choices;
  std::unique_ptr<Choices> choices_;
  TrackedCell clicked_;  // the clicked cell, for a double click or the release of the button
  // The program has moved the edited cell away while the user was typing. The user may not have noticed yet,
  // so further characters must not go to another cell.
  bool hasLostCell_ = false;

  struct PressedPart {  // the part held by the left mouse button
    enum What { kNothing, kCells, kButton, kEdge, kHeading, kSelected, kDragged } what = kNothing;
    CellPosition at;         // a heading, or the column or row whose edge is dragged
    bool isColumns = false;  // whether the edge belongs to a column
    int from = 0;            // original position of the edge
    Point place;
    Box box;            // area that was pressed
    CellPosition drop;  // a moved column will be inserted before this one
  } pressed_;
  CellPosition pointed_{-2, -2};
};

}  // namespace vlt::gui
