// The terminal as programs and users see it: the tests print bytes and type keys, and check the
// screen, the cursor and the line that was read.
#include "terminal/terminal.h"

#include <gtest/gtest.h>

#include <cstring>

#include "base/error.h"
#include "base/number.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/wait.h"
#include "project_files.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/stream_view.h"
#include "terminal/text_dialogs.h"

namespace vlt {
namespace {

using namespace std::string_literals;

// Turns a thrown ValueError into a value that a test can compare. Exceptions of other types pass
// through and fail the test.
Error ErrorOf(const std::function<void()>& action) {
  try {
    action();
  } catch (const ValueError& e) {
    return e.error;
  }
  return Error::Busy;  // none of these actions raises this error
}

// Gives each test a hidden terminal. Print feeds it the bytes of a program, Type queues keys and
// then reads a line, and Line and Look examine the composed screen.
class TerminalTest : public testing::Test {
 protected:
  // Returns a mnemonic such as 'CS' as a program prints it.
  static std::string M(const char (&letters)[3]) { return "\x1b"s + letters; }

  // Builds the sequence that opens a window. The position takes two bytes for each coordinate,
  // high byte first, so that it can be negative: -3 becomes FF FD. Width and height take one byte
  // each, and the rest can hold a number or a title.
  static std::string Window(int x, int y, int width, int height, const std::string& rest = "") {
    std::string data = {static_cast<char>(x >> 8), static_cast<char>(x),
                        static_cast<char>(y >> 8), static_cast<char>(y),
                        static_cast<char>(width),  static_cast<char>(height)};
    return Sequence(1, data + rest);
  }
  // Returns what may follow a window's size: its number, the length of the title, the title, and
  // two bytes FF. "T" becomes 00 01 54 FF FF.
  static std::string Titled(const std::string& title, int number = 0) {
    return std::string(1, static_cast<char>(number)) + static_cast<char>(title.size()) + title +
           "\xFF\xFF";
  }
  // The length is a single byte, so the data can have 255 bytes at most.
  static std::string Sequence(int kind, const std::string& data) {
    return "\x1bmn"s + static_cast<char>(kind) + static_cast<char>(data.size()) + data;
  }

  void Print(const std::string& bytes) { terminal->Write(bytes); }
  Error PrintError(const std::string& bytes) {
    return ErrorOf([&] { terminal->Write(bytes); });
  }
  // Returns the visible text of a line without the blanks at its end. In a blank line,
  // find_last_not_of returns npos, and adding 1 gives length 0.
  std::string Line(int line) {
    terminal->screen().Refresh();
    const Cell* cells = terminal->screen().Row(line);
    std::string text;
    for (int i = 0; i < terminal->screen().columns(); ++i) text += cells[i].character;
    return text.substr(0, text.find_last_not_of(' ') + 1);
  }
  // Refreshes first, as Line does, so that the cell shows what the windows on top leave visible.
  Attributes Look(int column, int line) {
    terminal->screen().Refresh();
    return terminal->screen().Row(line)[column].attributes;
  }
  std::pair<int, int> Cursor() { return {terminal->column(), terminal->line()}; }

  // Queues the keys before it reads, so the read finds them waiting. Keys after the end of the
  // line stay in the ring for the next read.
  LineInput Type(const std::string& keys, const LineRequest& request = {}) {
    terminal->ring().Put(keys);
    return terminal->ReadLine(request);
  }

