// Controls, as programs and users use them.
#include <gtest/gtest.h>

#include <fstream>
#include <random>

#include "core/command_mode.h"
#include "core/cursor.h"
#include "core/lexicon_file.h"
#include "core/source.h"
#include "host/fake_forms.h"
#include "host/session.h"
#include "host/start.h"
#include "long_run.h"
#include "platform/signals.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/screen.h"
#include "terminal/text_forms.h"

namespace vlt {
namespace {

using ui::Event;
using Shown = FakeForms::Shown;

// Declared here because the fixture's TryAnything takes a callback on it, while the definition
// stands further down beside the random statements.
class Chance;

// Joins a session on a hidden terminal to fake forms. A test sends statements through Run, lets a
// user act through forms, and then looks at the events in the ring, at variables of the program or
// at what the forms were told to show.
class ControlsTest : public testing::Test {
 protected:
  // The body runs after the members are built, so terminal and session already exist. The fake
  // forms are handed over before Begin, so that the session starts with them in place. The
  // terminal becomes their owner, and forms is kept as a borrowed pointer for the tests.
  ControlsTest() {
    auto owned = std::make_unique<FakeForms>();
    forms = owned.get();
    terminal->SetForms(std::move(owned));
    EXPECT_TRUE(session.Begin());
  }
  // End is called in the body because the terminal and the wait point that the session works with
  // are destroyed only after it.
  ~ControlsTest() override { session.End(); }

  // Returns the number of the error, or 0.
  int Run(const std::string& line) {
    Interpreter& in = session.interpreter();
    std::optional<Error> caught;  // takes the error, so that no message is shown
    // The earlier target is remembered and put back below. Without that, errors.caught would still
    // point to this local variable after the return.
    auto* const before = std::exchange(in.errors.caught, &caught);
    std::optional<Error> failed = TryCommand(in, line);
    in.errors.caught = before;
    // An error can come back from TryCommand or be left in caught. The returned one takes
    // precedence.
    if (!failed) failed = caught;
    return failed ? static_cast<int>(*failed) : 0;
  }
  // Returns the next event for the program as its CTL, or 0 if there is none.
  int Next() {
    // Answered here so that OBTAIN runs only when there is something to take. A CTL of 0 looks the
    // same to the caller as an empty ring.
    if (terminal->ring().IsEmpty()) return 0;
    // This overwrites K$ and Q of the program, so a test can't keep values of its own there.
    EXPECT_EQ(Run("OBTAIN K$; Q=CTL"), 0);
    return Number("Q");
  }
  // Evaluates an expression, not just a variable: the text is compiled as the argument of a ?
  // statement, and the cursor then reads the argument as an integer. An equals sign inside it
  // compares, so a result of 1 means that both sides match.
  int Number(const std::string& name) {
    CompileResult compiled = CompileSource(session.interpreter(), "? " + name);
    Line line(std::move(compiled.code), session.interpreter().level->program.get());
    Cursor c(session.interpreter(), line, line.FirstToken());
    // Steps over the ? itself, so that the expression is evaluated and nothing is printed.
    c.Take();
    return static_cast<int>(c.Integer());
  }
  // Returns what READ reports about it.
  int Code(const std::string& statement, int number) {
    // Z$ starts as $FF$, so a READ that did not fill it would show up as 255 and not pass for a
    // code such as 0 or 1. BUTTON has one variable to read, while the other controls give their
    // value first and the code second.
    EXPECT_EQ(Run("Z$=$FF$; " + statement + " READ " + std::to_string(number) +
                  (statement == "BUTTON" ? ",Z$" : ",A$,Z$") + "; Z=ASC(Z$)"),
              0);
    return Number("Z");
  }

  // FIND puts the text of the row into A$, and a $01$ in that text marks a row that has been
  // counted but not loaded. A$ of the program is overwritten.
  bool IsMissing(int list, int row) {
    Run("LIST_BOX FIND " + std::to_string(list) + "," + std::to_string(row) + ",A$");
    return Number("POS($01$=A$)") > 0;
  }

  // After each random statement, act is called up to three times to play the user. The fake forms
  // and the text forms need different actions, which is why they are passed in.
  void TryAnything(const std::function<void(Chance&)>& act);

