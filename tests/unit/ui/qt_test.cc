// The Qt window system, on a platform without a display.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "ui/controls.h"

namespace vlt::ui {

// Loads the window library once per process and drives it only through its abstract interface.
// Tests draw on a canvas or play input, then check pixels, captured pictures or the events that
// come back. The fixture gives each test a new frame and pane, but all share one System. Tests
// that count events therefore show their views first and drain the queue with Take, so that only
// what they play afterwards is counted.
System& TheSystem() {
  // The lambda runs on the first call only. Just the pointer is static, so the System is not
  // destroyed at exit.
  static System* system = [] {
    // Qt chooses its platform when the application object is made, so this has to come before the
    // library is opened. The 1 replaces a value that the environment already has.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    // VLT_BUILD must name the directory that holds the library. RTLD_NOW resolves all functions at
    // once: a missing symbol shows up here and not in the middle of some test.
    void* library = dlopen((std::string(getenv("VLT_BUILD")) + "/libvltui.so").c_str(), RTLD_NOW);
    if (!library) ADD_FAILURE() << dlerror();
    auto open = reinterpret_cast<OpenSystem>(dlsym(library, kOpenSystemName));
    std::string reason;
    return open(&reason);
  }();
  return *system;
}

class QtTest : public testing::Test {
 protected:
  // Waits until there are no more events, and returns those of these kinds.
  std::vector<Event> Take(std::initializer_list<Event::Kind> kinds) {
    std::vector<Event> events;
    // Without events this makes three rounds. An event sets `idle` back to 0 and the loop then
    // raises it to 1, so two more quiet rounds must follow the last event. One empty round is not
    // enough, because handling one event can cause others a little later.
    for (int idle = 0; idle < 3; ++idle) {
      system.Sleep({}, 10);
      for (Event event; system.NextEvent(event);) {
        idle = 0;
        // Events of other kinds are removed from the queue and lost. Take({}) thus discards
        // everything, and kinds that a test wants to compare must be asked for in one call.
        if (std::find(kinds.begin(), kinds.end(), event.kind) != kinds.end())
          events.push_back(event);
      }
    }
    return events;
  }