  // Must be declared before the terminal, which is created with it and destroyed before it.
  WaitPoint wait;
  std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
};

TEST_F(TerminalTest, PositionsAreBytesAndMnemonicsAreLetters) {
  Print("\x1b@2\x0A\x05");
  EXPECT_EQ(Cursor(), std::pair(10, 5));
  Print("\x1b@1\x03");
  EXPECT_EQ(Cursor(), std::pair(3, 5));
  Print("\x1b\x02\x07\x06");
  EXPECT_EQ(Cursor(), std::pair(7, 6));
  Print(M("2D"));
  EXPECT_EQ(Cursor(), std::pair(7, 6));
  Print("\x1b");  // a sequence may arrive in pieces
  Print("@2\x01");
  Print("\x02!");
  EXPECT_EQ(Line(2), " !");
}

TEST_F(TerminalTest, WindowsRestoreWhatTheyCover) {
  for (int i = 0; i < 10; ++i) Print("0123456789" + M("BR") + "reversed" + M("ER") + "\n");
  Print(Window(5, 2, 3, 3, Titled("T")));
  // The frame takes one cell on each side of the 3 by 3 window, so one cell is left, and column 1
  // is already outside.
  EXPECT_EQ(terminal->columns(), 1);
  EXPECT_EQ(terminal->lines(), 1);
  EXPECT_EQ(PrintError("\x1b@1\x01"), Error::Position);
  EXPECT_EQ(Line(2), "01234ATB89reversed");  // the title is in a frame of line-drawing characters
  EXPECT_TRUE(Look(5, 2).Has(kGraphics));
  EXPECT_EQ(Line(3), "01234F6F89reversed");  // a new window shows what it covers
  Print("\xE4" + M("WR"));
  // The frame and the letter printed inside are gone again, with the attributes of the covered
  // cells restored too.
  EXPECT_EQ(Line(3), "0123456789reversed");
  EXPECT_EQ(Look(5, 2), Attributes{});
  EXPECT_TRUE(Look(12, 2).Has(kReverse));
  EXPECT_EQ(Cursor(), std::pair(0, 10));
  EXPECT_EQ(PrintError(M("WR")), Error::NotAllowed);
}

TEST_F(TerminalTest, WindowsAreNumberedAndChecked) {
  // A frame around 2 by 2 cells leaves no cell inside. After EG, the same request raises no error,
  // but the 80 columns show that no window was opened. BG brings the checks back.
  EXPECT_EQ(PrintError(Window(5, 2, 2, 2, Titled("T"))), Error::Position);
  Print(M("EG") + Window(5, 2, 2, 2, Titled("T")));
  EXPECT_EQ(terminal->columns(), 80);
  Print(M("BG"));
  EXPECT_EQ(PrintError(Window(0, 0, 9, 5, "\x01")), Error::Window);
  Print(Window(0, 0, 9, 5) + "A" + Window(4, 0, 9, 5) + M("CS") + "B");
  // Number 1 is refused as taken, so the two windows opened here get 2 and 3.
  EXPECT_EQ(terminal->screen().window().number, 3);
  EXPECT_EQ(Line(0), "A   B");
  Print(Sequence(4, "\x02") + "C");  // forward, with its own cursor
  // Window 2 now covers the B at column 4. Its cursor still stood after the A, so the C comes next
  // to it.
  EXPECT_EQ(Line(0), "AC");
  Print(M("WS"));
  EXPECT_EQ(Line(0), "AC  B");
  Print(Sequence(3, "\x02"));
  // With window 2 removed, only the B of window 3 remains on this line.
  EXPECT_EQ(Line(0), "    B");
  Print(Window(0, 0, 9, 5, "\xFA"));
  Print(M("WC"));  // apart from 250, the highest free number
  EXPECT_EQ(terminal->screen().window().number, 249);
  EXPECT_EQ(PrintError(Window(0, 0, 9, 5, "\xFB")), Error::Window);
}

TEST_F(TerminalTest, WindowsMayHangOverTheEdge) {
  Print(Window(-3, -1, 6, 3) + M("CS") + "abcdef" + "ghijkl");
  // The first row, abcdef, lies above the screen. The second begins at column -3, so ghi is cut
  // off and jkl starts at column 0.
  EXPECT_EQ(Line(0), "jkl");
  Print(Window(78, 24, 6, 3) + M("CS") + "xyz");
  // Of the six columns, just 78 and 79 are on the screen, so the z is lost.
  EXPECT_EQ(Line(24), std::string(78, ' ') + "xy");
}

TEST_F(TerminalTest, ScrollsWrapsAndStopsAtTheEdges) {
  Print(M("SD") + "\x1b@2" + "\x00\x18"s + "X\n");
  EXPECT_EQ(Cursor(), std::pair(0, 0));
  EXPECT_EQ(Line(24), "X");
  Print(M("SE") + "\x1b@2" + "\x00\x18"s + "Y\n");
  EXPECT_EQ(Cursor(), std::pair(0, 24));
  EXPECT_EQ(Line(23), "Y");
  Print(M("CH") + M("LT"));
  // One step left of the top corner is the bottom corner, and one step right of that is the top
  // again.
  EXPECT_EQ(Cursor(), std::pair(79, 24));
  Print(M("RT"));
  EXPECT_EQ(Cursor(), std::pair(0, 0));
  Print(M("CS") + M("EW") + std::string(85, 'a') + "b");
  EXPECT_EQ(Cursor(), std::pair(79, 0));
  // After EW, letters beyond the last column overwrite that column, and the b comes last. After
  // BW, the 81st letter goes to the next line.
  EXPECT_EQ(Line(0), std::string(79, 'a') + "b");
  Print(M("CS") + M("BW") + std::string(81, 'a'));
  EXPECT_EQ(Line(1), "a");
}

TEST_F(TerminalTest, AttributesAndColours) {
  Print("A" + M("BR") + "B" + M("ER") + "C");
  EXPECT_FALSE(Look(0, 0).Has(kReverse));
  EXPECT_TRUE(Look(1, 0).Has(kReverse));
  EXPECT_FALSE(Look(2, 0).Has(kReverse));
  auto word = [&] { return terminal->screen().window().attributes.word; };
  Print(M("F:"));
  // The colon follows the 9 in ASCII and so means colour 10, which is stored from bit 8 on: 10 <<
  // 8 = 0xA00.
  EXPECT_EQ(word(), 0xA00u);
  // The literal is split because the f would otherwise be read as another digit of \x1b.
  Print(
      "\x1b"
      "f\xC8");
  EXPECT_EQ(word(), 0xC800u);
  Print(M("BK") + M("F4") + M("F1"));
  // After BK, the next colour goes to the background: 4 << 16 = 0x40000. The one after it goes to
  // the foreground again: 1 << 8 = 0x100.
  EXPECT_EQ(word(), 0x40100u);
  Print(Sequence(7, "\x02\x01\x04"));
  // The three bytes are the flags 2, the foreground 1 and the background 4.
  EXPECT_EQ(word(), 0x40102u);
  for (auto code : {"FA", "cs", "C7", "??", "S6"})
    EXPECT_EQ(PrintError("\x1b"s + code), Error::Position) << code;
  Print(M("RM") + Window(2, 2, 20, 5) + M("CS") + "X");
  EXPECT_EQ(Look(2, 2).word, 0x700u);
  // The 08 is the length of the name. It stands in a literal of its own, since the d after it is
  // also a hexadecimal digit.
  Print(Sequence(43,
                 "\x08"
                 "dark red") +
        "Y");
  EXPECT_EQ(terminal->screen().palette.At(Look(3, 2).foreground()), (Rgb{128, 0, 0}));
  EXPECT_EQ(PrintError(Sequence(44,
                                "\x06"
                                "purple")),
            Error::Position);
}

TEST_F(TerminalTest, ClearsAndEditsInsideTheUsablePart) {
  for (int i = 0; i < 5; ++i) Print("abcdefgh\n");
  Print(Window(1, 1, 6, 3));
  // The usable part covers the letters c to f of the screen, and all editing must stay between b
  // and g.
  Print(Sequence(6, "\x01\x00\x04\x03"s));  // columns 1 to 4 of the window
  EXPECT_EQ(terminal->columns(), 4);
  // In the first line, a blank inserted after the c pushes the f out: c de. In the second,
  // deleting the d pulls the rest to the left: cef. In the third, all after the c is cleared.
  Print(M("RT") + M("IC") + M("DN") + M("DC") + M("DN") + M("CL"));
  EXPECT_EQ(Line(1), "abc degh");
  EXPECT_EQ(Line(2), "abcef gh");
  EXPECT_EQ(Line(3), "abc   gh");
  Print(M("CH") + M("LI"));
  EXPECT_EQ(Line(1), "ab    gh");
  EXPECT_EQ(Line(2), "abc degh");
  Print(M("LD") + M("SR"));
  EXPECT_EQ(terminal->columns(), 6);
  EXPECT_EQ(Line(4), "abcdefgh");
  Print(M("CS") + M("SB") + "keep" + M("SF") + "go" + M("CF"));
  // CF clears what was printed after SF and keeps what was printed after SB.
  EXPECT_EQ(Line(1), "akeep  h");
}

TEST_F(TerminalTest, LivesThroughAnyBytes) {
  // A fixed start makes each run print the same bytes, so a failure can be repeated.
  uint32_t random = 12345;
  for (int round = 0; round < 20000; ++round) {
    std::string bytes;
    for (int i = 0; i < 12; ++i) {
      random = random * 1664525 + 1013904223;
      uint32_t r = random >> 16;
      // About a third of the bytes start a sequence, and some of the others are letters that often
      // follow an ESC, so that many sequences get beyond their first byte.
      bytes += r % 3 == 0 ? '\x1b' : r % 7 == 0 ? "mnx@CSFB"[r / 7 % 8] : static_cast<char>(r);
    }
    PrintError(bytes);
  }
  Print(M("RM"));
  while (!terminal->screen().IsBaseAlone()) {
    // Busy means that nothing was thrown, so a window was closed. Otherwise the window in front
    // can't be closed, and WS moves on to another one.
    if (PrintError(M("WR")) != Error::Busy) Print(M("WS"));
  }
  Print(M("RM") + M("RS") + "usable");
  EXPECT_EQ(Line(0), "usable");
  // An incomplete sequence, which would otherwise swallow a megabyte of text.
  Print("\x1bmx\x09\x00\x0F\xFF\xFF");
  Print(M("RM") + "!");
  EXPECT_EQ(Line(0), "usable!");
  // The length of about two billion bytes is refused at once instead of being waited for.
  EXPECT_EQ(PrintError("\x1bmx\x09\x7F\xFF\xFF\xFF"), Error::Position);
}

TEST_F(TerminalTest, ReadsLinesAsAShellDoes) {
  std::string left = SpecialKey(0, kKeyLeft), back = SpecialKey(kCtrl, kKeyLeft);
  struct {
    std::string keys, text;
  } cases[] = {
      {"abc\r", "abc"},
      {"abc\b\bx\r", "ax"},
      {"bc" + SpecialKey(0, kKeyHome) + "a" + SpecialKey(0, kKeyEnd) + "d\r", "abcd"},
      {"one three" + back + "two " + left + SpecialKey(0, kKeyDelete) + "-\r", "one two-three"},
      {"abc" + left + left + SpecialKey(0, kKeyInsert) + "XY" + SpecialKey(0, kKeyInsert) + "Z\r",
       "aXYZ"},
      {"drop this word\x17line\r", "drop this line"},
  };
  // In the fourth case, Ctrl+Left goes back before three, "two " is inserted, and Delete then
  // removes the blank before three, where the hyphen goes. In the fifth, Insert switches to
  // overwriting, so XY replaces bc, and the Z is added at the end.
  for (auto& c : cases) EXPECT_EQ(Type(c.keys).text, c.text);
  EXPECT_EQ(Type("A\x1b\x07\x05"
                 "B\r")
                .text,
            "AB");  // keys without a meaning are ignored
  LineRequest limited;
  // Letters beyond the limit are dropped, also when overwriting: of XYZ!, the last one finds no
  // place.
  limited.limit = 3;
  EXPECT_EQ(Type("abcdef\r", limited).text, "abc");
  const std::string start = SpecialKey(0, kKeyHome), over = SpecialKey(0, kKeyInsert);
  // A full field.
  EXPECT_EQ(Type("abc" + start + over + "XYZ!" + over + "\r", limited).text, "XYZ");
}

TEST_F(TerminalTest, TypedTextIsShownAndNeverRun) {
  Print("Name: ");
  Type(std::string(100, 'n') + "\r");
  // The prompt takes 6 of the 80 columns, so 74 letters fit into the first line, and 26 continue
  // in the next.
  EXPECT_EQ(Line(0), "Name: " + std::string(74, 'n'));
  EXPECT_EQ(Line(1), std::string(26, 'n'));
  EXPECT_EQ(Cursor(), std::pair(26, 1));
  Print(M("EE") + "\n");
  // After EE, the line is read as usual, but nothing of it appears on the screen.
  EXPECT_EQ(Type("secret\r").text, "secret");
  EXPECT_EQ(Line(2), "");
  Print(M("BE") + M("SD") + "\x1b@2" + "\x4C\x18"s);  // four places left in the last line
  EXPECT_EQ(Type("long name\r").text, "long name");
  // After SD, the last line can't scroll, so the field shows the end of the text. Three letters
  // are visible, and the fourth place is for the cursor.
  EXPECT_EQ(Line(24), std::string(76, ' ') + "ame");
}

TEST_F(TerminalTest, LinesThatEventsPrintStandAboveTheOneThatIsTyped) {
  const std::string text(100, 'x');  // continues in the next line
  Print("First\n" + M("BR") + "Name:" + M("ER") + " ");
  // The text has no Enter yet, so the read is still waiting when the three timers fire.
  terminal->ring().Put(text);
  wait.After(1, [&] { Print("Second\n"); });
  wait.After(20, [&] { Print("Third"); });
  wait.After(40, [&] { terminal->ring().Put("y\r"); });
  const LineInput input = terminal->ReadLine({.timeLimit = 1000});
  EXPECT_EQ(input.text, text + "y");
  EXPECT_EQ(input.line, 3);
  EXPECT_EQ(Line(1), "Second");
  EXPECT_EQ(Line(2), "Third");
  EXPECT_EQ(Line(3), "Name: " + text.substr(0, 74));
  EXPECT_EQ(Line(4), text.substr(74) + "y");
  // The prompt moves with its attributes: its five reversed letters are still reversed, and the
  // blank after them isn't.
  EXPECT_TRUE(Look(0, 3).Has(kReverse));
  EXPECT_FALSE(Look(5, 3).Has(kReverse));

  // Not in a form, where there is text below.
  Print(M("CS") + "\x1b@2" + "\x02\x05" + "Total" + "\x1b@2" + "\x02\x03" + "Name: ");
  wait.After(1, [&] { Print("!"); });
  wait.After(20, [&] { terminal->ring().Put("y\r"); });
  EXPECT_EQ(terminal->ReadLine({.timeLimit = 1000}).line, 3);
  EXPECT_EQ(Line(3), "  Name: y");
  EXPECT_EQ(Line(5), "  Total");
}

TEST_F(TerminalTest, AFullFieldInTheCornerLeavesTheFormWhereItIs) {
  LineRequest limited, masked;
  limited.limit = 4;
  masked.mask = "0.00";
  masked.isNumber = true;
  for (const LineRequest& request : {limited, masked}) {
    Print(M("CS") + "form\x1b@2" + "\x4C\x18"s);
    Type("1.256\r", request);
    EXPECT_EQ(Line(0), "form");
    EXPECT_EQ(Line(24), std::string(76, ' ') + "1.25");
  }
}

TEST_F(TerminalTest, WhatIsTypedTakesThePlaceOfWhatWasPrinted) {
  struct {
    std::string printed;
    LineRequest request;
    std::string keys, shown;
  } cases[] = {
      {"  1,234", {.mask = "###,##0", .isNumber = true, .text = "1234"}, "", "1234"},
      {"  1,234.50", {.mask = "###,##0.00", .isNumber = true, .text = "1234.50"}, "", "1234.50"},
      {"     12-", {.mask = "####,##0-", .isNumber = true, .text = "-12"}, "7", "7"},
      {"  1,234", {.mask = "###,##0", .isNumber = true}, "", "  1,234"},
      {"  1,234", {.mask = "###,##0", .isNumber = true}, "7", "7"},
      {" 1234", {.isNumber = true, .text = "1234"}, "", "1234"},
      {"Jones Limited", {.text = "Miller"}, "", "Miller"},
      // The variable's old value is shown until the first typed letter. Nothing else is erased.
      {" 123456 pieces", {.isNumber = true, .old = " 123456"}, "", " 123456 pieces"},
      {" 123456 pieces", {.isNumber = true, .old = " 123456"}, "7", "7       pieces"},
      {"Jones Limited  Hull", {.old = "Jones Limited "}, "Ab", "Ab             Hull"},
      {"Jones Limited", {.old = "Jones & Sons"}, "Ab", "Ab"},
      // In any format in which the value was printed, whichever variable it belongs to.
      {"1,845.30", {.isNumber = true, .old = " 1845.3"}, "6", "6"},
      {"1,845.30", {.isNumber = true, .text = "1845.3"}, "", "1845.3"},
      {"1,845.30", {.mask = "##0", .isNumber = true, .old = " 1845.3"}, "6", "6"},
      {"   1,845.30", {.old = "Miller"}, "Al", "Al"},
      {"Miller", {}, "Al", "Al"},
      {"45", {.isNumber = true, .old = " 0"}, "8", "8"},
      {"1,845.30 EUR", {.isNumber = true, .old = " 1845.304"}, "6", "6        EUR"},
      {"Albert", {.old = "Al"}, "X", "X"},
      {"Jones Limited", {.limit = 5}, "Ab", "Ab    Limited"},
      {"     Total", {}, "Ab", "Ab   Total"},
      {"__________", {}, "Al", "Al________"},
  };
  for (auto& [printed, request, keys, shown] : cases) {
    // The \r puts the cursor back on the first column, so the field begins exactly where the
    // printed text does.
    Print(M("CS") + printed + "\r");
    std::string seen;
    wait.After(20, [&] {
      // Takes the picture of the line before Enter, while the user is still typing, and only then
      // ends the read.
      seen = Line(0);
      terminal->ring().Put("\r");
    });
    request.timeLimit = 1000;
    Type(keys, request);
    // For example, the old value " 123456" covers 7 cells. The typed 7 clears them and takes the
    // first, so "pieces" stays at column 8. With a limit of 5, just the word Jones is cleared.
    EXPECT_EQ(seen, shown) << printed;
  }
}

TEST_F(TerminalTest, WhatIsTypedAlsoReplacesTextThatContinuesOnTheNextLine) {
  const std::string remark = "Delivered to the back door on Mondays only",
                    start = "\x1b@2" + "\x3C\x05"s;
  const auto ask = [&](const std::string& keys, const LineRequest& request = {}) {
    // Each question returns to the same place, and what the previous one left on the screen is the
    // start for the next.
    Print(start);
    Type(keys + "\r", request);
    return std::string(TrimLeft(Line(5))) + "/" + Line(6);
  };
  Print(M("CS") + start + remark);
  const std::string shown = "Delivered to the bac/k door on Mondays only";
  EXPECT_EQ(ask(""), shown);  // the text isn't the variable's value
  // The text is known to be the old value here, so an empty answer clears both of its lines.
  EXPECT_EQ(ask("", {.old = remark}), "/");
  EXPECT_EQ(ask(remark), shown);
  EXPECT_EQ(ask("Al"), "Al/");

  // If the text only ends at the same place, the next line stays unchanged.
  Print(start + remark + start + remark.substr(0, 20) + "\x1b@2" + "\x02\x07" + "Town");
  EXPECT_EQ(ask("Al"), "Al/k door on Mondays only");
  EXPECT_EQ(Line(7), "  Town");
}

TEST_F(TerminalTest, WhoeverPausesGoesOnWithTheSameLine) {
  // The short time limits end a read without Enter, as in a program that does other work between
  // its reads.
  const LineRequest plain{.timeLimit = 1}, digits{.mask = "00-00", .timeLimit = 1},
      edited{.text = "Smith", .timeLimit = 1}, prompt{.commandPrompt = true};
  const auto ask = [&](const std::string& keys, const LineRequest& request, char column = 10) {
    Print("\x1b@2"s + column + "\x05");
    return Type(keys, request).text;
  };
  const std::string left = SpecialKey(0, kKeyLeft), home = SpecialKey(0, kKeyHome);
  ask("Mil", plain);
  ask("", edited);
  // The line begun with Mil goes on through a read that offers Smith, because the user's own
  // letters come before an offered text.
  EXPECT_EQ(ask("ler\r", edited), "Miller");
  ask("Mler" + left + left + left, plain);
  // The position of the cursor is kept as well: it stands after the M, where il is inserted.
  EXPECT_EQ(ask("il\r", plain), "Miller");
  ask(home, edited);
  EXPECT_EQ(ask("X\r", edited), "XSmith");
  ask(home, edited);
  EXPECT_EQ(ask("X\r", {.text = "Jones"}), "JonesX");  // the user had changed nothing
  ask("31", digits);
  // An interrupted line also continues in its mask: 31 and 12 make 3112.
  EXPECT_EQ(ask("12\r", digits), "3112");
  // Any other input discards the interrupted line.
  for (const LineRequest& other : {digits, prompt}) {
    ask("Mil", plain);
    EXPECT_EQ(ask("12\r", other), "12");
    EXPECT_EQ(ask("ler\r", plain), "ler");
  }
  ask("Mil", plain);
  // Another column means another field, so Mil is forgotten.
  EXPECT_EQ(ask("ler\r", plain, 11), "ler");
  ask("Mil", plain);
  Print(M("EE"));
  // Switching the display of typed letters off between two reads also starts a new line.
  EXPECT_EQ(ask("ler\r", plain), "ler");
}

TEST_F(TerminalTest, MasksGuideTheTyping) {
  Arithmetic arithmetic;
  const std::string home = SpecialKey(0, kKeyHome), over = SpecialKey(0, kKeyInsert),
                    right = SpecialKey(0, kKeyRight);
  struct {
    std::string mask, offered, keys, text, shown;
  } cases[] = {
      {"00-00-0000", "", "3112x1999\r", "31121999", "31-12-1999"},
      {"00-00-0000", "", "31-12-1999\r", "31121999", "31-12-1999"},
      {"00-00", "", "1\r", "1", "10-00"},
      {"00-00-0000", "", "31.12.1999\r", "31121999", "31-12-1999"},
      {"00-00-0000", "", "1.2.1999\r", "1", "10-00-0000"},  // not 12-19-99
      {"00-00", "3112", "\b5\r", "3115", "31-15"},
      {"A(3)\\A0", "", "ab1c7\r", "ABC7", "ABCA7"},
      {"(000) 000", "", "(555) 123\r", "555123", "(555) 123"},
      {"00-00", "AB1", "\r", "AB1", "AB1"},  // a mask never truncates an existing value
      // Enter is refused until a changed value fits.
      {"00-00", "AB1", "x\b\r\b\b12\r", "12", "12-00"},
      {"#####", "5E+999", "\r", "5E+999", "5E+999"},
      {"#####", "", "01234\r", "01234", "01234"},
      {"#####", "", "12-34\r", "1234", " 1234"},
      {"###-####", "", "555-1234\r", "5551234", "555-1234"},
      {"#####", "", "0004212\r", "00042", "00042"},  // in a string, zeros need places
      {"#####", "00042", "123\r", "123", "  123"},
      {"#####", "12", "3\r", "123", "  123"},
      // After the typed characters, there are only placeholders.
      {"00000", "12", right + right + "\b3\r", "13", "13000"},
      {"0000", "1234", home + over + "56\r", "5634", "5634"},
      // After a full value, there is no free place: the first letter replaces it, unless another
      // key comes first.
      {"00/00/0000", "15022027", "x16032028\r", "16032028", "16/03/2028"},
      {"00/00/0000", "15022027", "x\r", "15022027", "15/02/2027"},
      {"00/00/0000", "15022027", "\b8\r", "15022028", "15/02/2028"},
      {"00/00/0000", "1502", "2027\r", "15022027", "15/02/2027"},
      {"(000) 000", "555123", "(444) 1\r", "4441", "(444) 100"},
      {"###-####", "5551234", "4441234\r", "4441234", "444-1234"},
  };
  for (auto& c : cases) {
    Print(M("CS"));
    LineRequest request;
    request.mask = c.mask;
    request.text = c.offered;
    request.arithmetic = &arithmetic;
    // The text has the typed characters without those that the mask adds. For A(3)\A0, the keys
    // ab1c7 give ABC7: the letters become capitals, and the 1 is refused where a letter is due.
    EXPECT_EQ(Type(c.keys, request).text, c.text) << c.mask;
    // The screen shows the mask's own characters and placeholders too, so a single 1 in 00-00
    // looks like 10-00.
    EXPECT_EQ(Line(0), c.shown) << c.mask;
  }
}

TEST_F(TerminalTest, NumbersAreTypedThroughPictures) {
  Arithmetic usual, german;
  german.point = ',';
  german.thousands = '.';
  german.localText = true;
  // The French settings start as a copy of the German ones and keep their decimal comma. Just the
  // sign between thousands differs, as it does between the Swiss and the usual settings.
  Arithmetic french = german, swiss = usual;
  french.thousands = ' ';
  swiss.thousands = '\'';
  const std::string home = SpecialKey(0, kKeyHome), over = SpecialKey(0, kKeyInsert);
  struct {
    std::string mask, offered, keys, text, shown;
    const Arithmetic* arithmetic;
  } cases[] = {
      {"##0.00", "", "1x2.345\r", "12.34", " 12.34", &usual},
      {"##0.00-", "", "-1234\r", "-123", "123.00-", &usual},
      {"#,##0.00-", "", "1,234.5-5\r", "1,234.5-", "1,234.50-", &usual},
      // If a character is refused, the following digits don't take its place.
      {"##0", "", "2.5\r", "2", "  2", &usual},
      {"##0", "7", ".5\r", "7", "  7", &usual},
      {"##0", "", "-5\b\r", "", "  0", &usual},
      {"##0", "", "-5\b5\r", "5", "  5", &usual},
      {"##0", "", "1O0\r", "1", "  1", &usual},
      // Backspace first deletes the decimals that aren't visible.
      {"##0", "", "12.5\b4\r", "12", " 12", &usual},
      {"##0", "", "12.5\b\b\b3\r", "13", " 13", &usual},
      {"##0", "12", home + "1/2\r", "112", "112", &usual},
      {"##0", "", "2,5\r", "2", "  2", &german},
      // The digits after a separator show whether it separates thousands.
      {"#,##0.00", "", "1,50\r", "1,50", "    1.50", &usual},
      {"#,##0.00", "", "1,500\r", "1,500", "1,500.00", &usual},
      {"#,##0", "", "2,5\r", "2", "    2", &usual},
      {"#,##0.00", "", "1.50\r", "1.50", "    1,50", &german},
      // Digits after another separator are never decimals. Enter is refused until they are clear.
      {"##,##0.00", "", "12 34\r\b\b,34\r", "12,34", "    12,34", &french},
      {"#,##0.00", "", "1 234,5\r", "1 234,5", "1 234,50", &french},
      {"#,##0", "", "1'2\r34\r", "1'234", "1'234", &swiss},
      {"#,##0", "", "1'\r", "1", "    1", &swiss},
      {"00-00", "", "3-112\r", "3112", "31-12", &usual},
      {"##0.00CR", "", "-.\r5\r", "-.5", "  0.50CR", &usual},  // Enter is refused without a digit
      {"#,##0.00", "", "1.234,5.\r", "1.234,5", "1.234,50", &german},
      {"#0.00", "1.95583", "\r", "1.95583", " 1.96", &usual},
      {"#0.00", "1.95", home + over + "2\r", "2.95", " 2.95", &usual},
      {"##0-", "12", "-\r", "-12", " 12-", &usual},
      {"##0-", "12", "-7\r", "-7", "  7-", &usual},
      // An offered value always fits.
      {"##0", "12.5", "\b7\r", "12.7", " 13", &usual},
      {"##0", "12.5", "7.5\r", "7.5", "  8", &usual},
  };
  for (auto& c : cases) {
    Print(M("CS"));
    LineRequest request;
    request.mask = c.mask;
    request.isNumber = true;
    request.text = c.offered;
    request.arithmetic = c.arithmetic;
    LineInput input = Type(c.keys, request);
    // In the first case, the x is refused, and so is the 5, for which there is no third decimal:
    // 12.34 remains. An offered 1.95583 comes back with all its decimals after Enter, although the
    // screen shows 1.96.
    EXPECT_EQ(input.text, c.text) << c.mask;
    // Keys that were all refused don't count as a change: 7 with .5 typed after it stays 7.
    EXPECT_EQ(input.changed, c.text != c.offered) << c.mask;
    EXPECT_EQ(Line(0), c.shown) << c.mask;
    // If a case ended at an earlier Enter than expected, its remaining keys would be typed into
    // the next one.
    terminal->ring().Clear();
  }
}

TEST_F(TerminalTest, KeysWithAValueEndTheLine) {
  std::string f2 = SpecialKey(0, kKeyF1 + 1);
  // F2 ends a line with 2 even before the test defines anything.
  EXPECT_EQ(Type("AB" + f2).control, 2);
  terminal->keys().Define(f2, 500);
  LineInput input = Type("AB" + f2);
  EXPECT_EQ(input.text, "AB");
  EXPECT_EQ(input.control, 500);
  EXPECT_EQ(input.terminator, f2);
  EXPECT_EQ(Type("\r").control, 0);
  // The terminal's own definition, 500, stays in place but is hidden by this one.
  terminal->screen().window().keys.Define(f2, 7);  // the keys of the window have priority
  EXPECT_EQ(Type(f2).control, 7);
  terminal->keys().DefineCode(kEditHome, 600);  // an editing code gets a value
  EXPECT_EQ(Type(SpecialKey(0, kKeyHome)).control, 600);
  const std::string altK = SpecialKey(kAltKey, 'K');
  EXPECT_EQ(Type("a" + altK + "b\r").text, "ab");  // nothing uses this key
  terminal->keys().Define("\x1bOK", 9);            // several keys in one definition
  // ESC O X begins like the definition but differs in its last key, so the O and the X become
  // text. The complete sequence after them ends the line.
  EXPECT_EQ(Type("a\x1bOX\x1bOK").text, "aOX");
  terminal->keys().Define("\x1bK", 10);
  // Alt+K is a single key in the ring, but must also match a definition written as ESC and K.
  EXPECT_EQ(Type("a" + altK).control, 10);
  terminal->ring().PutControlEvent(0x1234);
  EXPECT_EQ(terminal->ReadLine({}).control, 0x1234);

  LineRequest prompt;
  prompt.commandPrompt = true;
  // At a command prompt, the Up key ends the line, so that the caller can act on it. Elsewhere it
  // is ignored.
  EXPECT_EQ(Type("x" + SpecialKey(0, kKeyUp), prompt).control, kEditUp);
  EXPECT_EQ(Type(SpecialKey(0, kKeyUp) + "y\r").text, "y");
}

// The reference lists all mnemonics that the terminal knows, and no others.
TEST_F(TerminalTest, TheReferenceKnowsAllMnemonics) {
  const std::string reference = ProjectFile("docs/reference/terminal.md");
  const size_t begin = reference.find("\n### Mnemonics\n");
  ASSERT_NE(begin, reference.npos);
  // The section ends where the next heading of the same level begins. Without one, substr takes
  // the rest of the text.
  const std::string section = reference.substr(begin, reference.find("\n### ", begin + 1) - begin);
  for (char first = '!'; first <= 'z'; ++first) {
    for (char second = '!'; second <= 'z'; ++second) {
      const char code[] = {first, second, '\0'};
      // These families contain a colour, a shape or a line's number. "mn" and "mx" begin longer
      // sequences.
      const bool isFamily = std::strchr("fbm", first) ||
                            (std::strchr("FBCS", first) && second >= '0' && second <= '?');
      if (isFamily) continue;
      // A fresh terminal for each code, since a mnemonic may change how the next one behaves. It
      // hides the fixture's terminal of the same name.
      auto terminal = Terminal::OpenHidden(wait);
      const Error error = ErrorOf([&] { terminal->Mnemonic(MnemonicCode(first, second)); });
      const bool isListed = section.find("'"s + code + "'") != section.npos;
      // Position stands for an unknown code. Any other error still shows that the terminal knows
      // the mnemonic, such as NotAllowed for WR when no window is open.
      EXPECT_EQ(isListed, error != Error::Position) << code;
    }
  }
}

TEST_F(TerminalTest, SingleKeysComeByteByByte) {
  terminal->ring().Put(SpecialKey(0, kKeyF1));
  // A special key is three bytes in the ring, of which ReadKey takes one at a time.
  for (int byte : {0, 0, 0x70}) EXPECT_EQ(terminal->ReadKey(), byte);
  // Code that reads whole keys skips the rest of a partly read one.
  terminal->ring().Put(SpecialKey(0, kKeyPageDown) + "1250\r");
  EXPECT_EQ(terminal->ReadKey(), 0);
  // Two bytes of the Page Down key are still in the ring. They must not become part of the line.
  EXPECT_EQ(terminal->ReadLine({}).text, "1250");
  terminal->ring().Put(SpecialKey(0, kKeyPageDown) + "\r");
  EXPECT_EQ(terminal->ReadKey(), 0);
  EXPECT_EQ(TextDialogs(*terminal).Ask({.text = "Go on?", .buttons = {"OK"}}, -1).button, 1);
  EXPECT_EQ(terminal->ReadKey(1), std::nullopt);   // after a hundredth of a second
  terminal->ring().Put(SpecialKey(kAltKey, 'x'));  // read as the bytes that the terminal has sent
  for (int byte : {0x1B, 0x78}) EXPECT_EQ(terminal->ReadKey(), byte);
  for (int i = 0; i < 400; ++i) terminal->ring().PutControlEvent(i);
  terminal->ring().PutWheel(kWheelDown | kWheelCtrl);
  // Each of the 400 control events takes 4 bytes and the wheel event 3: 1600 + 3. None of them may
  // be dropped.
  EXPECT_EQ(terminal->ring().Waiting().size(), 1603u);
  EXPECT_TRUE(terminal->ring().Waiting().ends_with("\x00\xFE\x42"s));
}

// A program that works during the timeouts must not work without pause once the input has ended.
TEST_F(TerminalTest, ATimeLimitAlsoHoldsAtTheEndOfTheInput) {
  terminal->ring().ended = true;
  const int64_t start = Ticks();
  EXPECT_EQ(terminal->ReadKey(), std::nullopt);
  // Without a limit, the end of the input is reported at once. With a limit of 5 hundredths, the
  // call must use up its 50 ms first.
  EXPECT_LT(Ticks() - start, 50);
  EXPECT_EQ(terminal->ReadKey(5), std::nullopt);
  EXPECT_GE(Ticks() - start, 50);
  wait.After(10, [&] { terminal->PutEvent(7); });
  // Events still arrive after the input has ended. The 0 is the first byte of the event that the
  // timer puts in.
  EXPECT_EQ(terminal->ReadKey(1000), 0);
}

TEST_F(TerminalTest, WhatControlsReportWaitsForTheProgramWhileABoxIsOpen) {
  TextDialogs dialogs(*terminal);
  terminal->ring().PutControlEvent(7);
  terminal->ring().PutControlEvent(8);
  terminal->ring().Put("\rA");
  // The box must find its Enter behind the two events, and leave them and the A in their order for
  // the program.
  EXPECT_EQ(dialogs.Ask({.text = "Go on?", .buttons = {"OK"}}, -1).button, 1);
  EXPECT_EQ(terminal->ReadLine({}).control, 7);
  EXPECT_EQ(terminal->ReadLine({}).control, 8);
  EXPECT_EQ(terminal->ReadKey(), 'A');
}

TEST_F(TerminalTest, ABoxTakesItsLettersWithAltToo) {
  TextDialogs dialogs(*terminal);
  const std::string altY = SpecialKey(kAltKey, 'y'), altX = SpecialKey(kAltKey, 'x');
  const ui::Question question{.text = "Sure?", .buttons = {"&No", "&Yes"}, .atEscape = 1};
  // Alt+X belongs to no button and is passed over. The Y then chooses the second button with or
  // without Alt.
  for (const std::string& keys : {altY, altX + altY, altX + "y"s}) {
    terminal->ring().Put(keys);
    EXPECT_EQ(dialogs.Ask(question, -1).button, 2);
    EXPECT_TRUE(terminal->ring().IsEmpty());
  }
  int chosen = 0;
  // Passes the chosen entry on as a control event, which the next ReadLine returns.
  dialogs.onChosen = [&](int code) { terminal->PutEvent(chosen = code); };
  dialogs.SetMenuBar({{3, "&Exit"}, {.text = "&Order", .items = {{4, "&New"}}}}, nullptr);
  terminal->ring().Put(SpecialKey(kAltKey, 'n') + "rest\r");
  // Opens the Order menu, where the waiting Alt+N chooses New, with the code 4.
  EXPECT_TRUE(dialogs.OpenMenuOf('O'));
  EXPECT_EQ(terminal->ReadLine({}).control, 4);  // before the keys that were typed after it
  EXPECT_TRUE(dialogs.OpenMenuOf('e'));          // takes effect at once, not with the next key
  EXPECT_EQ(terminal->ReadLine({}).control, 3);
  // The x occurs in Exit, but the letter marked there is the E.
  EXPECT_FALSE(dialogs.OpenMenuOf('x'));
  // The text typed after Alt+N is still complete.
  EXPECT_EQ(Type("").text, "rest");
}

TEST_F(TerminalTest, TypeAheadComesFirst) {
  terminal->TypeAhead({"A"});
  terminal->TypeAhead({"B", 7, true});
  Print(M("CI"));  // keeps input that is marked to stay
  LineInput input = terminal->ReadLine({});
  // CI has discarded the A, which was not marked.
  EXPECT_EQ(input.text, "B");
  EXPECT_EQ(input.control, 7);
  terminal->TypeAhead({"0010 ", kEditGoOn});
  // With kEditGoOn, the text becomes the start of a line that the user continues. With kEditOffer,
  // it can be edited: Backspace makes ol of old.
  EXPECT_EQ(Type("PRINT\r").text, "0010 PRINT");
  terminal->TypeAhead({"old", kEditOffer});
  EXPECT_EQ(Type("\b\r").text, "ol");
  terminal->TypeAhead({"new"});
  terminal->TypeAhead({"old", kEditOffer}, true);
  // The complete line wins over the text that is merely offered.
  EXPECT_EQ(terminal->ReadLine({}).text, "new");
  Print(Window(0, 0, 5, 5) + M("TW"));  // within a string, it gets no answer
  terminal->Mnemonic(MnemonicCode("TW"));
  EXPECT_EQ(terminal->ReadLine({}).text, "\x02\x02\x01");
  // If the printed TW had been answered as well, that second answer would be read here instead.
  EXPECT_EQ(Type("typed\r").text, "typed");
}

// Checks the output for a plain stream, which has no screen. Positions become blanks and line
// ends, attributes and colours vanish, and letters are written as UTF-8. A line can still be
// overwritten until it is written out.
TEST(Stream, WritesOnlyWhatIsPrinted) {
  struct {
    std::string printed, written;
  } cases[] = {
      {"\x1b"
       "CS\x1b@1\x05"
       "A\n",
       "     A\n"},
      {"\x1b"
       "F3red\x1b"
       "BR \xE4\x1b"
       "ER\n",
       "red \xC3\xA4\n"},
      {std::string(200, 'x') + "\n", std::string(200, 'x') + "\n"},
      {"abcdef\x1b@1\x02XY\n", "abXYef\n"},
      {"one\x1b@2\x01\x05two\x1b@2\x01\x03three\n", "one\n two\n three\n"},
      {"old\x1b"
       "CSnew",
       "old\nnew"},
      {"a\n\nb", "a\n\nb"},
      // ~ is a pause, in which users see the line so far.
      {"<~text\r\n", "<text\n"},
      {"10%~\r20%~\r\n~ready", "10%\r20%\nready"},
  };
  for (auto& c : cases) {
    // Collects the output. It is compared after the inner block, because text without a line end
    // may be written as late as the terminal's end.
    std::string written;
    {
      WaitPoint wait;
      auto view = std::make_unique<StreamView>([&](std::string_view bytes) { written += bytes; });
      auto terminal = Terminal::OpenWith(Terminal::Kind::kHidden, wait, 80, 25, std::move(view));
      // Flush runs after each part, so a ~ shows the line so far. After the pause in "<~text",
      // just the new letters may follow, without a second "<".
      for (std::string_view rest = c.printed; !rest.empty(); terminal->Flush())
        terminal->Write(TakePart(rest, "~"));
    }
    EXPECT_EQ(written, c.written) << c.printed;
  }
}

}  // namespace
}  // namespace vlt