  // Stands before terminal and session because both are given it when they are built. Members are
  // destroyed in reverse order, so it outlives them.
  WaitPoint wait;
  std::unique_ptr<Terminal> terminal = Terminal::OpenHidden(wait);
  // Borrowed from the terminal, and good for as long as the terminal keeps the forms that the
  // constructor gave it.
  FakeForms* forms;
  Session session{ReadCommandLine({"-L:" + BuiltPath("library")}), wait, *terminal};
};

TEST_F(ControlsTest, AButtonTellsWhatPressedIt) {
  // The second button has a negative number. The end of the test expects a click on it to raise an
  // interrupt.
  Run("BUTTON 10,@(0,0,8,1)=\"&OK\"; BUTTON -1001,@(10,0,8,1)=\"Stop\"");
  forms->Click(forms->At(0, 0));
  EXPECT_EQ(Next(), 10);
  EXPECT_EQ(Code("BUTTON", 10), 1);
  // The first READ has used up the click, so the same question now gives 0.
  EXPECT_EQ(Code("BUTTON", 10), 0);
  forms->Key(forms->At(0, 0), ui::kKeyEnter);
  EXPECT_EQ(Next(), 10);
  // The code tells the two ways apart: 1 for the mouse, 13 for the Enter key.
  EXPECT_EQ(Code("BUTTON", 10), 13);
  EXPECT_FALSE(InterruptPending());
  forms->Click(forms->At(10, 0));
  EXPECT_TRUE(InterruptPending());
  // The pending interrupt is not part of the fixture, so it has to be cleared here or it would
  // still be set when the next test starts.
  ClearInterrupt();
}

TEST_F(ControlsTest, PlacesAreInCellsAndInPixels) {
  Run("C=10; BUTTON 10,@(10,1,10,2)=\"OK\"; C'_PropList$=\"Left,Top,Text$\"; C'_PropSep$=\"|\"");
  EXPECT_EQ(Number("C'_PropValues$=\"80|16|OK|\""), 1);
  EXPECT_EQ(Number("ASC(MID(WINDOW_INFO(10),6))"), 10);
  Run("BUTTON 3010,@(30,5,6,-1)=\"...\"");
  EXPECT_EQ(forms->At(30, 1).place.height, 32) << "it stands beside the other";
}

TEST_F(ControlsTest, TheFocusTellsOfItself) {
  Run("PRINT '+F',; MULTI_LINE 41,@(0,0,9,1),MSG=\"A name\"; MULTI_LINE 42,@(0,2,9,1)");
  // The 502 is the event that the program wants when field 42 gets the focus.
  Run("MULTI_LINE SET_FOCUS 42,502; SET_FOCUS 41");
  // Takes the events that the setup itself has caused, so that the expectations below start with
  // an empty ring.
  while (Next()) {
  }
  EXPECT_EQ(forms->message, "A name");
  forms->Type(forms->At(0, 0), "Ada");
  // The focus moves by a mouse button that is pressed and not yet let go. Until kRelease arrives,
  // 502 is held back, though the change in 41 and the -1104 are told at once.
  forms->Do(forms->At(0, 2), {.kind = Event::kFocus});
  EXPECT_EQ(Next(), 41) << "what was changed is told first";
  EXPECT_EQ(Next(), -1104);
  EXPECT_EQ(Next(), 0) << "the mouse is still held";
  forms->Do(forms->At(0, 2), {.kind = Event::kRelease});
  EXPECT_EQ(Next(), 502);
  // Here the program moves the focus and no button is held, so 502 follows without a release.
  Run("SET_FOCUS 0; SET_FOCUS 42");
  EXPECT_EQ(Next(), -1104);
  EXPECT_EQ(Next(), 502);
  // Field 42 was created without MSG, so the text of field 41 must be gone.
  EXPECT_EQ(forms->message, "");
}

TEST_F(ControlsTest, ASecretNumberIsNotWrittenOutAtRest) {
  Run("MULTI_LINE 41,@(0,0,9,1),FORMAT=\"##,##0\"; MULTI_LINE WRITE 41,1234");
  // Differs from field 41 in OPT="$" and in its line. The same value and mask therefore have to
  // give an empty text while the field is without the focus.
  Run("MULTI_LINE 42,@(0,2,9,1),OPT=\"$\",FORMAT=\"##,##0\"; MULTI_LINE WRITE 42,1234");
  EXPECT_EQ(forms->At(0, 0).idle, "1,234");
  EXPECT_EQ(forms->At(0, 2).idle, "");
}

TEST_F(ControlsTest, AKeyOfTheProgramLeadsOutOfAField) {
  Run("MULTI_LINE 41,@(0,0,9,1); SET_FOCUS 41");
  forms->Type(forms->At(0, 0), "Ada");
  // F5 goes straight into the ring and past the forms, so the field learns of it when the program
  // takes its input. The typed text is then reported first, as event 41, and the key follows as
  // CTL 5.
  terminal->ring().Put(SpecialKey(0, kKeyF1 + 4));  // as on a text terminal
  EXPECT_EQ(Next(), 41);
  EXPECT_EQ(forms->focused, 0);
  Run("SET_FOCUS RETRY 41");
  EXPECT_EQ(Next(), 5) << "it was told before, and leaves the field where the program has led back";
  Run("SET_FOCUS READ N");
  EXPECT_EQ(Number("N"), 41);
  // Nothing was typed since the last report. The field is told of again only because RETRY had
  // sent the user back to it.
  forms->Key(forms->At(0, 0), ui::kKeyF1 + 4);
  EXPECT_EQ(Next(), 41) << "RETRY wants to hear of it again";
}

TEST_F(ControlsTest, AWindowGivesTheFocusBackToTheOneBelow) {
  Run("MULTI_LINE 41,@(0,0,9,1); SET_FOCUS 41; PRINT 'WINDOW'(5,5,20,5,\"\"),");
  // A window that is opened or closed by PRINT is passed on to the forms by a flush, so the focus
  // is looked at after one.
  terminal->Flush();
  EXPECT_EQ(forms->focused, 0);
  Run("PRINT 'POP',");
  terminal->Flush();
  EXPECT_EQ(forms->focused, forms->At(0, 0).id);
}

TEST_F(ControlsTest, AScrollBarCountsWhileTheProgramIsBusy) {
  Run("V_SCROLLBAR 9,@(0,0,1,8); V_SCROLLBAR WRITE 9,50,100");
  const Shown& bar = forms->At(0, 0);
  for (int i = 0; i < 3; ++i) forms->Do(bar, {.kind = Event::kScrolled, .x = ui::kLineOn});
  // The wheel is turned back with Shift held. Starting at 50, three lines on give 53, and this
  // turn takes off 10, which leaves the 43 that READ returns below.
  forms->Do(bar, {.kind = Event::kWheel, .code = 1, .modifiers = ui::kShift});
  // Four movements have been added up into a single event, because the program had not yet taken
  // the first.
  EXPECT_EQ(Next(), 9);
  EXPECT_EQ(Next(), 0);
  Run("V_SCROLLBAR READ 9,P,100,10");
  EXPECT_EQ(Number("P"), 43);
  forms->Do(bar, {.kind = Event::kScrolled, .x = ui::kToEnd});
  // Throws the waiting event away. If the bar still believed that one was on its way, it would add
  // up the next movement silently, and the program would wait for ever.
  Run("PRINT 'CI',");
  forms->Do(bar, {.kind = Event::kScrolled, .x = ui::kLineBack});
  EXPECT_EQ(Next(), 9) << "events that were thrown away are not waited for";
}

TEST_F(ControlsTest, TheLast32EventsAreKept) {
  Run("LIST_BOX 5,@(0,0,9,5),OPT=\"A\"; LIST_BOX LOAD 5,\"a|b|\"; LIST_BOX WRITE 5,1");
  const Shown& list = forms->At(0, 0);
  // This is the oldest of 33 events. The 32 reads below expect the code 1 of a pick, so the Enter
  // must have been dropped to make room.
  forms->Key(list, ui::kKeyEnter);
  // The rows alternate 1, 0, 1 and so on. WRITE has selected the first row, which is row 0 here,
  // so each pick goes to a row other than the one selected.
  for (int i = 0; i < 32; ++i) forms->Do(list, {.kind = Event::kPicked, .code = (i + 1) % 2});
  for (int i = 0; i < 32; ++i) ASSERT_EQ(Code("LIST_BOX", 5), 1);
  EXPECT_EQ(Code("LIST_BOX", 5), 0);
}

TEST_F(ControlsTest, RowsAreAskedForOnce) {
  // The list knows that it has 1000 rows but has no texts for them. Event 600 asks the program to
  // load those between ItemNeededFrom and ItemNeededTo.
  Run("C=7; LIST_BOX 7,@(0,0,20,5),OPT=\"r\",FORMAT=\"[No]9\"; C'ItemNeededCtl=600; "
      "C'ItemCount=1000");
  terminal->Flush();
  EXPECT_EQ(Next(), 600);
  EXPECT_EQ(Next(), 0);
  EXPECT_EQ(Number("C'ItemNeededFrom"), 1);
  const int last = Number("C'ItemNeededTo");
  EXPECT_GE(last, 5);
  // The negative number addresses a row that is counted but missing, and fills it.
  for (int i = 1; i <= last; ++i) Run("LIST_BOX LOAD 7,-" + std::to_string(i) + ",\"x\"");
  terminal->Flush();
  EXPECT_EQ(Next(), 0) << "all that can be seen is there";
  // The fake form does not move by itself, so its first visible row is set together with the event
  // that reports it. It counts from 0, so 500 leads to a request that begins with row 501.
  forms->At(0, 0).first = 500;
  forms->Do(forms->At(0, 0), {.kind = Event::kScrolled, .code = 500});
  terminal->Flush();
  EXPECT_EQ(Next(), 600);
  EXPECT_EQ(Number("C'ItemNeededFrom"), 501);

  // The program has failed to load these rows. Others are still requested, and arrive in any order.
  forms->At(0, 0).first = 700;
  forms->Do(forms->At(0, 0), {.kind = Event::kScrolled, .code = 700});
  terminal->Flush();
  EXPECT_EQ(Next(), 600);
  EXPECT_EQ(Number("C'ItemNeededFrom"), 701);
  const int end = Number("C'ItemNeededTo");
  // Leaves out both ends of the range. Row 701 follows afterwards, but the last one stays missing,
  // so the next request has to begin exactly there.
  for (int i = 702; i < end; ++i) Run("LIST_BOX LOAD 7,-" + std::to_string(i) + ",\"x\"");
  Run("LIST_BOX LOAD 7,-701,\"x\"");
  terminal->Flush();
  EXPECT_EQ(Next(), 600);
  EXPECT_EQ(Number("C'ItemNeededFrom"), end);
  forms->At(0, 0).first = 900;
  forms->Do(forms->At(0, 0), {.kind = Event::kScrolled, .code = 900});
  terminal->Flush();
  EXPECT_EQ(Number("C'ItemNeededTo"), end) << "of the range that began there";
  // The properties describe the request whose event was taken last. Taking this event is what
  // moves them from the old range on to row 901.
  EXPECT_EQ(Next(), 600);
  EXPECT_EQ(Number("C'ItemNeededFrom"), 901);

  // An event that arrives too late would make the program load rows that are already there.
  Run("LIST_BOX LOAD 7,-" + std::to_string(end) + ",\"x\"; C'ItemCount=0; C'ItemCount=3");
  // Requests the three new rows. They are then loaded before the program takes the event, so the
  // event has to disappear from the ring.
  terminal->Flush();
  for (const char* row : {"1", "2", "3"}) Run(std::string("LIST_BOX LOAD 7,") + row + ",\"x\"");
  EXPECT_EQ(Next(), 0);
  forms->At(0, 0).first = 0;
  // Adds rows 4 and 5 behind the three that are loaded. The request for them is thrown away by
  // 'CI', and the next flush has to make it again from row 4.
  Run("C'ItemCount=5");
  terminal->Flush();
  Run("PRINT 'CI',");
  terminal->Flush();
  EXPECT_EQ(Next(), 600) << "the request was thrown away";
  EXPECT_EQ(Number("C'ItemNeededFrom"), 4);
}

// A program that loads the requested rows, and reads the list when a row is selected. Keys arrive
// one by one and several at once. Some rows are loaded before they are requested.
TEST_F(ControlsTest, AChosenRowIsLoadedBeforeItIsRead) {
  // The statements below contain the same count as 500, so both have to be changed together.
  constexpr int kRows = 500;
  constexpr int kKeys[] = {ui::kKeyEnd,      ui::kKeyHome, ui::kKeyPageUp,
                           ui::kKeyPageDown, ui::kKeyUp,   ui::kKeyDown};
  bool hasHeadings = false;
  // Row n gets the text "Customer (1000-n),n", for example "Customer 750,250" for row 250. The
  // names run against the row numbers, so sorting by name reverses the list, and a mix-up of rows
  // shows in the text.
  const auto load = [&](int row) {
    const std::string number = std::to_string(row);
    const char* const sign = hasHeadings && row % 2 ? "-" : "";  // both load a missing row
    ASSERT_EQ(Run("LIST_BOX LOAD 20," + (sign + number) + ",\"Customer \"+STR(1000-" + number +
                  ")+\"," + number + "\""),
              0);
  };
  // The fixed seed repeats the same numbers in each run.
  std::mt19937 random(7);
  const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
  for (const std::string options : {"A", "Ar", "A#", "Ar#"}) {
    const bool takesSeveral = options.back() == '#';
    // For "A" this reads the terminating zero of a constant string, which is allowed and is no
    // 'r'.
    hasHeadings = options[1] == 'r';
    SCOPED_TRACE(options);
    Run("LIST_BOX REMOVE 20");
    Run("LIST_BOX 20,@(0,0,40,8),OPT=\"" + options +
        "\",SEP=\",\",FORMAT=\"[Name]L20 [No.]L9\"; L=20; "
        "L'ItemNeededCtl=600; L'ItemCount=500; LIST_BOX WRITE 20,250");
    const Shown& list = forms->At(0, 0);
    // Plays the program until no event is left. A failed ASSERT leaves just this lambda, so the
    // loop that calls it has to ask HasFatalFailure.
    const auto answer = [&] {
      terminal->Flush();
      // Flushes again after each event, because loading rows or reading the list may leave more
      // rows to request.
      for (int event; (event = Next()) != 0; terminal->Flush()) {
        if (event == 600) {
          const int to = Number("L'ItemNeededTo");
          for (int row = Number("L'ItemNeededFrom"); row <= to; ++row) load(row);
        } else {
          ASSERT_EQ(Run("LIST_BOX READ 20,A$; BAD=POS($01$=A$); WRONG=0"), 0);
          ASSERT_EQ(Number("BAD"), 0) << "a chosen row is missing";
          // With # more than one row can be chosen, so A$ need not be the text of a single row.
          // Read into a numeric variable, the choice is a row number, which is what the check
          // below builds its text from.
          if (takesSeveral) continue;
          Run("LIST_BOX READ 20,N; WRONG=A$<>\"Customer \"+STR(1000-N)+\",\"+STR(N)");
          ASSERT_EQ(Number("WRONG"), 0);
        }
      }
      ASSERT_EQ(Number("L'ItemCount"), kRows);
    };
    for (int step = 0; step < 400; ++step) {
      // Empties the list and makes its rows missing again. Otherwise they would all be loaded
      // after a while, and there would be nothing left to request.
      if (step % 20 == 0) Run("L'ItemCount=0; L'ItemCount=500");
      // Loads a row that nobody has asked for, but only if it is missing, because answer expects
      // the count to stay at 500.
      if (const int row = below(kRows) + 1; below(4) == 0 && IsMissing(20, row)) load(row);
      if (below(6) == 0) Run("LIST_BOX WRITE 20," + std::to_string(below(kRows) + 1));
      // Sometimes a request is already on its way when the keys arrive, sometimes the keys come
      // first.
      if (below(3) == 0) terminal->Flush();
      for (int keys = below(3) + 1; keys > 0; --keys)
        forms->Key(list, kKeys[below(6)], takesSeveral && below(3) == 0 ? ui::kShift : 0);
      answer();
      if (HasFatalFailure()) return;
    }
    if (!hasHeadings) continue;
    Run("L'ItemCount=0; L'ItemCount=500; LIST_BOX LOAD 20,-250,\"Customer 750,250\"");
    // Row -1 stands for the headings and x for the column, so this sorts by name. Sorting needs
    // the texts of rows that are still missing, and answer loads what is requested.
    forms->Do(list, {.kind = Event::kPicked, .code = -1, .x = 0});
    answer();
    // The names run from 500 to 999, so the row loaded as number 500 now comes first and the one
    // loaded as number 1 comes last.
    Run("L'Item=1; A$=L'ItemText$; L'Item=500; WRONG=A$<>\"Customer 500,500\" OR "
        "L'ItemText$<>\"Customer 999,1\"");
    EXPECT_EQ(Number("WRONG"), 0) << "sorted when the last row has come";
  }
}

TEST_F(ControlsTest, ColoursChangeInsideAnItem) {
  // Row 1 has two columns. The sequence for colour 4 stands before the comma, and the last
  // sequence breaks off without a colour.
  Run("E$=CHR(27); LIST_BOX 5,@(0,0,30,5),SEP=\",\",FORMAT=\"L9 L9\"; "
      "LIST_BOX LOAD 5,\"a \"+E$+\"F1red\"+E$+\"F4,and\"+E$+\"F2 on\"+E$+\"F|\"");
  const ui::Rows& rows = *forms->At(0, 0).rows;
  const Palette& palette = terminal->screen().palette;
  EXPECT_EQ(rows.Text(0, 0), "a red");
  EXPECT_EQ(rows.Text(0, 1), "and on\x1b\x46") << "one that is cut off is a text";
  const std::vector<ui::ColouredPart> first = rows.PartsOf(0, 0), second = rows.PartsOf(0, 1);
  // The parts begin at "a ", at "red" and behind it. The third has no text in this column, because
  // the sequence for colour 4 stands right before the separator.
  ASSERT_EQ(first.size(), 3u);
  EXPECT_EQ(first[0].colours, ui::Colours());
  EXPECT_EQ(first[1].from, 2);
  EXPECT_EQ(first[1].colours.text, palette.At(1));
  ASSERT_EQ(second.size(), 2u);
  EXPECT_EQ(second[0].colours.text, palette.At(4)) << "colours go on behind a separator";
  EXPECT_EQ(second[1].from, 3);
  EXPECT_EQ(second[1].colours.text, palette.At(2));
}

TEST_F(ControlsTest, ABranchThatOpensIsRead) {
  Run("C=9; LIST_BOX 9,@(0,0,20,9),OPT=\"e\",SEP=\"/\"; LIST_BOX LOAD 9,\"a/b|c/d|\"; "
      "C'NotifyExpand=1");
  // The list shows the closed branches a and c, so row 1 is c. For the program, the hidden b
  // counts too, which makes c item 3.
  forms->Do(forms->At(0, 0), {.kind = Event::kToggled, .code = 1});
  EXPECT_EQ(Next(), 9);
  Run("LIST_BOX READ 9,N,E$; E=ASC(E$)");
  EXPECT_EQ(Number("N"), 3);
  EXPECT_EQ(Number("E"), '+');
  EXPECT_EQ(Number("C'Item"), 3);
}

TEST_F(ControlsTest, AWindowAboveKeepsPeopleFromWhatLiesBelow) {
  Run("BUTTON 10,@(0,0,8,1)=\"OK\"; MULTI_LINE 11,@(0,2,9,1),ATTR=\"[Calendar]CALENDAR=YES\"");
  Run("PRINT 'WINDOW'(5,5,20,5,\"\"),");
  terminal->Flush();
  EXPECT_FALSE(forms->At(0, 0).enabled);
  // The field covers columns 0 to 8, and its calendar stands behind it at column 9 as a control of
  // its own.
  EXPECT_FALSE(forms->At(9, 2).enabled) << "the calendar of a field";
  EXPECT_EQ(Run("BUTTON DISABLE 10"), 65);
  Run("PRINT 'POP',");
  terminal->Flush();
  EXPECT_TRUE(forms->At(0, 0).enabled);
}

TEST_F(ControlsTest, ItemsAreDraggedWhereAProgramAllowsIt) {
  Run("LIST_BOX 30,@(0,0,9,5); LIST_BOX 31,@(10,0,9,5); LIST_BOX LOAD 31,\"a|b|c|\"; DROP 30 TO 31 "
      "RETURN 500");
  const ui::Id from = forms->At(0, 0).id;
  // The dragged row comes from the list named in other. The form counts the row it was dropped on
  // from 0, and the program reads the same row as 2.
  forms->Do(forms->At(10, 0), {.kind = Event::kDropped, .other = from, .code = 1});
  EXPECT_EQ(Next(), 500);
  Run("C=31");
  EXPECT_EQ(Number("C'DroppedOn"), 2);
  Run("DROP 30 TO 31 DISABLE");
  forms->Do(forms->At(10, 0), {.kind = Event::kDropped, .other = from, .code = 1});
  EXPECT_EQ(Next(), 0);
}

// --- Anything, in any order ---

class Chance {
 public:
  // Returns 0 to most - 1. The argument must be positive, since the remainder by zero is
  // undefined.
  int Below(int most) { return static_cast<int>(random_() % static_cast<unsigned>(most)); }
  template <size_t n>
  std::string Any(const char* const (&choices)[n]) {
    return choices[Below(n)];
  }
  // There are just nine numbers, so that random statements often meet a control that exists
  // already.
  std::string Id() { return std::to_string(Below(9) + 1); }
  std::string Number() {  // a likely number, or an extreme one
    // Eleven times in twelve this gives -2 to 3, and otherwise one of the two ends of the 32-bit
    // range.
    return std::to_string(Below(12) ? Below(6) - 2 : Below(2) ? INT32_MIN : INT32_MAX);
  }

