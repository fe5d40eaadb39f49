/*
 * Draws a line being typed into the cells of a text window, and repeats the output to a copy of
 * the terminal if there is one. Draw either scrolls the text sideways within one line, or wraps it
 * and pushes the window's content up. It keeps the number of covered cells in drawn_, from which
 * later calls work out what the field occupies. MakeRoom and ComeBack enclose output by the
 * program: they save and restore only the cells before the field, so the typed text needs another
 * Draw afterwards.
 */
#include "terminal/input_field.h"

#include <algorithm>

#include "base/mnemonic_code.h"
#include "base/text.h"

namespace vlt {

InputField::InputField(Screen& screen, size_t limit, TerminalCopy* copy)
    : screen_(screen),
      copy_(copy),
      window_(screen.window().serial),
      column_(screen.window().column()),
      line_(screen.window().line()),
      limit_(limit) {}

void InputField::Move(TextWindow& window, int column, int line) {
  window.MoveTo(column, line);
  if (copy_) copy_->Cells(column, line, {});
}

void InputField::Put(TextWindow& window, std::string_view text, bool continues) {
  // The copy comes first, because writing to the window moves the cursor whose position is passed
  // on.
  if (copy_) copy_->Cells(window.column(), window.line(), text);
  window.Put(text, continues);
}

void InputField::SetLook(TextWindow& window, Attributes look) {
  if (window.attributes == look) return;
  window.attributes = look;
  if (copy_) copy_->SetLook(look);
}

bool InputField::EndsInCorner(const TextWindow& w, std::string_view text) const {
  const int end = column_ + static_cast<int>(text.size()), width = w.area().width;
  // At column 70 of 80, a text of 10 characters ends at the edge. If it wraps and one more line
  // follows, the corner is reached with 90 characters: 70 + 90 = 80 * 2.
  if (w.modes & (kNoWrap | kNoScroll)) return end == width;
  return end == width * (w.lastLine() - line_ + 1);
}

WrittenText InputField::Written() const {
  const TextWindow& w = screen_.window();
  if (line_ > w.lastLine() || column_ > w.lastColumn()) return {};
  int column = column_, line = line_;
  const auto cell = [&] { return w.At(w.area().column + column, w.area().line + line); };
  WrittenText written{.beginsHere = column == 0 || !cell().continues};
  do {
    written.text += cell().character;
    // The text may go on at the left edge of the next line. The loop checks the line before it
    // reads the cell, because nothing follows the window's last cell.
    if (++column > w.lastColumn()) column = 0, ++line;
  } while (line <= w.lastLine() && cell().continues);
  return written;
}

bool InputField::HasCursor() const {
  const TextWindow& w = screen_.window();
  return !IsInWindow() || (w.column() == cursor_.x && w.line() == cursor_.y);
}

std::optional<Point> InputField::Cursor() const {
  const TextWindow& w = screen_.window();
  if (!IsInWindow() || cursor_.x < 0) return std::nullopt;
  return Point{w.place.column + w.area().column + cursor_.x,
               w.place.line + w.area().line + cursor_.y};
}

bool InputField::Holds(Point cell) const {
  const TextWindow& w = screen_.window();
  if (!IsInWindow()) return false;
  const Rectangle area = w.area();
  const int column = cell.x - w.place.column - area.column;
  const int line = cell.y - w.place.line - area.line - line_;
  // With 80 columns, 10 cells from column 70 give 80 / 80 = 1: the line after a full one counts
  // too, as the cursor may stand there.
  const int last = (column_ + static_cast<int>(drawn_)) / area.width;
  return column >= (line == 0 ? column_ : 0) && column < area.width && line >= 0 && line <= last;
}

// Returns false in windows with controls: there, programs print at positions of their own.
bool InputField::IsLastLine() const {
  const TextWindow& w = screen_.window();
  if (!w.layers.empty() || w.modes & kNoScroll) return false;
  const int last = line_ + (column_ + static_cast<int>(drawn_)) / w.area().width;
  for (int line = last + 1; line <= w.lastLine(); ++line) {
    const Cell* const cells = &w.At(w.area().column, w.area().line + line);
    if (!std::all_of(cells, cells + w.area().width, [](Cell c) { return c.character == ' '; }))
      return false;
  }
  return true;
}

void InputField::MakeRoom() {
  // A second call must not save the blanks in place of the text. A negative line means that the
  // beginning of the field has scrolled off the top.
  if (isAway_ || !IsInWindow() || line_ < 0 || !IsLastLine()) return;
  TextWindow& w = screen_.window();
  const bool isHere = cursor_.x < 0 ? w.column() == column_ && w.line() == line_ : HasCursor();
  if (!isHere) return;  // the program has moved the cursor elsewhere
  isAway_ = true;
  const Cell* const first = &w.At(w.area().column, w.area().line + line_);
  before_.assign(first, first + column_);
  const std::string blanks(static_cast<size_t>(column_) + drawn_, ' ');
  const auto width = static_cast<size_t>(w.area().width);
  for (size_t done = 0; done < blanks.size(); done += width) {
    w.MoveTo(0, line_ + static_cast<int>(done / width));
    Put(w, std::string_view(blanks).substr(done, width));
  }
  drawn_ = 0;
  Move(w, 0, line_);
}

bool InputField::ComeBack() {
  if (!isAway_ || !IsInWindow()) return false;
  isAway_ = false;
  TextWindow& w = screen_.window();
  // Output that ended within a line keeps that line, and the field starts on the next.
  if (w.column() > 0) {
    screen_.LineFeed();
    if (copy_) copy_->Mnemonic(MnemonicCode("LF"));
  }
  line_ = w.line();
  const Attributes look = w.attributes;
  for (size_t next, at = 0; at < before_.size(); at = next) {
    std::string text;
    for (next = at; next < before_.size() && before_[next].attributes == before_[at].attributes;)
      text += before_[next++].character;
    SetLook(w, before_[at].attributes);
    Put(w, text);
  }
  SetLook(w, look);
  return true;
}

void InputField::Draw(std::string_view text, size_t cursor) {
  TextWindow& w = screen_.window();
  const bool isGone = !IsInWindow() || column_ > w.lastColumn() || line_ > w.lastLine();
  if (isGone) return;
  // If there is no cell after a full field, the cursor stays on the last character.
  const bool isFull = limit_ > 0 && text.size() >= limit_ && cursor == text.size();
  if (isFull && EndsInCorner(w, text)) --cursor;
  if (w.modes & (kNoWrap | kNoScroll))
    DrawInLine(w, text, cursor);
  else
    DrawWrapped(w, text, cursor);
  cursor_ = {w.column(), w.line()};
}

void InputField::DrawInLine(TextWindow& w, std::string_view text, size_t cursor) {
  size_t width = static_cast<size_t>(w.area().width - column_);
  // Scrolls only as far as needed to keep the cursor visible. With 10 cells and the cursor at 12,
  // the first character is at least 3, which puts the cursor in the last cell.
  first_ = std::clamp(first_, cursor < width ? 0 : cursor - width + 1, cursor);
  std::string_view part = text.substr(std::min(first_, text.size()), width);
  w.MoveTo(column_, line_);
  Put(w, PadRight(part, std::max(part.size(), std::min(drawn_, width))));
  drawn_ = part.size();
  Move(w, column_ + static_cast<int>(cursor - first_), line_);
}

void InputField::DrawWrapped(TextWindow& w, std::string_view text, size_t cursor) {
  int width = w.area().width;
  // Blanks overwrite what a longer text left behind.
  std::string cells = PadRight(text, std::max(text.size(), drawn_));
  drawn_ = text.size();
  // The cursor may be one cell after the text, on a line of its own.
  int places = column_ + static_cast<int>(std::max(text.size(), cursor + 1));
  // With 80 columns and a field at column 70 of the last line, 10 characters and the cursor after
  // them need 81 places, so the window scrolls by one line and line_ moves up with the text. A
  // long text can make it negative.
  for (int below = line_ + (places - 1) / width - w.lastLine(); below > 0; --below, --line_) {
    Move(w, 0, w.lastLine());
    screen_.LineFeed();
    if (copy_) copy_->Mnemonic(MnemonicCode("LF"));
  }
  std::string_view rest = cells;
  for (int line = line_, column = column_; !rest.empty(); ++line, column = 0) {
    std::string_view part = rest.substr(0, static_cast<size_t>(width - column));
    rest.remove_prefix(part.size());
    if (line < 0 || line > w.lastLine()) continue;
    w.MoveTo(column, line);
    Put(w, part, line > line_);
  }
  int at = column_ + static_cast<int>(cursor);
  // The cursor may belong to a part that has scrolled off the top; it then stays on the first
  // line.
  Move(w, at % width, std::max(0, line_ + at / width));
}

}  // namespace vlt
