// Shows the screen on a tty with the escape sequences of the xterm family. Only what changed is
// sent.
//
// At first lines flow like those of any command: the picture hangs below whatever the tty showed
// before, and only relative moves reach it. When the program begins to use the screen as a screen,
// what was there goes up into the tty's own history and the picture takes the whole tty.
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
  // A tty of 0 by 0 tells no size: it shows all of the picture.
  TtyView(Output output, int columns, int lines, ColourDepth depth);

  void Show(Screen& screen) override;
  void Bell() override { output_("\a"); }
  void SendToDevice(std::string_view control) override;

  // The tty got another size, or somebody else has written on it: the next Show paints everything.
  void Resized(int columns, int lines);
  void Restart();
  void WasGivenBack();  // before Resized: its colours and its cursor are the usual ones
  void GoOnBelow();     // and a shell has written below the line that somebody types
  void SetTtySize(int columns, int lines);  // before Restart, when it may have changed meanwhile
  bool flowing() const { return flowing_; }
  Point CellAt(Point place) const { return {place.x + left_, place.y + top_}; }  // of the picture
  std::function<Sight()> whereLooked;  // without it: at the screen's cursor
  void KeyPressed();                   // what was shown until now has been seen
  bool erasesInColour = false;         // what it clears takes the colour behind the text in force
  // Leaves the tty to somebody else, with the cursor below the picture.
  void Leave(const Screen& screen);

 private:
  // The tty's column, when it isn't known; and when the last column is full and the next character goes on below.
  static constexpr int kUnknown = -1, kBehindEdge = -2;

  void TakeWholeTty();
  void ForgetShown();
  void ScrollThrough(Screen& screen);
  void ScrollOneLine();
  void ScrollView();
  void KeepInView(const Sight& sight);
  void MoveView(int left, int top);
  void MakeRows(int line, int rows);
  void DrawLine(int line, const Cell* cells, const Palette& palette);
  void DrawCells(int column, int line, const Cell* cells, int count, const Palette& palette);
  void SetLook(Attributes attributes, const Palette& palette);
  void AppendColour(int index, bool behind, const Palette& palette);
  void MoveTo(int column, int line);
  void MoveInFlow(int column, int row);
  void ShowCursor(const Sight& sight, Caret caret);
  void Send();

  Cell* Shown(int line) { return shown_.data() + line * columns_; }  // also behind the last one
  int RowsOf(const Cell* line) const;  // of the tty, which may be narrower than the picture
  int RowsOf(int line) const { return RowsOf(&shown_[static_cast<size_t>(line * columns_)]); }
  int RowAt(int column, int line) const;
  Point CellInFlow(int row, int column) const;
  void FollowPicture(Screen& screen);

  Output output_;
  std::string out_;
  int ttyColumns_ = 0, ttyLines_ = 0;
  bool tellsSize_ = false;
  ColourDepth depth_;

  // What the tty shows of the picture, cell by cell.
  int columns_ = 0, lines_ = 0;
  std::vector<Cell> shown_;
  bool forgotten_ = false;  // all lines must be drawn, changed or not
  bool flowing_ = true;
  int left_ = 0, top_ = 0;    // the part of a larger picture that is in view
  bool toldAbove_ = false;    // the tty's history has the lines above that part
  PrintedLines news_;         // since the last key
  bool hasFollowed_ = false;  // the view has moved for them: a clock must not make it jump

  // Where the tty's cursor is. While lines flow, rows are counted from the picture's first line.
  int row_ = 0, column_ = 0;
  int lowestRow_ = 0;  // reached so far; only a line feed leads further down
  std::string look_;   // the colours in force, as they were sent; empty when unknown
  Attributes lookOf_;  // the cell that they were for
  Caret caret_ = Caret::kNormal;
  bool cursorHidden_ = false;
};

}  // namespace vlt
