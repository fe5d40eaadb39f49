#include "terminal/tty_view.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/encoding.h"
#include "base/line_drawing.h"

namespace vlt {
namespace {

// A cell that programs can't create, for unknown contents.
constexpr Cell kNothing = {{0xFFFFFFFF}, '\0'};

// Maximum length of a gap of equal cells that is sent instead of moving the cursor.
constexpr int kShortGap = 6;

bool IsPlainBlank(const Cell& cell) {
  return cell == Cell{};
}

// A blank cell of which only the background colour is visible.
bool IsErased(const Cell& cell) {
  const Attributes look = cell.attributes;
  return cell.character == ' ' && !look.Has(kReverse) && !look.Has(kUnderline) &&
         !look.Has(kBlink) && !look.Has(kGraphics);
}

// Replaces control characters, which must not be sent to the tty.
void AppendCharacter(std::string& out, const Cell& cell) {
  char32_t c =
      cell.attributes.Has(kGraphics) ? LineDrawing(cell.character) : ToUnicode(cell.character);
  bool control = c < 0x20 || (c >= 0x7F && c < 0xA0);
  AppendUtf8(out, control ? U' ' : c);
}

// Returns the number of one of the first 16 colours on a tty, where the dark colours come first.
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

// Returns the nearest colour in the cube of 6 by 6 by 6, which begins at number 16 of the 256 colours.
int CubeColour(Rgb colour) {
  auto step = [](int value) { return value < 48 ? 0 : value < 115 ? 1 : (value - 35) / 40; };
  return 16 + 36 * step(colour.red) + 6 * step(colour.green) + step(colour.blue);
}

// Calculates which part of a range is visible if several places must be included.
class Part {
 public:
  Part(int size, int all) : size_(size), high_(std::max(0, all - size)) {}

  // Returns false if including it would hide earlier places.
  bool Include(int from, int to) {
    const int low = std::max(low_, to - size_), high = std::min(high_, from);
    if (low > high || from == to) return false;
    low_ = low;
    high_ = high;
    return true;
  }
  // When the user returns to the beginning, shows it completely, with the names of the fields.
  int Nearest(int first) const {
    return low_ == 0 && first > high_ ? 0 : std::clamp(first, low_, high_);
  }

