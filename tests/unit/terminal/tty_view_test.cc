// Whatever a program does, the tty must show the contents of the screen. A small terminal emulator
// replaces the tty.
#include "terminal/tty_view.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "base/error.h"
#include "base/text.h"
#include "platform/wait.h"
#include "terminal/mnemonics.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

// Replays the bytes that TtyView sends into a grid of characters, so that tests can compare what a
// user would see with the screen that Terminal keeps. Seat joins the two sides: programs' output
// goes into Terminal::Write, and a Flush makes the view send bytes, which arrive in
// Emulator::Take. Tests flush before they compare, because output may still be waiting in the
// terminal. Rows that scroll off the top collect in the history, and rows joined by automatic
// wrapping are marked, so both can be checked as well.
class Emulator {
 public:
  Emulator(int columns, int lines)
      : columns_(columns), lines_(lines), rows_(Rows(lines)), goesOn_(lines) {}

  // No state of a half-read sequence is kept between calls, so each escape sequence must lie
  // wholly within one call.
  void Take(std::string_view bytes) {
    sent += bytes.size();
    for (size_t i = 0; i < bytes.size(); ++i) {
      char c = bytes[i];
      if (c == '\r') {
        column = 0;
        wraps_ = false;
      } else if (c == '\n') {
        // An explicit newline ends the line here, even if an earlier text had wrapped from this
        // row. The column stays, as only \r resets it.
        goesOn_[static_cast<size_t>(row)] = false;
        Down();
      } else if (c == '\x1b') {
        // The byte after the escape is skipped as the opening bracket. For "\x1b[2;5H" at i = 0,
        // end is 5, the parameters are "2;5" and the final byte is H.
        size_t end = bytes.find_first_not_of("0123456789;?[ ", i + 1);
        Sequence(bytes.substr(i + 2, end - i - 2), bytes[end]);
        i = end;
      } else if (c != '\a') {
        Put(c);
      }
    }
  }
  std::string Row(int row) const { return rows_[static_cast<size_t>(row)]; }
  // Returns true if the next row belongs to the same line, and is wrapped with it again.
  bool GoesOn(int row) const { return goesOn_[static_cast<size_t>(row)]; }

  // Rows that scrolled off the top, oldest first, still padded with blanks to the full width.
  std::vector<std::string> history;
  int column = 0, row = 0;
  size_t sent = 0;

 private:
  std::vector<std::string> Rows(int count) const {
    return std::vector<std::string>(static_cast<size_t>(count),
                                    std::string(static_cast<size_t>(columns_), ' '));
  }
  // On the last row the grid moves instead of the cursor: the top row goes into the history and a
  // blank one is added below. goesOn_ shifts along, so that its marks stay with their rows.
  void Down() {
    wraps_ = false;
    if (row < lines_ - 1) {
      ++row;
      return;
    }
    history.push_back(rows_.front());
    rows_.erase(rows_.begin());
    rows_.push_back(Rows(1).front());
    goesOn_.erase(goesOn_.begin());
    goesOn_.push_back(false);
  }
  // Wrapping is delayed, as on real terminals. With 80 columns, the 80th character leaves the
  // cursor at column 79, and only the 81st moves to the next row and marks the two as one line. A
  // line that just fills the row thus costs no extra row.
  void Put(char c) {
    if (wraps_) {
      column = 0;
      goesOn_[static_cast<size_t>(row)] = true;
      Down();
    }
    rows_[static_cast<size_t>(row)][static_cast<size_t>(column)] = c;
    wraps_ = column == columns_ - 1;
    if (!wraps_) ++column;
  }
  void Sequence(std::string_view parameters, char final) {
    // A missing or zero parameter counts as 1. In "5;3", atoi stops at the semicolon and gives 5,
    // so H goes to row 4, column 2.
    int first = std::max(1, std::atoi(std::string(parameters).c_str()));
    size_t semicolon = parameters.find(';');
    // Looks and modes don't move the cursor, so they must return before a delayed wrap is dropped.
    if (final == 'm' || final == 'q' || final == 'h' || final == 'l') return;
    wraps_ = false;
    if (final == 'A') row = std::max(0, row - first);
    if (final == 'B') row = std::min(lines_ - 1, row + first);
    if (final == 'G') column = first - 1;
    if (final == 'H') {
      row = first - 1;
      column = semicolon == parameters.npos
                   ? 0
                   : std::atoi(std::string(parameters.substr(semicolon + 1)).c_str()) - 1;
    }
    if (final == 'J' && parameters == "2") rows_ = Rows(lines_);
    if (final == 'J') std::fill(rows_.begin() + row + 1, rows_.end(), Rows(1).front());
    // J shares this step with K: the rows below are already blank, and the rest of the cursor's
    // own row follows.
    if (final == 'K' || final == 'J')
      std::fill(rows_[static_cast<size_t>(row)].begin() + column,
                rows_[static_cast<size_t>(row)].end(), ' ');
    // The rows are indexed without checks, so a cursor outside the tty is reported here with the
    // sequence that sent it there.
    ASSERT_TRUE(row >= 0 && row < lines_ && column >= 0 && column < columns_)
        << parameters << final;
  }

