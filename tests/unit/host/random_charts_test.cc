// Random statements on charts, and random actions of users. None may end the process or access
// freed objects. The window is a fake one. ./test long and ./test sanitize run many more
// statements.
#include <random>

#include "channels/program.h"
#include "controls/register.h"
#include "core/moved_values.h"
#include "host/terminal_channel.h"
#include "long_run.h"
#include "terminal/forms.h"
#include "terminal/view.h"

namespace vlt {
namespace {

// Draws nothing, yet measures text, so the code that lays out a chart gets usable sizes. Five
// letters at height 20 measure 5*(20/2+1)=55 by 20.
struct NoCanvas : Canvas {
  Size Measure(std::string_view text, const Font& font) override {
    // The upper limit comes before the cast, because a double beyond the range of int has no
    // defined conversion; the lower limit turns heights such as -1 into 1.
    const int height = std::max(static_cast<int>(std::min(font.height, 1e6)), 1);
    return {static_cast<int>(text.size()) * (height / 2 + 1), height};
  }
  void Text(Point, std::string_view, const TextLook&) override {}
  void Lines(std::span<const Point>, const Pen&) override {}
  void Shape(const Outline&, const Pen&, const Brush&) override {}
  void Image(const Picture&, Box, Box) override {}
  std::optional<Rgb> At(Point) const override { return std::nullopt; }
  void Clip(Box) override {}
};

// Gives the views below what they have in common. The id 7 is also the source of the events in
// RunSome, so the two must change together.
template <typename Interface>
struct FakeView : Interface {
  ui::Id id() const override { return 7; }
  void Place(Box) override {}
  void Change(const ui::ViewState&) override {}
  Picture Capture() override { return {}; }
};

struct FakePane : FakeView<ui::Pane> {
  Canvas& canvas() override { return canvas_; }
  void Scroll(Box, int, int) override {}
  void SetCaret(Box) override {}
  void SetPointer(ui::Pointer) override {}
  void Draw(ui::Part, Box, int) override {}
  void SetShadow(bool) override {}
  NoCanvas canvas_;
};

// Owns the pane that pane() refers to, so the reference lasts as long as the view.
struct FakeDrawn : FakeView<ui::DrawnView> {
  void SetFont(const Font&) override {}
  void SetColours(const ui::Colours&) override {}
  void SetTip(std::string_view) override {}
  void SetSpoken(std::string_view, std::string_view) override {}
  ui::Pane& pane() override { return pane_; }
  std::unique_ptr<ui::ControlMaker> MakerInside() override { return nullptr; }
  void SetCells(const ui::Cells*) override {}
  void CurrentChanged() override {}
  void TakeNoKeys() override {}
  FakePane pane_;
};

// Of the controls, a drawn view is the one that can be made; requests for the others get null.
struct FakeMaker : ui::ControlMaker {
  std::unique_ptr<ui::ButtonView> NewButton(Box) override { return nullptr; }
  std::unique_ptr<ui::FieldView> NewField(Box) override { return nullptr; }
  std::unique_ptr<ui::RowsView> NewRows(Box) override { return nullptr; }
  std::unique_ptr<ui::RowsView> NewDroppedRows(Box, int) override { return nullptr; }
  std::unique_ptr<ui::ScrollBarView> NewScrollBar(Box, bool) override { return nullptr; }
  std::unique_ptr<ui::DrawnView> NewDrawn(Box) override { return std::make_unique<FakeDrawn>(); }
};

struct FakeForms : Forms {
  std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow&) override {
    return std::make_unique<FakeMaker>();
  }
  // The chart at @(0,0,40,10) thereby covers 40*8=320 by 10*16=160 pixels.
  Size cell() const override { return {8, 16}; }
  void FocusText(TextWindow&) override {}
};

// Writes statements for chart 50 from one chain of random numbers with a fixed start, so runs of
// the same build repeat. SetProperties must come first and leave at least one name, because
// Property divides by their number.
class Author {
 public:
  void SetProperties(std::string_view properties) {
    properties_.clear();
    while (!properties.empty()) properties_.emplace_back(TakePart(properties, ","));
  }

  // The choices 8 to 11 fall to the default, so a third of the statements set a property, and LOAD
  // has two chances in twelve. Operands are picked without regard to what the statement can use.
  std::string Statement() {
    switch (Below(12)) {
      case 0:
        return "CHART 50,@(" + Number() + "," + Number() + "," + Number() + "," + Number() +
               "),FORMAT=" + Text() + ",OPT=" + Text();
      case 1:
      case 2:
        return "CHART LOAD 50," + Text();
      case 3:
        return "CHART WRITE 50," + Number() + "," + Number() + "," + (Below(2) ? Text() : Number());
      case 4:
        return "CHART FIND 50," + Number() + "," + Number() + "," + (Below(2) ? "X" : "X$");
      case 5: {
        constexpr const char* kVerbs[] = {"CLEAR",   "DELETE", "HIDE",  "SHOW",
                                          "DISABLE", "ENABLE", "REMOVE"};
        return std::string("CHART ") + kVerbs[Below(std::size(kVerbs))] + " 50";
      }
      case 6:
        return "CHART READ 50,X,X$";
      case 7:
        return Below(2) ? "X=C'" + Property() : "X$=C'" + Property() + "$";
      default:
        return Below(2) ? "C'" + Property() + "=" + Number() : "C'" + Property() + "$=" + Text();
    }
  }
  // The end must be above zero, as it divides.
  size_t Below(size_t end) { return random_() % end; }

