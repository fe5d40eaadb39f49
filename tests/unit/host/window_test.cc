// The terminal in a window, without a display: its windows, settings and tools.
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "core/command_mode.h"
#include "core/lexicon_file.h"
#include "drawing/mnemonic_stream.h"
#include "host/session.h"
#include "host/window_terminal.h"
#include "long_run.h"
#include "platform/signals.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"
#include "ui/fake_system.h"
#include "window/window_settings.h"
#include "window/window_wait.h"

namespace vlt {
namespace {

// Waits take no time: the clock is advanced instead.
class FakeWait : public WindowWait {
 public:
  using WindowWait::WindowWait;
  int64_t Now() const override { return now_; }

 protected:
  // The base class is called with zero so that it only looks at what is ready. At least one
  // millisecond passes on the fake clock even for a wait of zero, so a loop that polls until a
  // deadline does reach it.
  void Sleep(std::span<Watched> watched, int milliseconds) override {
    WindowWait::Sleep(watched, 0);
    now_ += std::max(milliseconds, 1);
  }

 private:
  int64_t now_ = 0;
};

// Tests run program lines with Run, put user events into `system`, and let them through with
// wait.Serve. They then check the views that the fake system holds, or the cells of the screen.
// Terminal and session share one wait point, so timers set with wait.After also fire while the
// program waits for input.
class WindowTest : public testing::Test {
 protected:
  // A derived fixture passes its own options, which come before the two paths. The order of the
  // steps matters: the terminal needs the options, and the session needs the terminal.
  explicit WindowTest(std::vector<std::string> words = {}) {
    words.push_back("-L:" + BuiltPath("library"));
    words.push_back("-C:" + testing::TempDir() + "window_test.ini");
    options = ReadCommandLine(words);
    terminal = OpenWindowTerminal(wait, system, options);
    session = std::make_unique<Session>(options, wait, *terminal);
    EXPECT_TRUE(session->Begin());
  }
  void Run(const std::string& line) {
    const std::optional<Error> failed = TryCommand(session->interpreter(), line);
    // The error number is only put together when the check fails, and then `failed` has a value,
    // so Busy is never what a failure shows.
    EXPECT_FALSE(failed) << line << ": " << static_cast<int>(failed.value_or(Error::Busy));
  }
  std::string Line(int line) {
    terminal->screen().Refresh();
    std::string text;
    for (int i = 0; i < terminal->screen().columns(); ++i)
      text += terminal->screen().Row(line)[i].character;
    // In a blank row nothing is found, and npos + 1 wraps to 0, so the result is an empty string
    // rather than a row of spaces.
    return text.substr(0, text.find_last_not_of(' ') + 1);
  }
  // Returns the events that the program's next inputs would get.
  std::vector<int> Events() {
    std::vector<int> events;
    // Events noted in the fake system reach the ring only when the wait point serves them.
    wait.Serve(0);
    // An input takes four bytes. The last two are a signed number with the high byte first: FB AF
    // is 64431, which as 16 bits is -1105. The cast to int16_t is what makes it negative.
    for (std::string_view left = terminal->ring().Waiting(); left.size() >= 4;
         left.remove_prefix(4))
      events.push_back(
          static_cast<int16_t>(static_cast<uint8_t>(left[2]) << 8 | static_cast<uint8_t>(left[3])));
    // Without this, the next call would return the same events again.
    terminal->ring().Clear();
    return events;
  }