  int columns_, lines_;
  std::vector<std::string> rows_;
  // Runs parallel to rows_. Only a wrap in Put sets a mark, so a view that moves the cursor to the
  // next row instead leaves none.
  std::vector<bool> goesOn_;
  bool wraps_ = false;  // the next character begins the next line
};

// The terminal has at least the screen's least size, so a smaller tty sees only a part of it. Both
// lambdas hold this, so a Seat must stay where it was built. The tty is declared before the
// terminal and so outlives it.
struct Seat {
  Seat(int columns, int lines) : tty(columns, lines) {
    auto view = std::make_unique<TtyView>([this](std::string_view bytes) { tty.Take(bytes); },
                                          columns, lines, ColourDepth::k256);
    // Taken before the move below, which leaves the local pointer empty.
    this->view = view.get();
    terminal =
        Terminal::OpenWith(Terminal::Kind::kHidden, wait, std::max(columns, Screen::kLeastColumns),
                           std::max(lines, Screen::kLeastLines), std::move(view));
    terminal->screen().beforeTakeOver = [this] { terminal->Flush(); };
  }
  std::string Model(int line) {
    std::string text;
    for (int i = 0; i < terminal->screen().columns(); ++i)
      text += terminal->screen().Row(line)[i].character;
    return text;
  }

  // A program can leave the cursor outside the screen. Its place on the tty then says nothing that
  // could be compared.
  bool CursorIsOnScreen() {
    const Screen& screen = terminal->screen();
    return screen.cursorColumn() >= 0 && screen.cursorColumn() < screen.columns() &&
           screen.cursorLine() >= 0 && screen.cursorLine() < screen.lines();
  }

  WaitPoint wait;
  Emulator tty;
  std::unique_ptr<Terminal> terminal;
  TtyView* view;
};

// Random sequences of output, cursor movements, scrolling, clearing and windows.
void PlayAtRandom(Seat& seat, unsigned seed, bool screenOnly) {
  // The same seed repeats the same steps, so the seed in a failure message is enough to replay it.
  std::mt19937 random(seed);
  auto pick = [&](unsigned below) { return random() % below; };
  // The order matters: without screenOnly only the first four are picked, which print lines and
  // don't address the screen.
  const char* kMnemonics[] = {"LF", "LF", "LF", "CR", "CL", "IC", "DC", "LI",
                              "LD", "BR", "ER", "CS", "CE", "WR", "WS", "RM"};
  for (int step = 0; step < 400; ++step) {
    std::string bytes;
    switch (pick(4)) {
      // Up to 199 equal letters, enough to wrap twice in 80 columns.
      case 0:
        bytes = std::string(pick(200), static_cast<char>('a' + pick(26)));
        break;
      case 1:
        bytes = "\x1b" + std::string(kMnemonics[pick(screenOnly ? 16 : 4)]);
        break;
      case 2:
        // The column and line are raw bytes and may be zero. The initializer list keeps them,
        // where a C string would end at the first zero. Without screenOnly the step writes
        // nothing.
        if (screenOnly)
          bytes = {27, '@', '2', static_cast<char>(pick(80)), static_cast<char>(pick(25))};
        break;
      default:
        if (screenOnly && pick(4) == 0)
          bytes = {27,
                   'm',
                   'n',
                   1,
                   6,
                   0,
                   static_cast<char>(pick(70)),
                   0,
                   static_cast<char>(pick(20)),
                   static_cast<char>(1 + pick(40)),
                   static_cast<char>(1 + pick(12))};
    }
    // Some random sequences are refused with an error. The tty must match the screen after those
    // too.
    try {
      seat.terminal->Write(bytes);
    } catch (const ValueError&) {
    }
    // Flushing only now and then lets several changes pile up, which the view must then show
    // together.
    if (pick(3) == 0) seat.terminal->Flush();
  }
  seat.terminal->Flush();
}

TEST(TtyView, ShowsWhatTheScreenSays) {
  for (unsigned seed = 1; seed <= 40; ++seed) {
    Seat seat(80, 25);
    PlayAtRandom(seat, seed, true);
    for (int line = 0; line < 25; ++line)
      ASSERT_EQ(seat.tty.Row(line), seat.Model(line)) << "line " << line << " of " << seed;
    // The rows are compared in any case, only the cursor's place is left out.
    if (!seat.CursorIsOnScreen()) continue;
    EXPECT_EQ(seat.tty.column, seat.terminal->screen().cursorColumn());
    EXPECT_EQ(seat.tty.row, seat.terminal->screen().cursorLine());
  }
}

