// Where a line is typed on the screen. The text is written as cells: nothing that a person types or
// pastes acts as a mnemonic.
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
  // The field begins at the cursor. A long text goes on in the next lines, or, where the window may
  // not scroll or wrap, moves along in the rest of the line. limit is the longest text that may
  // come, 0 for any.
  InputField(Screen& screen, size_t limit, TerminalCopy* copy = nullptr);

  // So many places belong to it, whatever stands there so far: they are blanked with the next text.
  void Cover(size_t places) { drawn_ = std::max(drawn_, places); }
  // What one reads at its place.
  WrittenText Written() const;
  // Shows the text, with the screen's cursor at one of its places.
  void Draw(std::string_view text, size_t cursor);
  bool HasCursor() const;  // where it was drawn, or in another window that is none of its business
  // Where nothing stands below, lines that an event prints take this place. The field and what stands before it come
  // back below them; true when they had been away.
  void MakeRoom();
  bool ComeBack();
  // Its place in the picture; nothing when it isn't shown.
  std::optional<Point> Cursor() const;
  // Whether that place of the picture is on its line, or on one of them.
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
  // Its serial: an event may have opened another one meanwhile, or made it smaller.
  const int window_;
  int column_, line_;
  Point cursor_{-1, -1};  // where it was put last
  size_t limit_;
  size_t first_ = 0;  // of the text that moves along
  size_t drawn_ = 0;  // places to blank when the text gets shorter
  bool isAway_ = false;
  std::vector<Cell> before_;  // what stood before it then
};

}  // namespace vlt
