/*
 * Inverts the selected cells in a copy of a window's row, and reads the selected cells of the
 * screen as text; both clip the selection first.
 */
#include "window/mark.h"

#include "base/text.h"

namespace vlt {

const Cell* Mark::RowOf(const TextWindow& window, int line) {
  const Rectangle& place = window.place;
  const Box marked = cells_.Common({place.column, place.line + line, place.width, 1});
  const Cell* row = window.Row(line);
  if (marked.IsEmpty()) return row;
  // The window's own cells stay unchanged. The returned pointer holds only until the next marked
  // row overwrites this buffer.
  row_.assign(row, row + place.width);
  // With the window at column 10, marked screen columns 12 to 14 become indexes 2 to 4.
  for (int x = marked.x - place.column; x < marked.right() - place.column; ++x) {
    Attributes& look = row_[static_cast<size_t>(x)].attributes;
    look = look.With(kReverse, !look.Has(kReverse));
  }
  return row_.data();
}

// Line-drawing characters become spaces.
std::string Mark::Text(Screen& screen) const {
  screen.Refresh();
  std::string text;
  const Box marked = cells_.Common({0, 0, screen.columns(), screen.lines()});
  for (int line = marked.y; line < marked.bottom(); ++line) {
    std::string row;
    for (int x = marked.x; x < marked.right(); ++x) {
      const Cell& cell = screen.Row(line)[x];
      row += cell.attributes.Has(kGraphics) ? ' ' : cell.character;
    }
    text.append(TrimRight(row)).append("\r\n");
  }
  return text;
}

}  // namespace vlt