  // The order of these members matters: the frame needs the system and the pane needs the frame.
  // They are destroyed in reverse, the pane before its frame.
  System& system = TheSystem();
  std::unique_ptr<Frame> frame =
      system.NewFrame({.title = "Orders", .place = {0, 0, 300, 200}}, nullptr);
  std::unique_ptr<Pane> pane = system.NewPane(*frame, {10, 20, 200, 100});
};

TEST_F(QtTest, ADrawingStandsWhereItWasPut) {
  Canvas& canvas = pane->canvas();
  canvas.Shape({.kind = Outline::kRectangle, .box = {0, 0, 200, 100}}, {Pen::kNone},
               {Brush::kSolid, {0, 0, 200}});
  // Only the outline is drawn. The box starts at 20,10 and is 30 by 20, so the line runs through x
  // = 20 and 49 and y = 10 and 29, inside the box. The pixel 21,11 keeps the blue of the first
  // shape.
  canvas.Shape({.kind = Outline::kRectangle, .box = {20, 10, 30, 20}}, {Pen::kSolid, {255, 0, 0}},
               {});
  for (Point edge : {Point{20, 10}, {49, 10}, {20, 29}, {49, 29}})
    EXPECT_EQ(canvas.At(edge), (Rgb{255, 0, 0}));
  for (Point outside : {Point{19, 9}, {50, 30}, {21, 11}})
    EXPECT_EQ(canvas.At(outside), (Rgb{0, 0, 200}));
  // Limits the next shape to the pixels 0 to 4 in both directions. It would reach 19 otherwise, so
  // 4,4 turns grey and 5,5 stays blue.
  canvas.Clip({0, 0, 5, 5});
  canvas.Shape({.kind = Outline::kRectangle, .box = {0, 0, 20, 20}}, {Pen::kNone},
               {Brush::kSolid, {9, 9, 9}});
  canvas.Clip({});
  EXPECT_EQ(canvas.At({4, 4}), (Rgb{9, 9, 9}));
  EXPECT_EQ(canvas.At({5, 5}), (Rgb{0, 0, 200}));
  Picture picture = pane->Capture();
  ASSERT_EQ(picture.width, 200);
  // Pixels are stored row by row with the opacity in the highest byte. Index 2020 is x = 20, y =
  // 10, the corner of the red outline.
  EXPECT_EQ((*picture.pixels)[20 + 10 * 200], 0xFFFF0000);
}

// Capturing a picture must not keep the window from showing what was drawn.
TEST_F(QtTest, TheWindowShowsWhatItsPictureHas) {
  frame->Change({.shown = ViewState::kOn});
  // Blue has no red part, so the first round captures the pane and the second one the whole frame.
  // The colours differ, so a screen that still shows the first round fails the second.
  for (const Rgb colour : {Rgb{0, 0, 200}, Rgb{200, 0, 0}}) {
    Take({});
    pane->canvas().Shape({.box = {0, 0, 200, 100}}, {Pen::kNone},
                         {.pattern = Brush::kSolid, .colour = colour});
    colour.red ? frame->Capture() : pane->Capture();
    // Gives the window time to paint itself before the screen is read.
    Take({});
    const Picture screen = system.CaptureScreen();
    ASSERT_GT(screen.width, 100);
    // The mask removes the opacity. Both colours have no green, so red and blue are enough for the
    // expected value, for example 0xC80000 in the second round.
    EXPECT_EQ((*screen.pixels)[static_cast<size_t>(50 * screen.width + 100)] & 0xFFFFFF,
              static_cast<uint32_t>(colour.red << 16 | colour.blue));
  }
}

TEST_F(QtTest, AStarIsFilledInItsMiddle) {
  // The lines of this star cross each other, and its middle is enclosed twice. Qt's default rule
  // for polygons, odd-even, would leave it empty.
  pane->canvas().Shape(
      {.kind = Outline::kPolygon, .points = {{50, 0}, {80, 90}, {0, 35}, {99, 35}, {20, 90}}}, {},
      {.pattern = Brush::kSolid, .colour = {0, 0, 200}});
  EXPECT_EQ(pane->canvas().At({50, 50}), (Rgb{0, 0, 200}));
}

TEST_F(QtTest, AFloodStaysInsideAThinLine) {
  constexpr Rgb kLine = {200, 0, 0}, kFlood = {0, 0, 200};
  Canvas& canvas = pane->canvas();
  canvas.Shape({.kind = Outline::kEllipse, .box = {10, 10, 60, 60}}, {.colour = kLine}, {});
  canvas.Flood({40, 40}, kLine, {.pattern = Brush::kSolid, .colour = kFlood});
  // The left edge of the ellipse is at x = 10, so the flood has to come close to the line. The
  // point 12,12 is in the corner of the box but outside the ellipse: it changes if the flood finds
  // a gap.
  EXPECT_EQ(canvas.At({14, 40}), kFlood);
  EXPECT_EQ(canvas.At({12, 12}), kWhite);
}

TEST_F(QtTest, CellsStandSideBySide) {
  Canvas& canvas = pane->canvas();
  TextLook look{.colour = {255, 255, 255}, .filled = true, .behind = {0, 0, 0}, .cellWidth = 9};
  // Measured with the default font, which `look` uses too. It serves as the height of a row below.
  int height = canvas.Measure("M", {}).height;
  canvas.Text({0, 0}, "AB", look);
  look.behind = {0, 99, 0};
  // Two cells of 9 take the columns 0 to 17, so the next cell starts at 18 and ends at 26. The
  // checks look at both sides of this border and at the last column.
  canvas.Text({18, 0}, " ", look);
  EXPECT_EQ(canvas.At({17, height - 1}), (Rgb{0, 0, 0}));
  EXPECT_EQ(canvas.At({19, height - 1}), (Rgb{0, 99, 0}));
  EXPECT_EQ(canvas.At({26, 0}), (Rgb{0, 99, 0}));

  // The same for cells below each other: nothing of the previous contents remains between the rows,
  // whichever is drawn first.
  for (int first = 0; first < 4; ++first) {
    // Each round has a green of its own, so a line left over from the round before is noticed.
    look.behind.green = static_cast<uint8_t>(100 + first);
    // Row `first` is drawn before the others and once more in its turn. With 2 the order is 2, 0,
    // 1, 2, 3, so neighbours are drawn from above and from below.
    for (int row : {first, 0, 1, 2, 3}) canvas.Text({0, row * height}, "    ", look);
    const Picture picture = pane->Capture();
    // A picture has `scale` pixels for each unit of the canvas. Rows 15 high at a scale of 1.25
    // would end at 75. Rounding down leaves out a last line that is only partly covered.
    const int end = static_cast<int>(4 * height * picture.scale);
    for (int y = 0; y < end; ++y)
      EXPECT_EQ((*picture.pixels)[static_cast<size_t>(y * picture.width + 9)] >> 8 & 0xFF,
                look.behind.green)
          << y;
  }
}

TEST_F(QtTest, LettersKeepTheirCellsWhereAFaceIsMissing) {
  const Font font{.face = "No such face", .inCells = true};
  // The face that replaces a missing one may be proportional, and there "i" and "W" differ widely
  // in width.
  EXPECT_EQ(pane->canvas().Measure("iiii", font).width, pane->canvas().Measure("WWWW", font).width);
}

TEST(QtScale, SoDoTheyWhereAPointIsNoWholePixel) {
  // The parent of the shell is this test program, so /proc/$PPID/exe starts the same binary again.
  // It needs a new process because Qt reads the scale at its start. The filter does not match this
  // test, which would otherwise start itself without end.
  EXPECT_EQ(std::system("QT_SCALE_FACTOR=1.25 /proc/$PPID/exe "
                        "--gtest_filter=*StandSideBySide:*StaysInside*"),
            0);
}

// Input after a key that the program handles is held back until the program has read that key.
TEST_F(QtTest, OneActionAtATime) {
  frame->Change({.shown = ViewState::kOn});
  pane->Change({.focused = ViewState::kOn});
  std::unique_ptr<Pane> second = system.NewPane(*frame, {10, 130, 200, 20});
  second->Change({.shown = ViewState::kOn});
  Take({});
  system.Play({.kind = Event::kText, .source = pane->id(), .text = "a"});
  system.Play({.kind = Event::kKey, .source = pane->id(), .code = kKeyTab});
  system.Play({.kind = Event::kText, .source = pane->id(), .text = "\x80"});  // €
  std::string typed;
  for (Event event; typed.size() < 3;) {
    system.Sleep({}, 100);
    ASSERT_TRUE(system.NextEvent(event));
    // The checks below still read `event`, so a call that finds nothing must leave it as it was.
    EXPECT_FALSE(system.NextEvent(event)) << "a second one came along";
    // The focus moves only now, when the program has read the Tab. The third character was played
    // for the first pane before that and still has to arrive at the second.
    if (event.kind == Event::kKey && event.code == kKeyTab)
      second->Change({.focused = ViewState::kOn});
    // `typed` does not contain the current event yet: a size of 2 means that "a" and the Tab have
    // been read.
    EXPECT_EQ(event.source, typed.size() == 2 ? second->id() : pane->id());
    typed += event.kind == Event::kKey ? "\t" : event.text;
  }
  EXPECT_EQ(typed, "a\t\x80");
}

TEST_F(QtTest, KnowsTheBreakKey) {
  frame->Change({.shown = ViewState::kOn});
  pane->Change({.focused = ViewState::kOn});
  Take({});
  system.Play(
      {.kind = Event::kKey, .source = pane->id(), .code = kKeyBreak, .modifiers = kControl});
  // Only key events are collected, and exactly one has to come although Control is held as well.
  const std::vector<Event> events = Take({Event::kKey});
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].code, kKeyBreak);
}

