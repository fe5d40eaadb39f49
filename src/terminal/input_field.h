// The place on the screen where a line is being typed. Text is written as cells, so mnemonics in typed or
// pasted text have no effect.
#pragma once

#include <algorithm>
#include <optional>
#include <string_view>
#include <vector>

#include "terminal/old_value.h"
#include "terminal/screen.h"
#include "terminal/view.h"

namespace vlt {

class InputField {
 public:
  // The field begins at the cursor. A long text continues on the next lines. If the window doesn't scroll or
  // wrap, the text scrolls within the rest of the line. `limit`: the maximum length of the text; 0: no limit.
  InputField(Screen& screen, size_t limit, TerminalCopy* copy = nullptr);

  // Adds that many cells to the field, whatever they contain. They are cleared when the next text is drawn.
  void Cover(size_t places) { drawn_ = std::max(drawn_, places); }
  // Returns the text on the screen at the start of the field.
  WrittenText Written() const;
  // Displays the text and places the screen's cursor in it.
  void Draw(std::string_view text, size_t cursor);
  // True if the cursor is where Draw has placed it, or another window is current.
  bool HasCursor() const;
  // Allows an event handler to print while the user types. If the lines below the field are empty, MakeRoom
  // clears the field and the text before it, so that the output takes their place. ComeBack moves them below
  // the output, and returns true if they had been cleared.
  void MakeRoom();
  bool ComeBack();
  // Returns the cursor's position on the screen, or nothing if the field isn't displayed.
  std::optional<Point> Cursor() const;
  // Returns true if that screen cell belongs to the field's lines.
  bool Holds(Point cell) const;

  int column() const { return column_; }
  int line() const { return line_; }

 private:
  void Move(TextWindow& window, int column, int line);
  void Put(TextWindow& window, std::string_view text, bool continues = false);
  void SetLook(TextWindow& window, Attributes look);
  bool IsLastLine() const;
  bool IsInWindow() const { return screen_.window().serial == window_; }
  bool EndsInCorner(const TextWindow& w, std::string_view text) const;
  void DrawInLine(TextWindow& w, std::string_view text, size_t cursor);
  void DrawWrapped(TextWindow& w, std::string_view text, size_t cursor);

  Screen& screen_;
  TerminalCopy* const copy_;
  // Serial number of the window. An event handler may have opened another window in the meantime, or made
  // this one smaller.
  const int window_;
  int column_, line_;
  Point cursor_{-1, -1};  // last position set by Draw
  size_t limit_;
  size_t first_ = 0;  // first visible character of a scrolling text
  size_t drawn_ = 0;  // cells to clear when the text gets shorter
  bool isAway_ = false;
  std::vector<Cell> before_;  // cells before the field, saved by MakeRoom
};

}  // namespace vlt
