#include "terminal/tty_view.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/encoding.h"
#include "base/line_drawing.h"

namespace vlt {
namespace {

// A cell that no program can make, for places whose content is not known.
constexpr Cell kNothing = {{0xFFFFFFFF}, '\0'};

// Equal cells between two changed ones that are cheaper to send than to jump over.
constexpr int kShortGap = 6;

bool IsPlainBlank(const Cell& cell) {
  return cell == Cell{};
}

// Control bytes never reach the tty.
void AppendCharacter(std::string& out, const Cell& cell) {
  char32_t c =
      cell.attributes.Has(kGraphics) ? LineDrawing(cell.character) : ToUnicode(cell.character);
  bool control = c < 0x20 || (c >= 0x7F && c < 0xA0);
  AppendUtf8(out, control ? U' ' : c);
}

// The number of one of the first 16 colours on a tty, where the dark ones come first.
int TtyColour(int index) {
  return index % 8 == 0 ? index : index < 8 ? index + 8 : index - 8;
}

int Nearest(Rgb colour) {
  static const Palette fixed;
  auto distance = [colour](Rgb other) {
    int red = colour.red - other.red, green = colour.green - other.green,
        blue = colour.blue - other.blue;
    return red * red + green * green + blue * blue;
  };
  int best = 0;
  for (int i = 1; i < Palette::kFixed; ++i)
    if (distance(fixed.At(i)) < distance(fixed.At(best))) best = i;
  return best;
}

// The 256 colours have a cube of 6 by 6 by 6 from 16 on.
int CubeColour(Rgb colour) {
  auto step = [](int value) { return value < 48 ? 0 : value < 115 ? 1 : (value - 35) / 40; };
  return 16 + 36 * step(colour.red) + 6 * step(colour.green) + step(colour.blue);
}

void AppendNumber(std::string& out, int number) {
  out += std::to_string(number);
}

}  // namespace

TtyView::TtyView(Output output, int columns, int lines, ColourDepth depth)
    : output_(std::move(output)), depth_(depth) {
  SetTtySize(columns, lines);
}

void TtyView::SetTtySize(int columns, int lines) {
  tellsSize_ = columns > 0 && lines > 0;
  ttyColumns_ = tellsSize_ ? columns : columns_;
  ttyLines_ = tellsSize_ ? lines : lines_;
}

void TtyView::Send() {
  if (!out_.empty()) output_(out_);
  out_.clear();
}

void TtyView::SendToDevice(std::string_view control) {
  Send();
  output_(control);
  Restart();
}

void TtyView::Show(Screen& screen) {
  screen.keepScrolled = true;
  if (columns_ != screen.columns() || lines_ != screen.lines()) {
    columns_ = screen.columns();
    lines_ = screen.lines();
    if (!tellsSize_) SetTtySize(0, 0);
    shown_.assign(static_cast<size_t>(columns_ * lines_), flowing_ ? Cell{} : kNothing);
    screen.scrolled.clear();
    screen.RepaintAll();
  }
  if (flowing_ && !screen.flowing()) TakeWholeTty();
  ScrollThrough(screen);
  const auto typingPlace = screen.typingPlace ? screen.typingPlace() : std::nullopt;
  const Point at = typingPlace.value_or(Point{screen.cursorColumn(), screen.cursorLine()});
  if (!flowing_) KeepInView(at.x, at.y);
  if (std::exchange(forgotten_, false)) screen.RepaintAll();
  auto changed = screen.Refresh();
  for (int line = 0; line < lines_; ++line)
    if (changed.test(static_cast<size_t>(line))) DrawLine(line, screen.Row(line), screen.palette);
  ShowCursor(screen);
  Send();
}

void TtyView::ForgetShown() {
  std::fill(shown_.begin(), shown_.end(), kNothing);
  forgotten_ = true;
}

// Everything that the tty shows goes up: as many line feeds as it has lines lead from any row to
// the last one and push exactly the rows above out.
void TtyView::TakeWholeTty() {
  out_ += "\x1b[0m";
  look_.clear();
  out_.append(static_cast<size_t>(ttyLines_), '\n');
  out_ += "\x1b[H";
  flowing_ = false;
  row_ = column_ = 0;
  ForgetShown();
}

// Lines that came and went since the last time are shown on their way, as any command's lines are,
// so that the tty's history has them all.
void TtyView::ScrollThrough(Screen& screen) {
  if (screen.scrolled.empty()) return;
  std::vector<std::vector<Cell>> gone = std::move(screen.scrolled);
  screen.scrolled.clear();
  screen.Refresh();
  screen.RepaintAll();
  // On a tty with room below the picture a line feed does not scroll, so there only the result
  // shows.
  if (!flowing_ && ttyLines_ > lines_) return;
  if (!flowing_) KeepInView(left_, toldAbove_ ? lines_ - 1 : 0);
  int total = static_cast<int>(gone.size()) + lines_;
  for (int i = 0; i < total; ++i) {
    if (i >= lines_) ScrollOneLine();
    const Cell* cells = i < static_cast<int>(gone.size())
                            ? gone[static_cast<size_t>(i)].data()
                            : screen.Row(i - static_cast<int>(gone.size()));
    const int line = std::min(i, lines_ - 1);
    if (!flowing_ && line >= top_ + ttyLines_) ScrollView();
    DrawLine(line, cells, screen.palette);
  }
  toldAbove_ = true;
}

// The next line of a picture with more lines than the tty: the first one in view goes into the
// tty's history.
void TtyView::ScrollView() {
  MoveTo(left_, top_ + ttyLines_ - 1);
  out_ += "\x1b[0m\n";
  look_.clear();
  ++top_;
  std::fill_n(Shown(top_ + ttyLines_ - 1), columns_, kNothing);
}

void TtyView::ScrollOneLine() {
  if (flowing_) {
    MoveInFlow(0, RowAt(0, lines_ - 1) + RowsOf(lines_ - 1));
    int gone = RowsOf(0);
    row_ -= gone;
    lowestRow_ -= gone;
  } else {
    MoveTo(left_, lines_ - 1);
    out_ += "\x1b[0m\n";
    look_.clear();
  }
  std::copy(shown_.begin() + columns_, shown_.end(), shown_.begin());
  std::fill(shown_.end() - columns_, shown_.end(), flowing_ ? Cell{} : kNothing);
}

// A tty smaller than the picture shows the part around the cursor.
void TtyView::KeepInView(int column, int line) {
  auto shift = [](int& first, int size, int all, int at) {
    int before = first;
    if (at < first) first = at;
    if (at >= first + size) first = at - size + 1;
    first = std::clamp(first, 0, std::max(0, all - size));
    return first != before;
  };
  bool moved = shift(left_, ttyColumns_, columns_, column);
  moved |= shift(top_, ttyLines_, lines_, line);
  if (!moved) return;
  ForgetShown();
  toldAbove_ = false;
}

// --- Drawing ---

void TtyView::DrawLine(int line, const Cell* cells, const Palette& palette) {
  Cell* shown = Shown(line);
  int from = flowing_ ? 0 : left_;
  int end = flowing_ ? columns_ : std::min(columns_, left_ + ttyColumns_);
  bool inView = flowing_ || (line >= top_ && line < top_ + ttyLines_);
  while (inView && from < end) {
    auto [old, fresh] = std::mismatch(shown + from, shown + end, cells + from);
    from = static_cast<int>(fresh - cells);
    if (from == end) break;
    int to = from + 1;  // behind the last changed cell
    for (int i = to; i < end && i - to < kShortGap; ++i)
      if (!(shown[i] == cells[i])) to = i + 1;
    DrawCells(from, line, cells + from, to - from, palette);
    from = to;
  }
  std::copy_n(cells, columns_, shown);
}

void TtyView::DrawCells(int column, int line, const Cell* cells, int count,
                        const Palette& palette) {
  MoveTo(column, line);
  // The end of a line that turns blank is cleared in one go, where the tty's own colour is meant.
  int blanks = 0;
  if (flowing_ && column + count == columns_ && ttyColumns_ >= columns_)
    while (blanks < count && IsPlainBlank(cells[count - 1 - blanks])) ++blanks;
  int visible = blanks > 4 ? count - blanks : count;
  for (int i = 0; i < visible; ++i) {
    SetLook(cells[i].attributes, palette);
    AppendCharacter(out_, cells[i]);
  }
  if (visible < count) {
    SetLook(Attributes{}, palette);
    out_ += "\x1b[K";
  }
  if (visible == 0) return;
  // Behind the last column the tty's cursor waits for the next character: no place to start from.
  int last = column + visible - 1;
  if (flowing_) {
    row_ = RowAt(last, line);
    lowestRow_ = std::max(lowestRow_, row_);
    column_ = last % ttyColumns_ + 1;
  } else {
    column_ = last - left_ + 1;
  }
  if (column_ >= ttyColumns_) column_ = kUnknown;
}

void TtyView::SetLook(Attributes attributes, const Palette& palette) {
  if (attributes == lookOf_ && !look_.empty()) return;
  lookOf_ = attributes;
  std::string before = std::move(look_);
  look_ = '0';
  if (attributes.Has(kUnderline)) look_ += ";4";
  if (attributes.Has(kBlink)) look_ += ";5";
  // Reversed text has the same two colours the other way round.
  if (attributes.Has(kReverse)) look_ += ";7";
  Attributes upright = attributes.With(kReverse, false);
  AppendColour(ShownForeground(upright), false, palette);
  AppendColour(ShownBackground(upright), true, palette);
  if (look_ == before) return;
  out_ += "\x1b[";
  out_ += look_;
  out_ += 'm';
}

// While lines flow, white on black means the tty's own two colours, whatever they are.
void TtyView::AppendColour(int index, bool behind, const Palette& palette) {
  bool fixed = index < Palette::kFixed && !palette.IsSet(index);
  if (flowing_ && fixed && index == (behind ? 0 : 7)) return;
  Rgb colour = palette.At(index);
  look_ += ';';
  if (fixed || depth_ == ColourDepth::k16) {
    int number = TtyColour(fixed ? index : Nearest(colour));
    AppendNumber(look_, (number < 8 ? 30 : 82) + number + (behind ? 10 : 0));
  } else if (depth_ == ColourDepth::k256) {
    look_ += behind ? "48;5;" : "38;5;";
    AppendNumber(look_, CubeColour(colour));
  } else {
    look_ += behind ? "48;2;" : "38;2;";
    for (int part : {colour.red, colour.green, colour.blue}) {
      AppendNumber(look_, part);
      look_ += ';';
    }
    look_.pop_back();
  }
}

// --- The tty's cursor ---

int TtyView::RowsOf(int line) const {
  if (ttyColumns_ >= columns_) return 1;
  const Cell* cells = &shown_[static_cast<size_t>(line * columns_)];
  int used = columns_;
  while (used > 1 && IsPlainBlank(cells[used - 1])) --used;
  return (used + ttyColumns_ - 1) / ttyColumns_;
}

int TtyView::RowAt(int column, int line) const {
  int row = column / ttyColumns_;
  for (int i = 0; i < line; ++i) row += RowsOf(i);
  return row;
}

void TtyView::MoveTo(int column, int line) {
  if (flowing_) return MoveInFlow(column % ttyColumns_, RowAt(column, line));
  int row = line - top_;
  column -= left_;
  if (row == row_ && column == column_) return;
  out_ += "\x1b[";
  AppendNumber(out_, row + 1);
  out_ += ';';
  AppendNumber(out_, column + 1);
  out_ += 'H';
  row_ = row;
  column_ = column;
}

void TtyView::MoveInFlow(int column, int row) {
  auto step = [this](int count, char direction) {
    if (count <= 0) return;
    out_ += "\x1b[";
    AppendNumber(out_, count);
    out_ += direction;
  };
  step(row_ - row, 'A');
  step(std::min(row, lowestRow_) - row_, 'B');
  if (row > lowestRow_) {
    // A new row takes the colour in force on some ttys.
    SetLook(Attributes{}, Palette{});
    out_ += '\r';
    out_.append(static_cast<size_t>(row - lowestRow_), '\n');
    lowestRow_ = row;
    column_ = 0;
  }
  row_ = row;
  if (column == column_) return;
  if (column == 0)
    out_ += '\r';
  else
    step(column + 1, 'G');
  column_ = column;
}

void TtyView::ShowCursor(const Screen& screen) {
  int column = screen.cursorColumn(), line = screen.cursorLine();
  bool visible = screen.caret != Caret::kHidden && column >= 0 && line >= 0 && column < columns_ &&
                 line < lines_;
  if (visible) MoveTo(column, line);
  if (visible == cursorHidden_) out_ += visible ? "\x1b[?25h" : "\x1b[?25l";
  cursorHidden_ = !visible;
  if (visible && caret_ != screen.caret) {
    constexpr std::array<std::string_view, 5> kShapes = {"", "\x1b[0 q", "\x1b[6 q", "\x1b[2 q",
                                                         "\x1b[4 q"};
    out_ += kShapes[static_cast<size_t>(screen.caret)];
    caret_ = screen.caret;
  }
}

// --- Others on the tty ---

void TtyView::Resized(int columns, int lines) {
  SetTtySize(columns, lines);
  if (flowing_) return;
  out_ += "\x1b[0m\x1b[H\x1b[2J";
  look_.clear();
  row_ = column_ = 0;
  ForgetShown();
}

void TtyView::Restart() {
  look_.clear();
  column_ = kUnknown;
  if (!flowing_ && !shown_.empty()) TakeWholeTty();
}

void TtyView::Leave(const Screen& screen) {
  if (!flowing_) {
    // Below the last line that shows anything, and not above the cursor.
    auto blank = [](const Cell& cell) {
      return cell.character == ' ' && ShownBackground(cell.attributes) == 0;
    };
    int below = lines_;
    while (below > 0 && std::all_of(Shown(below - 1), Shown(below - 1) + columns_, blank)) --below;
    below = std::max(below, screen.cursorLine() + (screen.cursorColumn() > 0 ? 1 : 0));
    MoveTo(left_, std::clamp(below, top_, top_ + ttyLines_ - 1));
    out_ += below < top_ + ttyLines_ ? "\x1b[0m" : "\x1b[0m\r\n";
  } else {
    out_ += "\x1b[0m";
  }
  look_.clear();
  if (cursorHidden_) out_ += "\x1b[?25h";
  if (caret_ != Caret::kNormal) out_ += "\x1b[0 q";
  cursorHidden_ = false;
  caret_ = Caret::kNormal;
  Send();
}

}  // namespace vlt