TEST(TtyView, ASmallerTtyShowsThePartAroundTheCursor) {
  for (unsigned seed = 1; seed <= 40; ++seed) {
    Seat seat(60, 20);
    PlayAtRandom(seat, seed, true);
    if (!seat.CursorIsOnScreen()) continue;
    // The distance between the two cursors gives the visible part. With the screen's cursor at
    // column 70 and the tty's at 50, left is 20, and the rows must show columns 20 to 79.
    int left = seat.terminal->screen().cursorColumn() - seat.tty.column;
    int top = seat.terminal->screen().cursorLine() - seat.tty.row;
    for (int row = 0; row < 20; ++row)
      ASSERT_EQ(seat.tty.Row(row), seat.Model(row + top).substr(static_cast<size_t>(left), 60))
          << "row " << row << " of " << seed;
  }
}

// The names of the fields are on their left.
TEST(TtyView, ASmallerTtyGoesBackToTheBeginningOfAForm) {
  Seat seat(40, 12);
  const std::string at = "\x1b@2";
  seat.terminal->Write(
      "\x1b"
      "CSName:" +
      at + "\x46\x14");
  seat.terminal->Flush();
  EXPECT_EQ(TrimRight(seat.tty.Row(0)), "");
  seat.terminal->Write(at + "\x0A\x02");
  seat.terminal->Flush();
  EXPECT_EQ(TrimRight(seat.tty.Row(0)), "Name:");
}

// The screen has one line more than the tty. New output becomes visible once, together with the
// cursor.
TEST(TtyView, ASmallerTtyShowsWhatWasPrintedSinceTheLastKey) {
  Seat seat(80, 24);
  const auto print = [&](int line, const std::string& text) {
    seat.terminal->Write("\x1b@2" + std::string{'\0', static_cast<char>(line)} + text +
                         "\x1b@2\x05\x03");
    seat.terminal->Flush();
  };
  seat.terminal->Write(
      "\x1b"
      "CS");
  print(0, "title");
  EXPECT_EQ(TrimRight(seat.tty.Row(0)), "title");
  EXPECT_EQ(seat.view->CellAt({4, 3}), (Point{4, 3}));
  seat.view->KeyPressed();
  print(24, "No such customer.");
  EXPECT_EQ(TrimRight(seat.tty.Row(23)), "No such customer.");
  EXPECT_EQ(seat.tty.row, 2);
  EXPECT_EQ(seat.view->CellAt({4, 3}), (Point{4, 4}));
  print(0, "12:01");  // a clock doesn't make the view jump
  EXPECT_EQ(TrimRight(seat.tty.Row(23)), "No such customer.");
  seat.view->KeyPressed();
  print(0, "12:02");
  EXPECT_EQ(TrimRight(seat.tty.Row(0)), "12:02");
}

TEST(TtyView, LinesFlowIntoTheHistoryUntilAProgramTakesTheScreen) {
  Seat seat(80, 25);
  seat.tty.Take("$ ./run\r\n");
  std::string expected = "$ ./run\n";
  for (int i = 0; i < 3000; ++i) {
    std::string line = "line " + std::to_string(i);
    seat.terminal->Write(line + "\n");
    if (i % 7 == 0) seat.terminal->Flush();
    expected += line + "\n";
  }
  seat.terminal->Write(
      "\x1b"
      "CS"
      "form");
  seat.terminal->Flush();
  // The blank after the word shows that the old line was cleared from the row.
  EXPECT_EQ(seat.tty.Row(0).substr(0, 5), "form ");
  std::string history;
  // For a blank row find_last_not_of returns npos, and npos + 1 is 0, so the row becomes an empty
  // line.
  for (const std::string& row : seat.tty.history)
    history += row.substr(0, row.find_last_not_of(' ') + 1) + "\n";
  EXPECT_EQ(history.substr(0, expected.size()), expected);
  // One blank row more is tolerated.
  EXPECT_LE(history.size(), expected.size() + 1);
}

// With any background colour.
TEST(TtyView, TheShellGoesOnBelowTheLastWords) {
  for (const std::string page : {"\x1b"
                                 "CS",
                                 "\x1b"
                                 "B7\x1b"
                                 "CS",
                                 "\x1b"
                                 "B7\x1b"
                                 "DF\x1b"
                                 "CS"}) {
    Seat seat(80, 25);
    seat.terminal->Write(page + "3 orders are in");
    seat.terminal->Flush();
    seat.view->Leave(seat.terminal->screen());
    // These bytes come from the shell, so Leave must have put the cursor at the start of the row
    // below the text.
    seat.tty.Take("$ ");
    EXPECT_EQ(seat.tty.Row(0).substr(0, 15), "3 orders are in") << page;
    EXPECT_EQ(seat.tty.Row(1).substr(0, 2), "$ ") << page;
  }
}

