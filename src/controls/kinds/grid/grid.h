// GRID: a table that people type into. What stands in it is a Sheet, what is in view a Viewport; this is the
// control around them: what programs do to it, what people do in it, and what the program hears of that.
//
//     grid.cc          making one, and what statements and properties do to its cells
//     values.cc        codes, masks and rows as texts: how programs read and write values
//     moving.cc        the current cell, and what is reported when it is left
//     editing.cc       typing into a cell, choosing from its list
//     copying.cc       what the clipboard gets of the cells that are selected
//     mouse.cc         clicks, dragging, sizes of columns and rows
//     painter.cc       the picture
#pragma once

#include <deque>
#include <optional>

#include "controls/controls.h"
#include "controls/kinds/grid/cell_in_hand.h"
#include "controls/kinds/grid/moves.h"
#include "controls/kinds/grid/selection.h"
#include "controls/kinds/grid/viewport.h"

namespace vlt::gui {

class CellEditor;

struct GridSettings {
  int sequenceColumn = 0;  // shows the numbers of its rows; from 1, -1 the headings
  int tracking = 0;        // 'AutoTrack: how the picture follows a scroll bar
  int highlight = 1;       // 2 and 3: the current cell looks selected
  int tabMode = 0, enterMode = 0;
  int skipLocked = 1;  // 1 to the left and right, 2 up and down
  int wheel = 1;       // 0: it does not scroll
  int sortsOnClick = 0;
  int ruler = 0, rulerUnit = 0;
  bool hasLines = true;    // 'ExcelStyle
  bool wholeRows = false;  // are selected, and framed around the current cell
  bool insertsAndDeletes = false;
  bool textRunsOn = true;
  bool columnsCanMove = false;
  bool columnsCanSize = true, rowsCanSize = true;
  bool sortsByCase = true, emptyLast = false;
  std::optional<Rgb> track, currentCell, fill;
};

struct GridEvent {  // of which the program has not heard yet
  int column = 0, row = 0;
  std::string text;
  char code = 0;
};

class Grid : public Control, private ui::Cells {
 public:
  Grid(Controls& owner, const ControlKind& kind, const ListRequest& request);
  ~Grid() override;

  // --- For programs ---

  void Do(GridRequest& request) override;
  bool GoTo(const GridCells& cell);      // false for one that does not exist
  void Activate(const GridCells& cell);  // GRID GOTO: the keyboard comes here
  void SetSize(int columns, int rows);   // negative: as it is
  void Insert(int column, int row);
  void Delete(int column, int row);
  void Clear(const GridCells& cells);
  void Select(const GridCells& cells);
  void SelectNone();
  std::optional<Spot> FirstSelected();
  std::optional<Spot> NextSelected();
  Spot SelectedAt(int index) const;  // {-1, -1} when there are fewer
  int SelectedCount() const { return selection_.Count(sheet_); }
  void SetSelectionMode(bool several, bool wholeRows);
  bool CanSelect() const { return selection_.mode() != Selection::kNone; }

  std::string Read(Spot at) const;  // as programs have it
  void Write(const GridCells& cells, std::string_view value);
  void Write(const GridCells& cells, Number value);
  // Of a cell with a mask for numbers. Text without a digit is 0, and other text that isn't a number Error::ValueKind.
  std::optional<Number> ReadNumber(Spot at) const;
  void Load(int column, int row, std::string_view text);
  void LoadRow(int row, std::string_view text);
  std::string RowText(int row) const;
  void SetFormat(std::string_view format);
  std::string Format() const;
  GridEvent NextEvent(bool takes);

  int FindColumn(std::string_view name) const;  // from 1; Error::Component
  std::string ColumnName(int column) const;     // empty for one without a heading
  Block Resolve(const GridCells& cells) const;  // Error::Component for what does not exist
  Spot One(const GridCells& cell) const;        // the same for a single cell
  bool IsColumns(const GridCells& cells) const { return cells.row == 0 && cells.column >= 0; }

  // A property of cells, or of the columns that stand behind them.
  template <typename Value>
  void Set(const GridCells& cells, std::optional<Value> Look::*property,
           const std::optional<Value>& value) {
    const Block block = Resolve(cells);
    for (int column = block.first.column; column <= block.last.column; ++column) {
      if (IsColumns(cells)) {
        sheet_.Standard(column).*property = value;
        continue;
      }
      for (int row = block.first.row; row <= block.last.row; ++row)
        if (value || sheet_.Get(property, {column, row}))
          sheet_.OwnLook({column, row}).*property = value;
    }
    MarkStale();
  }
  template <typename Value>
  const Value* Get(const GridCells& cell, std::optional<Value> Look::*property) {
    if (cell.row != 0 || cell.column < 1) return sheet_.Get(property, One(cell));
    const auto& standard = sheet_.Standard(Resolve(cell).first.column).*property;
    return standard ? &*standard : nullptr;
  }