 private:
  std::mt19937 random_{7};
};

// Returns one line of statements, without regard to whether the controls exist or the values suit
// them. Refused statements are part of the test, and TryAnything counts how many are accepted.
std::string RandomStatement(Chance& chance) {
  static constexpr const char* kLists[] = {"LIST_BOX", "DROP_BOX", "VARLIST_BOX", "VARDROP_BOX",
                                           "MULTI_LINE"};
  static constexpr const char* kButtons[] = {"BUTTON", "CHECK_BOX", "TRISTATE_BOX"};
  static constexpr const char* kTexts[] = {"\"a|b|c|\"",      "\"a/b|a/c/d|e|\"",   "\"\"",
                                           "\"a\"",           "\"{;1;t}a/x\"",      "\"12.5\"",
                                           "$1B$+\"F1red|\"", "\"!Left|!Up|!Down\""};
  static constexpr const char* kOptions[] = {"",  "A",   "e", "er!", "r", "#A", "eq!A",
                                             "T", "AN$", "I", "h",   "d", "G",  "rG"};
  static constexpr const char* kVerbs[] = {"GOTO", "REMOVE", "DISABLE", "ENABLE", "SHOW", "HIDE"};
  static constexpr const char* kProperties[] = {"Item",
                                                "ItemCount",
                                                "CurrentItem",
                                                "SelectItem",
                                                "SelectCount",
                                                "SelectIndex",
                                                "Sort",
                                                "Expanded",
                                                "ItemState",
                                                "AutoState",
                                                "CascadeState",
                                                "SelectStateMask",
                                                "PrefixData",
                                                "Edit",
                                                "NotifyExpand",
                                                "Len",
                                                "SelectOffset",
                                                "SelectLength",
                                                "Col",
                                                "Lines",
                                                "Visible",
                                                "Enabled",
                                                "Focus",
                                                "Column",
                                                "ColumnWidth",
                                                "TblWidth",
                                                "Scroll",
                                                "OnFocusCols",
                                                "ItemNeededCtl",
                                                "Lock",
                                                "ImpliedDecimal",
                                                "Value",
                                                "SignalOnExit"};
  static constexpr const char* kTextProperties[] = {
      "ItemText",     "ItemTag",    "Value",       "Fmt",        "Sep",
      "SepLoad",      "SelectText", "Nul",         "Tip",        "Text",
      "AutoComplete", "AutoValue",  "Calendar",    "Tbl",        "StateBitmaps",
      "Eom",          "_PropList",  "_PropValues", "BackColour", "Key"};
  static constexpr const char* kFormats[] = {"",        "##0.00",     "00-00", "[A]5 [B]RN5",
                                             "L5 / R5", "{!Left|!Up}"};
  static constexpr const char* kWindows[] = {"PRINT 'POP',", "PRINT 'SWAP',", "PRINT 'CR',"};
  const std::string id = chance.Id(), list = chance.Any(kLists), text = chance.Any(kTexts);
  const std::string number = chance.Number();
  const std::string place =
      "@(" + std::to_string(chance.Below(50)) + "," + std::to_string(chance.Below(15)) + "," +
      std::to_string(chance.Below(20) + 1) + "," + std::to_string(chance.Below(5) + 1) + ")";
  const std::string other = chance.Id();
  // A case with two labels is twice as likely, such as creating or loading a list. The default is
  // reached by 15 alone.
  switch (chance.Below(20)) {
    case 16:
      return "DROP " + id + " TO " + other + (chance.Below(2) ? " RETURN 500" : " REMOVE");
    case 17:
      // The data file is the one that TryAnything creates before its first round.
      return "MULTI_LINE " + id + "," + place +
             ",ATTR=\"[AutoComplete]DATAFILE=names;READONLY=NO;AUTOPURGE=YES;EXPIRED=1"
             "[Calendar]CALENDAR=YES\"";
    case 18:
      return chance.Below(2) ? "RENAME CONTROL " + id + "," + (chance.Below(9) ? other : "0")
                             : "SET_FOCUS RETRY " + id + "; PREINPUT " + other;
    case 19:
      return chance.Below(2) ? "BUTTON " + id + ",@(9,-1,9,1)=\"&Bar\",OPT=\"Y\""
                             : "DROP_BOX " + id + ",@(20,-1,9,5),OPT=\"A\"";
    case 0:
    case 1:
      return list + " " + id + "," + place + ",OPT=\"" + chance.Any(kOptions) +
             "\",SEP=\"/\",FORMAT=\"" + chance.Any(kFormats) + "\"";
    case 2:
      return chance.Any(kButtons) + " " + id + "," + place + "=\"{!Left|!Right}&B\",OPT=\"" +
             chance.Any(kOptions) + "\"";
    case 3:
      return "RADIO_BUTTON " + id + ":" + std::to_string(chance.Below(3) + 1) + "," + place +
             "=\"R:\"";
    case 4:
      return "V_SCROLLBAR " + id + "," + place;
    case 5:
    case 6:
      return list + " LOAD " + id + "," + text;
    case 7:
      return list + " LOAD " + id + "," + number + "," + (chance.Below(2) ? "*" : text);
    case 8:
      return list + " WRITE " + id + "," + (chance.Below(2) ? number : text);
    case 9:
      return list + " READ " + id + "," + (chance.Below(2) ? "A$" : "A") + ",B$";
    case 10:
      return (chance.Below(2) ? list : chance.Any(kButtons)) + " " + chance.Any(kVerbs) + " " + id;
    case 11:
    case 12:
      return "C=" + id + "; C'" + chance.Any(kProperties) + "=" + number;
    case 13:
      return "C=" + id + "; C'" + chance.Any(kTextProperties) + "$=" + text;
    case 14:
      return "C=" + id + "; C'_PropList$=C'*; A$=C'_PropValues$";
    default:
      // Two times in three this moves the focus. The rest is split between opening a window, so
      // that controls come to lie below others, and a plain window statement.
      return chance.Below(3)   ? "SET_FOCUS " + id
             : chance.Below(2) ? "PRINT 'WINDOW'(1,1,70,20,\"\"" +
                                     std::string(chance.Below(2) ? ",OPT=\"&\")," : "),")
                               : chance.Any(kWindows);
  }
}

void ActAtRandom(FakeForms& forms, Chance& chance) {
  if (forms.views.empty()) return;
  auto at = std::next(forms.views.begin(), chance.Below(static_cast<int>(forms.views.size())));
  Shown& view = *at->second;
  // Users can't act on what is hidden or disabled, so nothing happens in that case.
  if (!view.shown || !view.enabled) return;
  // Gives -1 to 5, so that rows before the first and behind the last of the short lists occur as
  // well.
  const int row = chance.Below(7) - 1;
  static constexpr int kKeys[] = {
      ui::kKeyUp,     ui::kKeyDown,     ui::kKeyLeft, ui::kKeyRight, ui::kKeyHome,
      ui::kKeyEnd,    ui::kKeyPageDown, ui::kKeyTab,  ui::kKeyEnter, ui::kKeyEscape,
      ui::kKeyPageUp, ui::kKeyF1 + 1,   'B'};
  static constexpr const char* kTyped[] = {"a", "b", " ", "1", ".", "xyz"};
  static constexpr Event::Kind kEvents[] = {Event::kPicked,   Event::kToggled, Event::kStatePicked,
                                            Event::kArrow,    Event::kClosed,  Event::kPressed,
                                            Event::kScrolled, Event::kRelease, Event::kDropped,
                                            Event::kWheel,    Event::kFocus};
  switch (chance.Below(5)) {
    case 0:
      return forms.Click(view);
    case 1:
      return forms.Type(view, chance.Any(kTyped));
    case 2:
      return forms.Key(view, kKeys[chance.Below(std::size(kKeys))], chance.Below(8));
    default:
      // The code is a row, except for a calendar, where it is a day: 29 February of a leap year. A
      // drop names the view itself as its source.
      forms.Do(view, {.kind = kEvents[chance.Below(std::size(kEvents))],
                      .other = view.id,
                      .code = view.kind == Shown::kCalendar ? 20280229 : row,
                      .modifiers = chance.Below(8),
                      .x = chance.Below(7),
                      .twice = chance.Below(4) == 0});
  }
}

void PressAtRandom(TextForms& forms, Terminal& terminal, Chance& chance) {
  static constexpr char kCodes[] = {kKeyUp,  kKeyDown,   kKeyLeft,   kKeyRight,  kKeyHome,  kKeyEnd,
                                    kKeyTab, kKeyPageUp, kKeyDelete, kKeyInsert, kKeyF1 + 1};
  static constexpr char kModifiers[] = {0, kShift, kCtrl, kShift | kCtrl};
  switch (chance.Below(4)) {
    case 0:
      // The position is set first, because the bytes of a mouse event tell the button and not the
      // place.
      terminal.ring().mouse.column = chance.Below(80);
      terminal.ring().mouse.line = chance.Below(25);
      // The length is given because the bytes begin with a zero, which would otherwise end the
      // string at once.
      forms.TakeKey({"\0\xFF\x01", 3});
      forms.TakeKey({chance.Below(2) ? "\0\xFF\x81" : "\0\xFE\x02", 3});
      return;
    case 1: {
      const char key[] = {0, kModifiers[chance.Below(std::size(kModifiers))],
                          kCodes[chance.Below(std::size(kCodes))]};
      forms.TakeKey({key, sizeof key});
      return;
    }
    default:
      forms.TakeKey({&"ab 1.\r\b\t\x1b\x16\x18\x01"[chance.Below(12)], 1});
  }
}

// No sequence of actions by programs and users may access freed objects or run for ever.
void ControlsTest::TryAnything(const std::function<void(Chance&)>& act) {
  const int rounds = IsLongRun() ? 100'000 : 2'000;
  Chance chance;
  Run("KEYED \"names\",[1:1:20:\"C\"],0,-100");
  std::ofstream running("running");  // shows the last statement after a crash
  int done = 0;
  for (int round = 0; round < rounds; ++round) {
    // Starts again, because otherwise everything that can be created would exist.
    if (round % 100 == 0) {
      terminal->screen().DropAll();
      Run("PRINT 'CS',");
    }
    const std::string line = RandomStatement(chance);
    // Writes over the last statement at the start of the file. The spaces cover what is left of a
    // longer one, and the flush hands the text over before the statement can crash.
    running.seekp(0) << line << std::string(200, ' ') << std::flush;
    // Set anew in each round, so a statement and the actions after it have 20 seconds before the
    // signal ends the process.
    alarm(20);
    done += Run(line) == 0;
    for (int i = chance.Below(4); i > 0; --i) act(chance);
    if (chance.Below(4) == 0) terminal->Flush();
    // OBTAIN is run only if the ring holds something. Events are taken in about one round of
    // eight, so they also pile up.
    if (chance.Below(8) == 0 && !terminal->ring().IsEmpty()) Run("OBTAIN K$");
    // An interrupt raised in this round must not stop a statement of the next.
    ClearInterrupt();
  }
  // Cancels the last alarm, which could otherwise end the process during a later test.
  alarm(0);
  EXPECT_GT(done, rounds / 5) << "most statements were refused: this tries nothing";
}

TEST_F(ControlsTest, AnythingInAnyOrder) {
  TryAnything([&](Chance& chance) { ActAtRandom(*forms, chance); });
}

TEST_F(ControlsTest, AnythingInAnyOrderOnATextTerminal) {
  // Takes the place of the fake forms, so this test works with made and leaves the fixture's
  // pointer alone.
  auto owned = std::make_unique<TextForms>(terminal->screen(), terminal->ring());
  TextForms& made = *owned;
  terminal->SetForms(std::move(owned));
  TryAnything([&](Chance& chance) {
    PressAtRandom(made, *terminal, chance);
    // Draws after each key, so that drawing is tried in the states between two statements too.
    terminal->screen().Refresh();
  });
}

}  // namespace
}  // namespace vlt