TEST(TtyView, LinesBehindAClearedScreenReachTheHistoryOfASmallTtyToo) {
  Seat seat(80, 24);  // the screen has 25 lines
  std::string expected;
  seat.terminal->Write(
      "\x1b"
      "CS");
  for (int i = 0; i < 100; ++i) {
    std::string line = "line " + std::to_string(i);
    seat.terminal->Write(line + "\n");
    if (i % 7 == 0) seat.terminal->Flush();
    // The last lines are still on the screen at the end. 70 stays clear of the exact number that
    // has scrolled out.
    if (i < 70) expected += line + "\n";
  }
  seat.terminal->Flush();
  std::string history;
  // Rows that don't begin with a printed line, such as blank ones, are passed over.
  for (const std::string& row : seat.tty.history)
    if (row[0] == 'l') history += row.substr(0, row.find_last_not_of(' ') + 1) + "\n";
  EXPECT_EQ(history.substr(0, expected.size()), expected);
}

TEST(TtyView, ANarrowTtyKnowsWhichRowsAreOneLine) {
  Seat seat(30, 10);
  const auto print = [&](std::string_view text) {
    seat.terminal->Write(text);
    seat.terminal->Flush();
  };
  // 30 letters fill row 0 and 10 go to row 1. Each is flushed alone, yet the tty itself must do
  // the wrapping, or the mark is missing.
  for (int i = 0; i < 40; ++i) print("x");
  EXPECT_TRUE(seat.tty.GoesOn(0));
  print(
      "\x1b"
      "CR\x1b"
      "CLshort");
  print("\nnext");
  EXPECT_FALSE(seat.tty.GoesOn(0));
  EXPECT_EQ(TrimRight(seat.tty.Row(0)), "short");
  EXPECT_EQ(TrimRight(seat.tty.Row(1)), "next");
}

TEST(TtyView, LongLinesFlowOnANarrowTty) {
  for (unsigned seed = 1; seed <= 40; ++seed) {
    Seat seat(33, 10);
    PlayAtRandom(seat, seed, false);
    std::string shown;
    for (int row = 0; row < 10; ++row) shown += seat.tty.Row(row);
    // The end of the screen, wrapped to rows of 33 columns.
    std::string expected;
    for (int line = 0; line <= seat.terminal->line(); ++line) {
      std::string text = seat.Model(line);
      size_t used = std::max<size_t>(1, text.find_last_not_of(' ') + 1);
      // Rounds up to whole rows: 40 used columns become 72 / 33 * 33 = 66. A blank line counts as
      // one used column and still takes a row of 33.
      text.resize((used + 32) / 33 * 33, ' ');
      expected += text;
    }
    shown = TrimRight(shown);
    expected = TrimRight(expected);
    // Both texts end with the last output, but may begin at different lines, so only their common
    // length is compared, from the end.
    size_t compared = std::min(shown.size(), expected.size());
    ASSERT_EQ(shown.substr(shown.size() - compared), expected.substr(expected.size() - compared))
        << seed;
  }
}

TEST(TtyView, PaintsEverythingAfterAChangeOfSizeOrAnotherProgram) {
  Seat seat(80, 25);
  seat.terminal->Write(
      "\x1b"
      "CS"
      "form");
  seat.terminal->Flush();
  for (bool resized : {true, false}) {
    // Written past the view, which can't know that row 0 has changed. The flush repairs it only if
    // everything is painted again, even when the size is the same.
    seat.tty.Take("\x1b[Hnoise");
    if (resized)
      seat.view->Resized(80, 25);
    else
      seat.view->Restart();
    seat.terminal->Flush();
    EXPECT_EQ(seat.tty.Row(0), seat.Model(0));
  }
}

TEST(TtyView, SendsOnlyWhatChanged) {
  Seat seat(80, 25);
  seat.terminal->Write(
      "\x1b"
      "CS");
  for (int line = 0; line < 24; ++line) seat.terminal->Write(std::string(79, 'x') + "\n");
  seat.terminal->Flush();
  size_t before = seat.tty.sent;
  seat.terminal->Write("\x1b@2\x05\x05y");
  seat.terminal->Flush();
  EXPECT_LT(seat.tty.sent - before, 10u);
  // Nothing has changed since, so the same limit holds for both flushes together.
  seat.terminal->Flush();
  EXPECT_LT(seat.tty.sent - before, 10u);
}

}  // namespace
}  // namespace vlt