  // The order of these members matters. `wait` is built from `system`, and the session uses the
  // terminal and the wait point, so it has to be destroyed before them, which the reverse order of
  // destruction ensures.
  ui::FakeSystem system;
  FakeWait wait{system};
  StartOptions options;
  std::unique_ptr<Terminal> terminal;
  std::unique_ptr<Session> session;
};

TEST_F(WindowTest, MeasuresPlacesByItsCells) {
  // 2.5 columns give 40 and 2 lines give 64, so a cell counts as 16 by 32 units here, twice the 8
  // by 16 that the size events below use.
  Run("PRINT 'CS',@X(2.5),@Y(2)");
  EXPECT_EQ(Line(0), " 40 64");
}

TEST_F(WindowTest, ResetsItsLookAndKeepsItsText) {
  Run("PRINT 'CS','RED',\"stays\",'RS',");
  EXPECT_EQ(Line(0), "stays");
  EXPECT_EQ(terminal->screen().window().attributes, terminal->screen().window().normal);
}

TEST_F(WindowTest, TellsOfAnotherSizeOnceUntilAProgramLooks) {
  Run("PRINT 'PANEL'(1,1,40,10,\"Stock\",OPT=\"*s\"),");
  terminal->Flush();
  // The main window and the panel; the newest frame is the last.
  ASSERT_EQ(system.frames.size(), 2u);
  const ui::Id frame = system.frames.back();
  auto resize = [&](int columns, int lines) {
    system.Note({.kind = ui::Event::kResized, .source = frame, .x = columns * 8, .y = lines * 16});
    return Events();
  };
  // -1105 comes once and is then held back until the program calls WINDOW_INFO, while -1107 comes
  // with each of these sizes.
  EXPECT_EQ(resize(30, 8), (std::vector<int>{-1105, -1107}));
  EXPECT_EQ(resize(20, 8), (std::vector<int>{-1107}));
  Run("A$=WINDOW_INFO(0)");
  EXPECT_EQ(resize(25, 8), (std::vector<int>{-1105, -1107}));
  Run("A$=WINDOW_INFO(0)");
  EXPECT_EQ(resize(60, 20), (std::vector<int>{-1105, -1107}));  // larger than its text
  Run("A$=WINDOW_INFO(0)");
  EXPECT_EQ(resize(70, 20), (std::vector<int>{-1105, -1107}));
}

// A resize event from before the bar appeared is out of date. If a point isn't a whole number of
// pixels, the next size is a point smaller. Neither was requested by the user.
TEST_F(WindowTest, ABarLeavesAllCellsInView) {
  const ui::Id frame = system.frames.front(), port = frame + 1;
  const auto resize = [&](Size to) {
    system.Note({.kind = ui::Event::kResized, .source = frame, .x = to.width, .y = to.height});
    Events();
  };
  // These are copies, because the places in `system.views` change with the events below.
  const Box without = system.views[frame].place, cells = system.views[port].place;
  Run("BUTTON 10,@(0,-1,10,1)=\"&Save\"");
  const Box with = system.views[frame].place;
  // The bar has to add more than one pixel. Otherwise the size that is one pixel short, used
  // below, could not be told from the size without the bar.
  ASSERT_GT(with.height, without.height + 1);
  resize({without.width, without.height});
  resize({with.width, with.height - 1});
  EXPECT_EQ(system.views[port].place.height, cells.height);
}

TEST_F(WindowTest, ControlsBelowAnotherWindowWait) {
  Run("BUTTON 10,@(1,1,10,2)=\"Go\"");
  terminal->Flush();
  // The views are ordered by id, so the last one is the newest, which is the button just made.
  const ui::Id button = system.views.rbegin()->first;
  // Opens a window above the button, notes whether the button is enabled meanwhile, and removes
  // the window again, so that each call starts from the same state.
  auto isEnabledBelow = [&](const std::string& letters) {
    Run("PRINT 'WINDOW'(5,5,30,9,OPT=\"" + letters + "\"),");
    terminal->Flush();
    const bool enabled = system.views[button].isEnabled;
    Run("PRINT 'WR',");
    terminal->Flush();
    return enabled;
  };
  EXPECT_FALSE(isEnabledBelow(""));
  EXPECT_TRUE(isEnabledBelow("&"));
  EXPECT_TRUE(system.views[button].isEnabled);
}

TEST_F(WindowTest, WhatIsToAppearTogetherWaitsForTheNextInput) {
  // Whatever is still pending from the start has to appear first, or it would be counted as new
  // below.
  terminal->Flush();
  const size_t before = system.views.size();
  Run("PRINT 'MN22'(-2),'WINDOW'(1,1,20,5),'WINDOW'(3,3,20,5),");
  // A program passes this point after each statement. The two windows must not appear here, only
  // with the Flush below.
  session->interpreter().host->BetweenStatements();
  EXPECT_EQ(system.views.size(), before);
  terminal->Flush();
  EXPECT_GT(system.views.size(), before);
}

TEST_F(WindowTest, AWindowThatTakesTheNumberOfAnotherHasNothingElseOfIt) {
  Run("PRINT 'PANEL'(1,1,20,5,\"Old\"),");
  terminal->Flush();
  const ui::Id panel = system.frames.back();
  ASSERT_TRUE(system.views.contains(panel));
  // Both steps come without a Flush between them, so the terminal sees only the result: a window
  // with the same number. It must still notice that this is another window and remove the old
  // panel's view.
  Run("PRINT 'WDROP'(-1),'WINDOW'(1,1,20,5,\"New\"),");
  terminal->Flush();
  EXPECT_FALSE(system.views.contains(panel));
}

TEST_F(WindowTest, WhatTheScreenHasNoPlaceForScrolls) {
  // At 8 by 16 pixels a cell, this text would take 2000 by 1920 pixels.
  Run("PRINT 'PANEL'(1,1,250,120,\"Large\"),");
  terminal->Flush();
  const Box screen = system.desktop().screens.front(),
            frame = system.views[system.frames.back()].place;
  EXPECT_LT(frame.width, screen.width);
  EXPECT_LT(frame.height, screen.height);
}

TEST(WindowPlace, EachWindowStaysOnTheScreenThatShowsMostOfIt) {
  const ui::Desktop desktop{.screens = {{0, 0, 1280, 1024}, {1280, 0, 1280, 1024}}};
  const auto inside = [&](Box place) { return MovedInside(place, ScreenOf(place, desktop)).x; };
  // On the second screen, which spans 1280 to 2560, the place already fits and stays. From 2400 it
  // would end at 3000, so it moves left to 2560 - 600 = 1960.
  EXPECT_EQ(inside({1500, 100, 600, 400}), 1500);
  EXPECT_EQ(inside({2400, 100, 600, 400}), 1960);
  // From 1000 to 1600, 280 pixels are on the first screen and 320 on the second, so it moves right
  // to 1280. From 900, 380 are on the first, so it moves left to 1280 - 600 = 680.
  EXPECT_EQ(inside({1000, 100, 600, 400}), 1280);
  EXPECT_EQ(inside({900, 100, 600, 400}), 680);
  EXPECT_EQ(inside({5000, 100, 600, 400}), 1960);  // a third screen was removed
  // Without any screen the result is an empty box.
  EXPECT_EQ(ScreenOf({5, 5, 9, 9}, {}), Box());
}

// A new window begins with the text that it covers.
TEST_F(WindowTest, AWindowOverAnotherShowsNothingOfItsFrame) {
  // The first window spans columns 5 to 34 and the second begins at column 20, so the second
  // covers the right side of the first one's frame. No piece of that frame may be left in the text
  // that it takes over.
  Run("PRINT 'CS','WINDOW'(5,5,30,9,\"Below\"),'WINDOW'(20,5,40,12),");
  for (const int line : {5, 8, 13}) EXPECT_EQ(Line(line), "");
}

// The mouse button may be released where the window system doesn't report it.
TEST_F(WindowTest, AWindowThatVanishesWhileItIsDraggedLeavesTheMouseFree) {
  terminal->Flush();
  // The view that has the keyboard before the window opens. It outlives the window, so it can
  // report the mouse afterwards.
  const ui::Id below = system.focus;
  Run("PRINT 'WINDOW'(5,5,30,9,\"Old\"),");
  terminal->Flush();
  system.Note(
      {.kind = ui::Event::kPress, .source = system.focus, .code = ui::kLeftButton, .x = 90});
  wait.Serve(0);
  // The new window has the same place as the old one, so a drag that went on by mistake would move
  // it and show in the check below.
  Run("PRINT 'POP','WINDOW'(5,5,30,9,\"New\"),");
  terminal->Flush();
  system.Note({.kind = ui::Event::kMove, .source = below, .x = 300, .y = 160});
  wait.Serve(0);
  EXPECT_EQ(terminal->screen().window().place, (Rectangle{5, 5, 30, 9}));
}

TEST_F(WindowTest, TheKeyboardFollowsWhenAnEventDropsTheWindowInWhichSomebodyTypes) {
  Run("PRINT 'WINDOW'(5,5,30,9),");
  Run("MULTI_LINE 10,@(1,1,10,1); SET_FOCUS 10");
  // Both timers fire inside ReadLine: the first drops the window with the focused control, the
  // second presses Enter so that the input ends. The focus is noted before the key, when it must
  // already belong to a view that still exists.
  wait.After(10, [&] { Run("PRINT 'POP',"); });
  ui::Id focus = 0;
  wait.After(20, [&] {
    focus = system.focus;
    system.Press(ui::kKeyEnter);
  });
  terminal->ReadLine({});
  EXPECT_TRUE(system.views.contains(focus));
}

TEST_F(WindowTest, ABoxStillWaitsBehindOneThatOpensMeanwhile) {
  const ui::Question question{.text = "Go on?", .buttons = {"OK"}};
  bool waits = false;
  // This runs while the outer Ask waits, so the second box opens and closes inside the first.
  // After the inner one returns, `isWaiting` must still be true for the outer one; a plain reset
  // to false would lose that.
  wait.After(0, [&] {
    terminal->dialogs().Ask(question);
    waits = terminal->dialogs().isWaiting;
  });
  terminal->dialogs().Ask(question);
  EXPECT_TRUE(waits);
  EXPECT_FALSE(terminal->dialogs().isWaiting);
}

TEST_F(WindowTest, StaysHiddenUntilAProgramShowsIt) {
  const auto isShown = [this] { return system.views[system.frames.front()].isShown; };
  Run("PRINT \"Miller\"+$1B6D6E1602FFFF$,");  // the same sequence in a name from another source
  terminal->Flush();
  EXPECT_TRUE(isShown());
  Run("PRINT 'MN22'(-1),");
  terminal->Flush();
  EXPECT_FALSE(isShown());
  // Showing the window takes effect at once, so no Flush follows.
  Run("PRINT 'MN22'(3),");
  EXPECT_TRUE(isShown());
}

TEST_F(WindowTest, TracesTheLastLines) {
  Run("PRINT 'OPTION'(\"DebugWindow\",\"trace size=1k suppress program trace\"),");
  Run("10 FOR I=1 TO 1100; TRACE PRINT STR(I); NEXT I");
  Run("RUN");
  Run("PRINT 'OPTION'(\"DebugWindow\",\"trace copy\"),");
  const std::string lines = system.Clipboard();
  // 1k is 1024 lines, and 1100 - 1024 + 1 = 77 is the first one kept. Program lines are
  // suppressed, so only the printed numbers count.
  EXPECT_TRUE(lines.starts_with("77\r\n")) << lines.substr(0, 20);
  EXPECT_TRUE(lines.ends_with("\r\n1100\r\n"));
}

// Otherwise the user couldn't stop it: the keys of all windows arrive in the same way.
TEST_F(WindowTest, AWatchThatSomebodyAddsMayNotEnd) {
  Run("10 DEF FNE(X)");
  Run("20 GOTO 20");
  Run("30 END_DEF");
  Run("PRINT 'OPTION'(\"DebugWindow\",\"watch\"),");
  bool isHung = false;
  // A way out for the test: if Break doesn't stop the function, this interrupt does, and the test
  // fails instead of running forever. The wait below ends before this is due.
  wait.After(130, [&] { isHung = true, RequestInterrupt(); });
  system.Press(ui::kKeyInsert);
  wait.Serve(0);
  system.Type("FNE(1)");
  system.Press(ui::kKeyEnter);
  wait.Serve(0);
  // Break arrives at the tool's window, which has the focus, not at the program's.
  wait.After(110, [&] {
    system.Note({.kind = ui::Event::kKey, .source = system.focus, .code = ui::kKeyBreak});
  });
  wait.Until([] { return false; }, 120);
  EXPECT_FALSE(isHung);
  // The watch that was stopped stays in the list and shows an error as its value.
  EXPECT_EQ(session->debugger().watches.Lines(), std::vector<std::string>{"FNE(1)=<Err>"});
}

// As after START, where the next interpreter uses the same wait point.
TEST_F(WindowTest, AnInterpreterThatHasEndedWatchesNothing) {
  Run("PRINT 'OPTION'(\"DebugWindow\",\"watch add A$\"),");
  // The wait point outlives the session. Running it for a while shows that no timer of the
  // debugger still reaches for the interpreter that is gone.
  session.reset();
  EXPECT_FALSE(wait.Until([] { return false; }, 300));
}

TEST_F(WindowTest, OnlyTheTraceIsSearched) {
  Run("PRINT 'OPTION'(\"DebugWindow\",\"watch\"),");
  const size_t before = system.frames.size();
  // In the watch tool neither Control+F nor F3 may open a window to search.
  system.Press('F', ui::kControl);
  system.Press(ui::kKeyF1 + 2);
  wait.Serve(0);
  EXPECT_EQ(system.frames.size(), before);
}

TEST_F(WindowTest, WhatAToolAsksGoesWithIt) {
  Run("PRINT 'OPTION'(\"DebugWindow\",\"trace\"),");
  system.Press('F', ui::kControl);
  wait.Serve(0);
  // Control+F has opened a field in which to type, and it has the focus.
  const ui::Id field = system.focus;
  session->debugger().Close(Debugger::kTrace);
  wait.Until([] { return false; }, 100);
  EXPECT_FALSE(system.views.contains(field));
}

TEST_F(WindowTest, TracesNothingThatTheDebuggerCalls) {
  Run("10 DEF FNE(X)");
  Run("20 RETURN X");
  Run("30 END_DEF");
  Run("40 A=1");
  Run("PRINT 'OPTION'(\"DebugWindow\",\"break add Test=FNE(0)\"),");
  Run("PRINT 'OPTION'(\"DebugWindow\",\"trace\"),");
  Run("RUN");
  Run("PRINT 'OPTION'(\"DebugWindow\",\"trace copy\"),");
  EXPECT_EQ(system.Clipboard(), " 0010 DEF FNE(X)\r\n 0040 A=1\r\n 65000 END\r\n");
}

// The screen may show nonsense, but nothing may crash.
TEST_F(WindowTest, BearsWhateverComes) {
  // The fixed seed gives the same sequence in each run, so a crash can be repeated.
  std::mt19937 random(7);
  // Returns 0 to `most`, both included. `most` must not be -1, which would divide by zero.
  auto upTo = [&](int most) {
    return static_cast<int>(random() % static_cast<unsigned>(most + 1));
  };
  auto bytes = [&](int most) {
    std::string text;
    // Three of four bytes are small numbers from 0 to 12, the others can be anything.
    for (int i = upTo(most); i > 0; --i) text += static_cast<char>(upTo(3) ? upTo(12) : upTo(255));
    return text;
  };
  // Builds data that is mostly well formed, so that windows do open: two numbers of two bytes,
  // three of one byte, then three texts. A text is cut at random and follows its length, as 3 and
  // "Tit", or is replaced by a single FF.
  auto window = [&] {
    std::string data = {0,
                        static_cast<char>(upTo(90)),
                        0,
                        static_cast<char>(upTo(30)),
                        static_cast<char>(upTo(90)),
                        static_cast<char>(upTo(30)),
                        static_cast<char>(upTo(6))};
    for (std::string_view text : {"Title", "text", "*Zs-mX&S?Mc^h"}) {
      const auto part = text.substr(0, static_cast<size_t>(upTo(static_cast<int>(text.size()))));
      data += upTo(1) ? std::string(1, static_cast<char>(part.size())).append(part) : "\xFF";
    }
    return data;
  };
  constexpr uint8_t kOpening[] = {1, 2, 20, 27};
  for (int i = 0; i < (IsLongRun() ? 100'000 : 3000); ++i) {
    if (upTo(2) == 0) {
      // Each change of the letter size writes a file, so this is rare.
      const int codes[] = {1, 2, 4, 'A', 'V', ui::kKeyMenu, ui::kKeyEnter, ui::kKeyTab};
      const char zooms[] = {'+', '-', '0', '+'};
      const int code = upTo(500) ? codes[upTo(std::size(codes) - 1)] : zooms[upTo(3)];
      // The event comes from a view that exists. This needs at least one view.
      const auto view =
          std::next(system.views.begin(), upTo(static_cast<int>(system.views.size()) - 1));
      system.Note({.kind = static_cast<ui::Event::Kind>(upTo(ui::Event::kPicked)),
                   .source = view->first,
                   .code = code,
                   .modifiers = upTo(7),
                   .x = upTo(800),
                   .y = upTo(500),
                   .twice = upTo(1) == 0,
                   .text = bytes(4)});
      wait.Serve(0);
      // Nothing that this event left behind may affect the next round.
      terminal->ring().Clear();
      ClearInterrupt();
    } else {
      // A program would get errors, which are ignored here.
      CatchError(session->interpreter(), [&] {
        // One write in four opens a window with data made for it; the others pair any kind up to
        // 46 with random bytes.
        const bool opens = upTo(3) == 0;
        const int kind = opens ? kOpening[upTo(3)] : upTo(46);
        terminal->Write(
            WindowMnemonicText(static_cast<uint8_t>(kind), opens ? window() : bytes(14)));
      });
    }
    // About one round in ten, so that several changes pile up before they are shown together.
    if (upTo(9) == 0) terminal->Flush();
    // Limits how many windows are open, as openings could otherwise outnumber closings over a long
    // run.
    if (terminal->screen().windows().size() > 30) terminal->screen().DropAll();
  }
}

class HiddenWindowTest : public WindowTest {
 protected:
  HiddenWindowTest() : WindowTest({"-HD"}) {}
};

TEST_F(HiddenWindowTest, ShowsNothingUntilItIsAsked) {
  Run("PRINT 'CS',STARTED_HIDDEN");
  terminal->Flush();
  EXPECT_EQ(Line(0), " 1");
  // Even a Flush, after which the window is shown in the other fixture, leaves it hidden here.
  EXPECT_FALSE(system.views[system.frames.front()].isShown);
  Run("PRINT 'MN22'(1),");
  EXPECT_TRUE(system.views[system.frames.front()].isShown);
}

}  // namespace
}  // namespace vlt
