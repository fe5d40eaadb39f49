// Displays the screen on a tty with the escape sequences of xterm. Only changes are sent.
//
// At first, lines flow like the output of any command: the picture is below the earlier contents of the tty,
// and only relative cursor movements are used. When the program begins to use the screen as a whole, the old
// contents scroll into the tty's history, and the picture takes the whole tty.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "terminal/sight.h"
#include "terminal/view.h"

namespace vlt {

enum class ColourDepth { k16, k256, kTrue };

class TtyView : public View {
 public:
  using Output = std::function<void(std::string_view)>;
  // Size 0 by 0: unknown. The tty then shows the whole picture.
  TtyView(Output output, int columns, int lines, ColourDepth depth);

  void Show(Screen& screen) override;
  void Bell() override { output_("\a"); }
  void SendToDevice(std::string_view control) override;

  // The tty was resized, or another program has written to it: the next Show paints everything.
  void Resized(int columns, int lines);
  void Restart();
  void WasGivenBack();  // call it before Resized: colours and cursor were reset
  void GoOnBelow();     // a shell has written below the line that is being typed
  void SetTtySize(int columns, int lines);  // call it before Restart if the size may have changed
  bool flowing() const { return flowing_; }
  // Converts a tty position to a cell of the picture.
  Point CellAt(Point place) const { return {place.x + left_, place.y + top_}; }
  std::function<ScrollTarget()> whereLooked;  // unset: the screen's cursor
  void KeyPressed();                          // the user has seen everything displayed so far
  bool erasesInColour = false;                // erased areas get the current background colour
  // Prepares the tty for another program, with the cursor below the picture.
  void Leave(const Screen& screen);

 private:
  // Special values of column_. kUnknown: the column isn't known. kBehindEdge: the last column is full, and
  // the next character wraps to the next line.
  static constexpr int kUnknown = -1, kBehindEdge = -2;

  void TakeWholeTty();
  void ForgetShown();
  void ScrollThrough(Screen& screen);
  void ScrollOneLine();
  void ScrollView();
  void KeepInView(const ScrollTarget& sight);
  void MoveView(int left, int top);
  void MakeRows(int line, int rows);
  void DrawLine(int line, const Cell* cells, const Palette& palette);
  void DrawCells(int column, int line, const Cell* cells, int count, const Palette& palette);
  void SetLook(Attributes attributes, const Palette& palette);
  void AppendColour(int index, bool behind, const Palette& palette);
  void MoveTo(int column, int line);
  void MoveInFlow(int column, int row);
  void ShowCursor(const ScrollTarget& sight, Caret caret);
  void Send();

  // Also valid for one line after the last.
  Cell* Shown(int line) { return shown_.data() + line * columns_; }
  // Number of tty rows that a line needs if the tty is narrower than the picture.
  int RowsOf(const Cell* line) const;
  int RowsOf(int line) const { return RowsOf(&shown_[static_cast<size_t>(line * columns_)]); }
  int RowAt(int column, int line) const;
  Point CellInFlow(int row, int column) const;
  void FollowPicture(Screen& screen);

  Output output_;
  std::string out_;
  int ttyColumns_ = 0, ttyLines_ = 0;
  bool tellsSize_ = false;
  ColourDepth depth_;

  // Contents of the tty, as cells of the picture.
  int columns_ = 0, lines_ = 0;
  std::vector<Cell> shown_;
  bool forgotten_ = false;  // draws all lines, even unchanged ones
  bool flowing_ = true;
  int left_ = 0, top_ = 0;  // visible part of a larger picture
  bool toldAbove_ = false;  // the lines above that part are in the tty's history
  PrintedLines news_;       // lines printed since the last key
  // The view has scrolled to these lines; it doesn't scroll again until the next key, so that a clock can't
  // make it jump.
  bool hasFollowed_ = false;

  // Position of the tty's cursor. While lines flow, rows are counted from the first line of the picture.
  int row_ = 0, column_ = 0;
  int lowestRow_ = 0;  // lowest row reached; only a line feed moves further down
  std::string look_;   // current attributes as they were sent; empty if unknown
  Attributes lookOf_;  // the attributes to which look_ belongs
  Caret caret_ = Caret::kNormal;
  bool cursorHidden_ = false;
};

}  // namespace vlt