  Size SizeOf(const GridCells& cell) const;
  void SetSizeOf(const GridCells& cell, int width, int height);  // negative: as it is
  void LockFirst(int columns, int rows);
  Point PlaceOf(const GridCells& cell);  // -1 for what is out of view
  void Join(const GridCells& cells);
  void Part(const GridCells& cell);
  Size JoinedSize(const GridCells& cell) const;
  // From 1, negative: downwards; 0: clicks sort no more. Whoever sorts by a click keeps what he has chosen. Programs
  // sort behind a LOAD, and the first row is then to be the current one.
  void Sort(int column, MovedBy who = MovedBy::kProgram);

  const Sheet& sheet() const { return sheet_; }
  Sheet& ChangeSheet() {
    MarkStale();
    return sheet_;
  }
  const Viewport& viewport() const { return view_; }
  Spot current() const { return current_; }

  GridSettings settings;
  GridCells cell;  // the one that properties mean
  GridCells dragged, droppedOn, menuCell;
  int selectIndex = 0;
  int sortColumn = 0;                  // as Sort takes it
  std::vector<std::string> loadNames;  // of the columns that LOAD fills, in its order
  char separator, recordSeparator = '\n';
  enum Exit { kNoExit, kExitOfCell, kExitOfRow, kExitOfGrid };
  int signalsExit;  // an Exit: what is reported when the user leaves it
  bool reportsAll, enterFollowsTab = false;
  bool impliesDecimals = false;

  // --- For people ---

  bool Take(const ui::Event& event) override;
  void FocusGained(bool marks) override;
  void FocusLost() override;
  ui::View* focusView() override;
  bool IsTypedInto() const override { return editor_ != nullptr; }
  bool TakeTab(bool back) override;
  void LeaveByKey(const ui::Event& key) override;
  void FinishEntry() override { EndEdit(true, 0), CloseChoices(true, 0); }
  void MenuWished(const ui::Event& click) override;
  void AllowDrag() override { canBeDragged_ = true; }
  void Dropped(Point at) override;
  void ForgetEvents() override { events_.clear(); }
  void Retry() override { isRetried_ = true; }
  void ShowChanges() override;
  ui::ControlView* view() override { return drawn_.get(); }
  bool Owns(ui::Id id) override;

  // Where a person clicks on that cell or heading, or on its box or button.
  Point PointOn(Spot at, bool part);

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override;
  void PlaceViews(Box place) override;
  void ShowState() override;

 private:
  // values.cc
  std::string Translated(Spot at, std::string_view value) const;  // into what the cell shows
  void Store(Spot at, std::string_view value);
  const std::string* NumberMaskAt(Spot at) const;  // null where texts stand, or codes for them
  std::string CodeOf(Spot at, const std::string& value) const;
  void GrowTo(int rows);
  int SortMark();  // what headings show: sortColumn while the rows stand in that order, else 0
  void LockColumnsFrom(int first);
  std::vector<int> LoadColumns() const;  // from 0, -1: none of that name
  bool ImpliesDecimals(Spot at) const;

  // moving.cc
  enum class By { kKeys, kMouse, kDrag, kRightButton };
  void MoveTo(Spot to, By by, int modifiers = 0);
  void CurrentChanged(Spot before);
  void Leave(char code);
  void ReportLeftCell(Spot cell, char code);  // once for each action of the user
  void ReportExit(Spot cell, char code);      // the same, of a row or the grid
  void Report(int column, int row, std::string text, char code);
  void ReportCell(Spot at, char code) { Report(at.column + 1, at.row + 1, Read(at), code); }
  bool MoveByKey(const ui::Event& event);
  bool Stop(int key, bool back);
  void KeepCurrent();  // after columns or rows have gone
  // Cells have other places now. What somebody is doing there goes along, and what he has done that the program has
  // not heard of yet, and the column by which rows are sorted. What is chosen does so when people have moved them:
  // programs mean places.
  void Follow(const Moved& moved, MovedBy who = MovedBy::kProgram);
  void FollowInHand(const Moved& moved);
  void WillBeWritten(const Block& cells);  // by the program