TEST_F(QtTest, TellsOfTheMouse) {
  frame->Change({.shown = ViewState::kOn});
  Take({});
  system.Play({.kind = Event::kPress, .source = pane->id(), .code = kLeftButton, .x = 7, .y = 8});
  // Released at another x than pressed, to see that each event has its own position.
  system.Play({.kind = Event::kRelease, .source = pane->id(), .code = kLeftButton, .x = 9, .y = 8});
  std::vector<Event> events = Take({Event::kPress, Event::kRelease});
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[0].source, pane->id());
  EXPECT_EQ(events[0].kind, Event::kPress);
  EXPECT_EQ(events[0].x, 7);
  EXPECT_EQ(events[1].x, 9);
}

TEST_F(QtTest, MenusAndBoxesAnswer) {
  frame->Change({.shown = ViewState::kOn});
  Take({});
  Id menu =
      system.Open({{.code = 5, .text = "&Open"}, {.code = 6, .text = "&Close"}}, *pane, {0, 0});
  // The letter marked by & chooses an item, here "&Close", and the event brings that item's code.
  system.Play({.kind = Event::kKey, .source = menu, .code = 'C'});
  std::vector<Event> events = Take({Event::kChosen});
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].source, menu);
  EXPECT_EQ(events[0].code, 6);
  menu = system.Open({{.code = 5, .text = "&Open"}}, *pane, {0, 0});
  // A menu that is left without a choice answers too, with code 0.
  system.Play({.kind = Event::kKey, .source = menu, .code = kKeyEscape});
  events = Take({Event::kChosen});
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].code, 0);
  Id box =
      system.Ask(Question{.text = "Go?", .buttons = {"&Yes", "&No"}, .preferred = 2, .atEscape = 2},
                 frame->id());
  // Buttons are counted from 1, so Enter gives the preferred "&No" as 2.
  system.Play({.kind = Event::kKey, .source = box, .code = kKeyEnter});
  events = Take({Event::kAnswered});
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].code, 2);
}

