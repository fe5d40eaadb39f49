/*
 * Keeps a window's text in one array of cells and finds each line through rows_, so that scrolling
 * a full-width area only reorders indices. Text output, clearing and rolling work within area_,
 * mostly from the cursor on, while Change and the frame functions address the whole window. Writes
 * widen the line range in changes_, which TakeChanges hands out and empties. Whatever writes cells
 * must also keep reach_ high enough, or BlankLine leaves old text behind.
 */
#include "terminal/text_window.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "base/line_drawing.h"

namespace vlt {

TextWindow::TextWindow(int n, Rectangle where, Attributes look)
    : number(n),
      place(where),
      frameless{0, 0, where.width, where.height},
      attributes(look),
      normal(look),
      area_(frameless),
      cells_(static_cast<size_t>(where.width) * static_cast<size_t>(where.height), Cell{look, ' '}),
      reach_(static_cast<size_t>(where.height), kWhole),
      rows_(static_cast<size_t>(where.height)),
      changes_{0, where.height - 1} {
  // Line n starts in row n. The indices are bytes, which limits a window to 256 lines.
  std::iota(rows_.begin(), rows_.end(), uint8_t{0});
}

void TextWindow::SetArea(Rectangle area) {
  area_ = area;
  // The counts start at the area's left edge, so they mean nothing once that edge moves.
  std::ranges::fill(reach_, kWhole);
  MoveTo(0, 0);
}

// Takes window coordinates, so it also gets at the frame. The line is marked before the caller
// writes through the reference.
Cell& TextWindow::Change(int column, int line) {
  Reach(line) = kWhole;
  changes_ = {std::min(changes_.first, line), std::max(changes_.last, line)};
  return cells_[Index(column, line)];
}

void TextWindow::Mark(int first, int last) {
  changes_ = {std::min(changes_.first, area_.line + first),
              std::max(changes_.last, area_.line + last)};
}

TextWindow::Lines TextWindow::TakeChanges() {
  Lines taken = changes_;
  changes_ = {place.height, -1};
  return taken;
}

size_t TextWindow::Put(std::string_view characters, bool continues) {
  const size_t count = std::min(characters.size(), static_cast<size_t>(area_.width - column_));
  // Also covers a cursor after the last column: nothing is written until it is moved.
  if (count == 0) return 0;
  const int line = area_.line + line_;
  const size_t row = rows_[static_cast<size_t>(line)];
  Cell* const first =
      &cells_[row * static_cast<size_t>(place.width) + static_cast<size_t>(area_.column + column_)];
  Cell* const end = std::transform(characters.begin(), characters.begin() + count, first,
                                   [look = attributes](char character) {
                                     return Cell{look, character, true};
                                   });
  // The loop has joined each cell to the one before; for the first, the caller decides.
  first->continues = continues;
  column_ += static_cast<int>(count);
  // The rest of an overwritten text begins here, or on the next line.
  if (column_ < area_.width) {
    end->continues = false;
  } else if (line_ < lastLine()) {
    AreaLine(line_ + 1)->continues = false;
  }
  // Counts exactly instead of setting kWhole, so that short lines stay cheap to blank: 5
  // characters at the start of a blank line give 5.
  reach_[row] = std::max(reach_[row], static_cast<uint8_t>(column_));
  Mark(line_, line_);
  return count;
}

void TextWindow::Clear() {
  MoveTo(0, 0);
  ClearToEnd();
}

void TextWindow::ClearToEnd() {
  ClearLine();
  for (int line = line_ + 1; line < area_.height; ++line) BlankLine(line);
  Mark(line_, lastLine());
}

void TextWindow::ClearLine() {
  std::fill_n(AreaLine(line_) + column_, area_.width - column_, Blank());
  Mark(line_, line_);
}

// Dim cells are the protected ones and keep their text. The cursor stays where it is.
void TextWindow::ClearUnprotected() {
  for (int line = 0; line < area_.height; ++line)
    std::replace_if(
        AreaLine(line), AreaLine(line) + area_.width,
        [](const Cell& cell) { return !cell.attributes.Has(kDim); }, Blank());
  Mark(0, lastLine());
}

// Copies only the columns that differ from a blank line. Programs scroll many lines that nobody sees, and
// most lines are short.
void TextWindow::BlankLine(int line) {
  const size_t width = static_cast<size_t>(area_.width);
  if (blanks_.size() < width || blanks_.front() != Blank()) {
    blanks_.assign(width, Blank());
    // Rows blanked earlier hold the former attributes, so their low counts would leave those cells
    // unchanged.
    std::ranges::fill(reach_, kWhole);
  }
  // With 80 columns, a count of 5 copies 5 blanks, and kWhole copies all 80.
  const size_t written = std::exchange(Reach(area_.line + line), uint8_t{0});
  std::copy_n(blanks_.begin(), std::min(written, width), StartOf(line));
}

void TextWindow::RollUp(int first) {
  // Whole rows can change places only if the area spans them; otherwise the cells beside it, such
  // as a frame, would move too. With first = 1, rows 0 1 2 3 become 0 2 3 1, and row 1 is then
  // blanked as the last line.
  if (area_.width == place.width) {
    auto from = rows_.begin() + area_.line + first;
    std::rotate(from, from + 1, rows_.begin() + area_.bottom());
  } else {
    for (int line = first; line < lastLine(); ++line)
      std::copy_n(AreaLine(line + 1), area_.width, AreaLine(line));
  }
  BlankLine(lastLine());
  Mark(first, lastLine());
}

void TextWindow::RollDown(int first) {
  if (area_.width == place.width) {
    auto end = rows_.begin() + area_.bottom();
    std::rotate(rows_.begin() + area_.line + first, end - 1, end);
  } else {
    // From the bottom up, so that each line is copied before it is overwritten.
    for (int line = lastLine(); line > first; --line)
      std::copy_n(AreaLine(line - 1), area_.width, AreaLine(line));
  }
  BlankLine(first);
  Mark(first, lastLine());
}

void TextWindow::InsertCharacter() {
  Cell* line = AreaLine(line_);
  // After the shift a blank precedes this character, so it begins a new text. The line's last
  // character is lost.
  line[column_].continues = false;
  std::copy_backward(line + column_, line + area_.width - 1, line + area_.width);
  line[column_] = Blank();
  Mark(line_, line_);
}

void TextWindow::DeleteCharacter() {
  Cell* line = AreaLine(line_);
  // If the deleted character began a text, its successor begins it now.
  if (column_ < lastColumn()) line[column_ + 1].continues &= line[column_].continues;
  std::copy(line + column_ + 1, line + area_.width, line + column_);
  line[area_.width - 1] = Blank();
  Mark(line_, line_);
}

void TextWindow::DrawFrame() {
  int right = place.width - 1, bottom = place.height - 1;
  auto draw = [&](int column, int line, LineGlyph glyph) {
    Change(column, line) = {attributes.With(kGraphics), static_cast<char>(glyph)};
  };
  for (int column = 1; column < right; ++column) {
    draw(column, 0, LineGlyph::kHorizontal);
    draw(column, bottom, LineGlyph::kHorizontal);
  }
  for (int line = 1; line < bottom; ++line) {
    draw(0, line, LineGlyph::kVertical);
    draw(right, line, LineGlyph::kVertical);
  }
  draw(0, 0, LineGlyph::kTopLeft);
  draw(right, 0, LineGlyph::kTopRight);
  draw(0, bottom, LineGlyph::kBottomLeft);
  draw(right, bottom, LineGlyph::kBottomRight);

  // Leaves the corners free: 20 columns show at most 18 characters, and a title of 6 begins in
  // column 7.
  std::string_view shown = std::string_view(title).substr(0, static_cast<size_t>(right - 1));
  int column = (place.width - static_cast<int>(shown.size())) / 2;
  for (char c : shown) Change(column++, 0) = {attributes.With(kGraphics, false), c};
}

void TextWindow::ClearFrame() {
  const int right = place.width - 1, bottom = place.height - 1;
  // Between the upper and lower edge the step is `right`, which visits just the outer cells: 0 and
  // 79 of 80 columns.
  for (int line = 0; line <= bottom; ++line)
    for (int column = 0; column <= right; column += line == 0 || line == bottom ? 1 : right)
      Change(column, line) = Blank();
}

void TextWindow::DrawTitleBar() {
  size_t width = static_cast<size_t>(place.width);
  std::string_view shown = std::string_view(title).substr(0, width);
  std::string text(width, ' ');
  text.replace((width - shown.size()) / 2, shown.size(), shown);
  Attributes look = attributes.With(kReverse).With(kGraphics, false);
  for (int column = 0; column < place.width; ++column)
    Change(column, 0) = {look, text[static_cast<size_t>(column)]};
}

}  // namespace vlt