  // editing.cc
  enum class Begin { kMarked, kAtEnd, kEmpty };
  bool Edit(Begin how, std::string_view typed = {});
  bool IsEntered() const { return editor_ || choices_; }  // something, into the cell in hand
  bool FindEdited();                                      // false when its record has gone
  void LoseEdited();
  void EndEdit(bool keeps, char code);
  void PlaceEditor();
  bool TakeInEditor(const ui::Event& event);
  bool TakeInCell(const ui::Event& event);
  bool TakeText(std::string_view typed);
  bool TakeCopyKey(int code);
  bool TakeBehindLost(const ui::Event& event);
  bool IsChecked(Spot at) const;
  void Toggle(Spot at, char code);
  bool OpenChoices();
  Box ChoicesPlace(int count) const;
  void PlaceChoices();
  void CloseChoices(bool chooses, char code);
  bool TakeInChoices(const ui::Event& event);
  static char CodeOfKey(const ui::Event& key);

  // mouse.cc
  void Press(const ui::Event& event);
  void PressCell(Spot at, Point place, bool twice, bool wasCurrent);
  void PressHeading(Spot at);
  GridCells NamedAt(Point place) const;
  void Move(const ui::Event& event);
  void Release(const ui::Event& event);
  void PointAt(Point place);
  void DragSelection(Point place);
  void AimColumn(Point place);
  void DropColumn(int from, int before);
  void Wheel(const ui::Event& event);
  void ScrollTo(const ui::Event& event);
  struct Edge {  // between two columns or rows, to be dragged
    bool isColumns = false;
    int index = -1;
  };
  std::optional<Edge> EdgeAt(Point place) const;
  void DragEdge(Point place);
  void FitColumn(int column);
  Box ButtonOf(Spot at) const;  // of a list or a lookup, in its cell
  Box BoxOf(Spot at) const;     // that is checked
  bool HasButton(Spot at) const;

  // copying.cc
  std::string CopiedText(Spot at) const;
  std::string CopiedText() const;  // of all that is selected

  // painter.cc
  friend class GridPainter;
  void LayOut();
  void PlaceBars();
  std::string ShownText(Spot at) const;
  const std::string* EmptyTextAt(Spot at) const;
  bool IsNumber(Spot at, std::string_view shown) const;
  std::string FontText(Spot at) const;
  Font FontOf(Spot at) const;
  ui::Colours ColoursOf(Spot at) const;

  // ui::Cells
  Size Count() const override { return {sheet_.columnCount(), sheet_.rowCount()}; }
  Point Current() const override { return {current_.column, current_.row}; }
  std::string Name(Point cell) const override;
  std::string Text(Point cell) const override;
  Box PlaceOf(Point cell) const override { return view_.SeenBox({cell.x, cell.y}); }

  Sheet sheet_;
  Viewport view_{sheet_};
  Selection selection_;
  Sheet::SortWish sortedBy_;          // how sortColumn was sorted
  std::optional<bool> isSorted_;      // still; none: rows have come since somebody looked
  Size cell_;                         // of a character, for which the sizes are
  Size headings_;                     // as they were before they were hidden
  Spot current_, target_;             // keys with Shift move the target and leave the current cell
  std::optional<Spot> lastSelected_;  // that a program was told
  std::deque<GridEvent> events_;
  // The last actions of the user for which a cell, and leaving a row or the grid, was reported.
  int cellReportedIn_ = -1, exitReportedIn_ = -1;
  bool canBeDragged_ = false;  // its cells, to another control
  bool isRetried_ = false;     // the program has sent the user back: he is not to leave unseen
  int tabIn_ = -1;             // the action that was a Tab: it may lead out of the grid

  std::unique_ptr<ui::DrawnView> drawn_;
  Box pane_;                                 // its place, with the frame
  std::unique_ptr<ui::ControlMaker> maker_;  // for what stands on it
  std::unique_ptr<ui::ScrollBarView> rightBar_, lowerBar_;
  std::unique_ptr<CellEditor> editor_;
  CellInHand edited_;
  Box editorFrame_;
  struct Choices;
  std::unique_ptr<Choices> choices_;
  CellInHand clicked_;  // which a second click may change, or letting its button go
  // Somebody was typing when the program took the cell away. He may not have seen that yet, and what he goes on typing
  // is meant for no other one.
  bool hasLostCell_ = false;

  struct Held {  // by the left button
    enum What { kNothing, kCells, kButton, kEdge, kHeading, kSelected, kDragged } what = kNothing;
    Spot at;                 // a heading, be it for its edge
    bool isColumns = false;  // the edge
    int from = 0;            // where it stands
    Point place;
    Box box;    // around what was pressed
    Spot drop;  // before which a moved column goes
  } held_;
  Spot pointed_{-2, -2};
};

}  // namespace vlt::gui