// A form that refreshes itself may call MENU_BAR DISABLE every second.
TEST_F(QtTest, AMenuStaysOpenWhileItsItemsAreDisabled) {
  Menu menu{
      {.text = "&File", .items = {{.code = 5, .text = "&Open"}, {.code = 6, .text = "&Close"}}}};
  frame->SetMenuBar(menu);
  frame->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
  Take({});
  const auto choose = [&](char letter) {
    system.Play({.kind = Event::kKey, .source = frame->id(), .code = 'F', .modifiers = kAlt});
    Take({});
    // Changes "&Open" while the menu is open. The first call leaves it changed while "&Close" is
    // chosen; the second call restores it, so that it can be chosen itself.
    menu[0].items[0].enabled = !menu[0].items[0].enabled;
    frame->SetMenuBar(menu);
    system.Play({.kind = Event::kKey, .source = frame->id(), .code = letter});
    const std::vector<Event> events = Take({Event::kChosen});
    // No event at all, as when the new menu bar has closed the menu, counts as 0.
    return events.empty() ? 0 : events[0].code;
  };
  EXPECT_EQ(choose('C'), 6);
  EXPECT_EQ(choose('O'), 5);
}

TEST_F(QtTest, ADestroyedViewSaysNothingMore) {
  frame->Change({.shown = ViewState::kOn});
  Take({});
  system.Play({.kind = Event::kText, .source = pane->id(), .text = "abc"});
  // Lets the letters come in without reading them. They may be waiting already when the pane is
  // destroyed, and must not be delivered afterwards.
  system.Sleep({}, 10);
  pane.reset();
  EXPECT_TRUE(Take({Event::kText, Event::kKey}).empty());
}

TEST_F(QtTest, SleepsForDescriptorsToo) {
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  Watched watched[] = {{ends[0], true}, {ends[1], false}};
  Take({});
  // Leaves out the writing end, because an empty pipe can be written to at once. Nothing can be
  // read yet, so this wait ends without a ready descriptor.
  system.Sleep(std::span(watched).first(1), 20);
  EXPECT_FALSE(watched[0].ready);
  ASSERT_EQ(write(ends[1], "x", 1), 1);
  system.Sleep(watched, 1000);
  EXPECT_TRUE(watched[0].ready || watched[1].ready);
  close(ends[0]);
  close(ends[1]);
}

struct Capitals : TypingRule {  // at most three letters
  // Puts the typed letters after the text before `from`; what follows that position is dropped.
  // Clearing bit 32 makes capitals of ASCII letters: "x" (0x78) becomes "X" (0x58).
  bool Type(FieldText& field, std::string_view typed) const override {
    std::string text = field.text.substr(0, static_cast<size_t>(field.from));
    for (char c : typed) text += static_cast<char>(c & ~32);
    field.from = field.to = static_cast<int>(text.size());
    // A refusal leaves the text alone, but `from` and `to` have moved already. After "abX", a "y"
    // gives 4 letters: the result is false, the text is still "abX" and the position is 4.
    if (text.size() > 3) return false;
    field.text = text;
    return true;
  }
};