 private:
  const int size_;
  int low_ = 0, high_;
};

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
  if (columns_ != screen.columns() || lines_ != screen.lines()) FollowPicture(screen);
  if (flowing_ && !screen.flowing()) TakeWholeTty();
  ScrollThrough(screen);
  auto changed = screen.Refresh();
  news_.Add(screen.TakePrinted());
  const ScrollTarget sight =
      whereLooked ? whereLooked() : ScrollTarget{{screen.cursorColumn(), screen.cursorLine()}};
  if (!flowing_) KeepInView(sight);
  for (int line = 0; line < lines_; ++line)
    if (forgotten_ || changed.test(static_cast<size_t>(line)))
      DrawLine(line, screen.Row(line), screen.palette);
  forgotten_ = false;
  ShowCursor(sight, screen.caret);
  Send();
}

// Adjusts to a new size of the picture. While lines flow, the old picture was completely displayed before.
void TtyView::FollowPicture(Screen& screen) {
  const bool isShown = flowing_ && columns_ > 0;
  columns_ = screen.columns();
  lines_ = screen.lines();
  if (!tellsSize_) SetTtySize(0, 0);
  shown_.assign(static_cast<size_t>(columns_ * lines_), flowing_ ? Cell{} : kNothing);
  screen.scrolled.clear();
  screen.RepaintAll();
  if (!isShown) return;
  screen.Refresh();
  for (int line = 0; line < lines_; ++line) std::copy_n(screen.Row(line), columns_, Shown(line));
  const int below = lowestRow_ - row_;
  row_ = RowAt(screen.cursorColumn(), screen.cursorLine());
  lowestRow_ = row_ + below;
}

void TtyView::KeyPressed() {
  news_ = {};
  hasFollowed_ = false;
}

void TtyView::ForgetShown() {
  std::fill(shown_.begin(), shown_.end(), kNothing);
  forgotten_ = true;
}

// Scrolls the old contents of the tty into its history. With as many line feeds as the tty has lines, the
// cursor moves from any row to the last one, and exactly the rows above it scroll out.
void TtyView::TakeWholeTty() {
  out_ += "\x1b[0m";
  look_.clear();
  out_.append(static_cast<size_t>(ttyLines_), '\n');
  out_ += "\x1b[H";
  flowing_ = false;
  row_ = column_ = 0;
  ForgetShown();
}

// Displays the lines that have scrolled out since the last update, like the output of any command, so that
// they are in the tty's history.
void TtyView::ScrollThrough(Screen& screen) {
  if (screen.scrolled.empty()) return;
  std::vector<std::vector<Cell>> gone = std::move(screen.scrolled);
  screen.scrolled.clear();
  screen.Refresh();
  screen.RepaintAll();
  // If the tty has more lines than the picture, a line feed doesn't scroll it. Only the result is displayed
  // then.
  if (!flowing_ && ttyLines_ > lines_) return;
  if (!flowing_) MoveView(left_, toldAbove_ ? std::max(0, lines_ - ttyLines_) : 0);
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

// Scrolls to the next line of a picture with more lines than the tty. The first visible line moves into the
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

// On a tty smaller than the picture, displays the part where the user is working, and as much as possible of
// the text printed since the last key: at least the newest line.
void TtyView::KeepInView(const ScrollTarget& sight) {
  Part columns(ttyColumns_, columns_), lines(ttyLines_, lines_);
  const auto& [cursor, around, always] = sight;
  columns.Include(cursor.x, cursor.x + 1);
  lines.Include(cursor.y, cursor.y + 1);
  columns.Include(around.column, around.right());
  lines.Include(around.line, around.bottom());
  const int top = lines.Nearest(top_);
  if (!news_.IsEmpty() && !hasFollowed_ && !lines.Include(news_.first, news_.last + 1))
    lines.Include(news_.newest, news_.newest + 1);
  hasFollowed_ |= lines.Nearest(top_) != top;
  MoveView(columns.Nearest(left_), lines.Nearest(top_));
}

void TtyView::MoveView(int left, int top) {
  if (left == left_ && top == top_) return;
  left_ = left;
  top_ = top;
  ForgetShown();
  toldAbove_ = false;
}

// --- Drawing ---

// Clears a line and all lines below it if the line needs another number of tty rows. Only the last line may
// grow in place.
void TtyView::MakeRows(int line, int rows) {
  const int before = RowsOf(line);
  if (rows == before) return;
  const bool isLast = std::all_of(Shown(line) + columns_, Shown(lines_), IsPlainBlank);
  if (isLast && rows > before) return;
  MoveInFlow(0, RowAt(0, line));
  SetLook(Attributes{}, Palette{});
  out_ += "\x1b[J";
  std::fill(Shown(line), Shown(lines_), Cell{});
  lowestRow_ = row_;
  forgotten_ = true;
}

void TtyView::DrawLine(int line, const Cell* cells, const Palette& palette) {
  if (flowing_ && ttyColumns_ < columns_) MakeRows(line, RowsOf(cells));
  Cell* shown = Shown(line);
  int from = flowing_ ? 0 : left_;
  int end = flowing_ ? columns_ : std::min(columns_, left_ + ttyColumns_);
  bool inView = flowing_ || (line >= top_ && line < top_ + ttyLines_);
  while (inView && from < end) {
    auto [old, fresh] = std::mismatch(shown + from, shown + end, cells + from);
    from = static_cast<int>(fresh - cells);
    if (from == end) break;
    int to = from + 1;  // after the last changed cell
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
  // Clears the blank end of a line with one sequence. It uses the current background colour if the tty
  // supports that.
  int blanks = 0;
  const Cell& end = cells[count - 1];
  const bool reachesEdge = flowing_ ? column + count == columns_ && ttyColumns_ >= columns_
                                    : column + count == left_ + ttyColumns_;
  if (reachesEdge && (flowing_ ? IsPlainBlank(end) : erasesInColour && IsErased(end)))
    while (blanks < count && cells[count - 1 - blanks] == end) ++blanks;
  int visible = blanks > 4 ? count - blanks : count;
  for (int i = 0; i < visible; ++i) {
    SetLook(cells[i].attributes, palette);
    AppendCharacter(out_, cells[i]);
  }
  if (visible < count) {
    SetLook(end.attributes, palette);
    out_ += "\x1b[K";
  }
  if (visible == 0) return;
  // After the last column, the tty's cursor waits for the next character, so its position can't be used.
  int last = column + visible - 1;
  if (flowing_) {
    row_ = RowAt(last, line);
    lowestRow_ = std::max(lowestRow_, row_);
    column_ = last % ttyColumns_ + 1;
  } else {
    column_ = last - left_ + 1;
  }
  if (column_ >= ttyColumns_) column_ = kBehindEdge;
}

void TtyView::SetLook(Attributes attributes, const Palette& palette) {
  if (attributes == lookOf_ && !look_.empty()) return;
  lookOf_ = attributes;
  std::string before = std::move(look_);
  look_ = '0';
  if (attributes.Has(kUnderline)) look_ += ";4";
  if (attributes.Has(kBlink)) look_ += ";5";
  // Inverted text uses the same two colours, exchanged.
  if (attributes.Has(kReverse)) look_ += ";7";
  Attributes upright = attributes.With(kReverse, false);
  AppendColour(ShownForeground(upright), false, palette);
  AppendColour(ShownBackground(upright), true, palette);
  if (look_ == before) return;
  out_ += "\x1b[";
  out_ += look_;
  out_ += 'm';
}

// While lines flow, white on black means the default colours of the tty.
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

int TtyView::RowsOf(const Cell* cells) const {
  if (ttyColumns_ >= columns_) return 1;
  int used = columns_;
  while (used > 1 && IsPlainBlank(cells[used - 1])) --used;
  return (used + ttyColumns_ - 1) / ttyColumns_;
}

int TtyView::RowAt(int column, int line) const {
  int row = column / ttyColumns_;
  for (int i = 0; i < line; ++i) row += RowsOf(i);
  return row;
}

Point TtyView::CellInFlow(int row, int column) const {
  int line = 0;
  for (; line + 1 < lines_ && row >= RowsOf(line); ++line) row -= RowsOf(line);
  return {row * ttyColumns_ + std::max(column, 0), line};
}

void TtyView::MoveTo(int column, int line) {
  if (flowing_) {
    const int row = RowAt(column, line);
    const bool goesOn = row > lowestRow_ && row == row_ + 1 && row > RowAt(0, line);
    if (goesOn && column_ == kBehindEdge) {
      // A line feed would separate the two rows for good. Without it, the tty can wrap the line again when it
      // is resized.
      SetLook(Attributes{}, Palette{});
      out_ += " \r";
      lowestRow_ = row_ = row;
      column_ = 0;
    }
    return MoveInFlow(column % ttyColumns_, row);
  }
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
    // On some ttys, a new row gets the current background colour.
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

void TtyView::ShowCursor(const ScrollTarget& sight, Caret caret) {
  const auto [column, line] = sight.cursor;
  if (sight.alwaysCursor && caret == Caret::kHidden) caret = Caret::kNormal;
  const bool visible =
      caret != Caret::kHidden && column >= 0 && line >= 0 && column < columns_ && line < lines_;
  if (visible) MoveTo(column, line);
  if (visible == cursorHidden_) out_ += visible ? "\x1b[?25h" : "\x1b[?25l";
  cursorHidden_ = !visible;
  if (visible && caret_ != caret) {
    constexpr std::array<std::string_view, 5> kShapes = {"", "\x1b[0 q", "\x1b[6 q", "\x1b[2 q",
                                                         "\x1b[4 q"};
    out_ += kShapes[static_cast<size_t>(caret)];
    caret_ = caret;
  }
}

// --- Others on the tty ---

void TtyView::Resized(int columns, int lines) {
  if (flowing_) {
    // Most ttys wrap their lines again, and the cursor stays on its character.
    const Point cursor = CellInFlow(row_, column_), lowest = CellInFlow(lowestRow_, 0);
    SetTtySize(columns, lines);
    row_ = RowAt(cursor.x, cursor.y);
    column_ = kUnknown;
    lowestRow_ = std::max(row_, RowAt(0, lowest.y) + RowsOf(lowest.y) - 1);
    return;
  }
  SetTtySize(columns, lines);
  out_ += "\x1b[0m\x1b[H\x1b[2J";
  look_.clear();
  row_ = column_ = 0;
  ForgetShown();
}

void TtyView::WasGivenBack() {
  look_.clear();
  cursorHidden_ = false;
  caret_ = Caret::kNormal;
}

// Draws the current line again at the position of the tty's cursor.
void TtyView::GoOnBelow() {
  if (!flowing_ || shown_.empty()) return;
  const int line = CellInFlow(row_, column_).y;
  std::fill(shown_.begin() + line * columns_, shown_.end(), Cell{});
  row_ = lowestRow_ = RowAt(0, line);
  column_ = kUnknown;
  forgotten_ = true;
}

void TtyView::Restart() {
  look_.clear();
  column_ = kUnknown;
  if (!flowing_ && !shown_.empty()) TakeWholeTty();
}

void TtyView::Leave(const Screen& screen) {
  if (!flowing_) {
    // Moves below the last line with visible contents, but not above the cursor. Lines that contain only the
    // background colour are cleared.
    const TextWindow& page = *screen.windows().front();
    const int grounds[] = {0, ShownBackground(page.normal), ShownBackground(page.attributes)};
    auto blank = [&grounds](const Cell& cell) {
      return cell.character == ' ' &&
             std::ranges::find(grounds, ShownBackground(cell.attributes)) != std::end(grounds);
    };
    int below = lines_;
    while (below > 0 && std::all_of(Shown(below - 1), Shown(below - 1) + columns_, blank)) --below;
    below = std::max(below, screen.cursorLine() + (screen.cursorColumn() > 0 ? 1 : 0));
    MoveTo(left_, std::clamp(below, top_, top_ + ttyLines_ - 1));
    out_ += below < top_ + ttyLines_ ? "\x1b[0m\x1b[J" : "\x1b[0m\r\n";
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