 private:
  std::string Property() { return properties_[Below(properties_.size())]; }
  std::string Number() {
    // 1000000000 still fits into an int of 32 bits, while 1E99 doesn't.
    constexpr const char* kNumbers[] = {"0",  "1",          "2",    "3",     "5",    "-1",
                                        "-2", "-3",         "0.5",  "-1.25", "12.5", "100",
                                        "40", "1000000000", "1E99", "-1E99"};
    return kNumbers[Below(std::size(kNumbers))];
  }
  std::string Text() {
    // Data, kinds of charts, places, colours and fonts share one list, so a statement often gets a
    // text of the wrong sort.
    constexpr const char* kTexts[] = {"",
                                      "North=1,2,3|South=4,-5|",
                                      "1E308,-1E308,nan,inf|",
                                      "1,,3|=|a=b=4,5|",
                                      "0,0|0|",
                                      "||||||||",
                                      "2DCOLUMN",
                                      "2DBAR",
                                      "2DSTACK",
                                      "2DLINE",
                                      "2DAREA",
                                      "2DRIBBON",
                                      "2DSCATTER",
                                      "2DPIE",
                                      "3DCOLUMN",
                                      "3DBAR",
                                      "3DSTACK",
                                      "3DLINE",
                                      "3DAREA",
                                      "3DRIBBON",
                                      "3DSCATTER",
                                      "3DPIE",
                                      "Left",
                                      "Right",
                                      "Back",
                                      "Bottom",
                                      "TopLeft",
                                      "BottomRight",
                                      "AUTOMATIC",
                                      "1:2:3:4",
                                      "-9:99999999999:0:70",
                                      "DEFAULT",
                                      "RED",
                                      "RGB:1,2,3",
                                      "*SysFont",
                                      "Arial,20",
                                      "Arial,-1,B,45",
                                      "Tile",
                                      "A title that is much too long for its place",
                                      "Bh",
                                      "D"};
    // One text in twenty is the variable L$, which RunSome fills with 3000 numbers; it stands
    // without quotes so that it is read as a variable.
    if (Below(20) == 0) return "L$";
    return "\"" + std::string(kTexts[Below(std::size(kTexts))]) + "\"";
  }

  std::vector<std::string> properties_;
  std::mt19937 random_{4711};
};

// An interpreter keeps the lines that it has run, and becomes slower with their number.
void RunSome(Author& author) {
  constexpr int kRounds = 50, kStatements = 20;
  BasicProgram program;
  RegisterControls(program.in);
  std::unique_ptr<Terminal> terminal = Terminal::OpenWith(
      Terminal::Kind::kWindow, program.in.host->waitPoint(), 80, 25, std::make_unique<NullView>());
  auto owned = std::make_unique<FakeForms>();
  // Keeps a way to reach the forms after the terminal has taken them over; it holds as long as the
  // terminal keeps them.
  FakeForms& forms = *owned;
  terminal->SetForms(std::move(owned));
  SetTerminal(program.in, std::make_unique<TerminalChannel>(program.in, *terminal));
  ASSERT_EQ(program.Run("C=50; CHART 50,@(0,0,40,10)\nN$=C'*\nFOR I=1 TO 3000\n"
                        "L$=L$+STR(MOD(I*I,1999))+MID(\",,,,,|\",MOD(I,6)+1,1)\nNEXT I"),
            -1);
  author.SetProperties(program.Text("N"));
  for (int round = 0; round < kRounds; ++round) {
    // Every round starts with the statement that makes the chart, in case an earlier round has
    // removed it.
    std::string lines = "SETERR *PROCEED\nCHART 50,@(0,0,40,10)\n";
    for (int i = 0; i < kStatements; ++i) lines += author.Statement() + "\n";
    program.Run(lines + "END");
    terminal->Flush();
    // The spots reach beyond the chart's 320 by 160 pixels, so some clicks miss it.
    const int x = static_cast<int>(author.Below(400)), y = static_cast<int>(author.Below(200));
    for (ui::Event::Kind kind : {ui::Event::kPress, ui::Event::kRelease})
      forms.onEvent({.kind = kind, .source = 7, .code = ui::kLeftButton, .x = x, .y = y});
  }
}

TEST(RandomCharts, TakeWhateverComes) {
  Author author;
  // A call of RunSome makes 50*20=1000 statements, so this is 100000, 10000 or 2000. The author is
  // shared, and later programs therefore get other statements than the first.
  for (int rest = IsLongRun() ? 100 : kMovesValues ? 10 : 2; rest > 0; --rest) RunSome(author);
}

}  // namespace
}  // namespace vlt