TEST_F(QtTest, AFieldTakesWhatItsRuleAllows) {
  std::unique_ptr<ControlMaker> maker = system.NewMaker(*pane);
  std::unique_ptr<FieldView> field = maker->NewField({0, 0, 100, 20});
  Capitals rule;
  field->SetRule(&rule);
  field->SetText({"ab", 2, 2});
  frame->Change({.shown = ViewState::kOn});
  field->Change({.shown = ViewState::kOn, .focused = ViewState::kOn});
  EXPECT_TRUE(Take({Event::kEdited}).empty()) << "the program's own change was reported";
  // The rule has to be asked for each letter: "x" fits and "y" does not. Asked for "xy" at once it
  // would refuse both. The refused letter causes no event, so one kEdited comes before the Tab.
  system.Play({.kind = Event::kText, .source = field->id(), .text = "xy"});
  system.Play({.kind = Event::kKey, .source = field->id(), .code = kKeyTab});
  std::vector<Event> events = Take({Event::kEdited, Event::kKey});
  ASSERT_EQ(events.size(), 2u);
  EXPECT_EQ(events[1].code, kKeyTab);
  EXPECT_EQ(field->Text().text, "abX");
}

// Texts are made on request, so that a long list costs no memory. Row 0 is the only one with a
// branch to open.
struct Numbers : Rows {
  int Count() const override { return 100000; }
  std::string Text(int row, int) const override { return std::to_string(row); }
  bool IsSelected(int row) const override { return row == 2; }
  bool IsTree() const override { return true; }
  Branch BranchOf(int row) const override { return row == 0 ? kClosed : kLeaf; }
};

TEST_F(QtTest, RowsTellWhichOneWasMeant) {
  std::unique_ptr<ControlMaker> maker = system.NewMaker(*pane);
  std::unique_ptr<RowsView> list = maker->NewRows({0, 0, 150, 90});
  Numbers numbers;
  list->SetRows(&numbers);
  frame->Change({.shown = ViewState::kOn});
  list->Change({.shown = ViewState::kOn});
  // Only a few rows fit into a height of 90, so the first visible one must be close to 5000.
  list->SetCurrent(5000);
  EXPECT_GT(list->FirstVisible(), 4900);
  // Scrolls back, since the clicks below count on row 0 being at the top.
  list->SetCurrent(0);
  Take({});
  Picture picture = list->Capture();
  EXPECT_EQ(picture.width, 153);  // its frame is included, as far as the window extends
  auto click = [&](int x, int y) {
    system.Play({.kind = Event::kPress, .source = list->id(), .code = kLeftButton, .x = x, .y = y});
    return Take({Event::kPicked, Event::kToggled});
  };
  std::vector<Event> events = click(60, 45);
  ASSERT_EQ(events.size(), 1u);
  // The exact row depends on the height of the font; it only has to be below row 0.
  EXPECT_GE(events[0].code, 1);
  // Hits the mark in front of row 0. That opens the branch and must not pick the row as well,
  // hence the single event.
  events = click(10, 6);
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].kind, Event::kToggled);
}

TEST_F(QtTest, AButtonIsPressed) {
  std::unique_ptr<ControlMaker> maker = system.NewMaker(*pane);
  std::unique_ptr<ButtonView> button = maker->NewButton({0, 0, 80, 24});
  button->SetFace({.kind = ButtonFace::kCheck, .mark = ButtonFace::kHalf, .caption = "&Paid"});
  frame->Change({.shown = ViewState::kOn});
  button->Change({.shown = ViewState::kOn});
  Take({});
  // A press and a release together make one kPressed.
  for (Event::Kind kind : {Event::kPress, Event::kRelease})
    system.Play({.kind = kind, .source = button->id(), .code = kLeftButton, .x = 5, .y = 12});
  EXPECT_EQ(Take({Event::kPressed}).size(), 1u);
}

}  // namespace vlt::ui
