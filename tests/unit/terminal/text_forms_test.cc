// Controls on text terminals.
#include "terminal/text_forms.h"

#include <gtest/gtest.h>

#include "terminal/key_definitions.h"
#include "terminal/screen.h"

namespace vlt {

// Drives text-mode buttons, fields and row lists on an 80 by 25 character screen and compares the
// characters and attributes that end up there. A test makes a control through the shared maker,
// fills it and switches it on, then reads screen lines back after a refresh. Input goes in through
// the forms object, whose event callback records what the controls report. The tree of four rows
// supplies data to the list tests and must outlive the lists that point to it.
struct Names : ui::Rows {
  int Count() const override { return 4; }
  std::string Text(int row, int column) const override {
    constexpr const char* kNames[] = {"Trees", "Oak", "Beech", "Stones"};
    return column == 0 ? kNames[row] : std::to_string(row * 10);
  }
  bool IsSelected(int row) const override { return row == 1; }
  Branch BranchOf(int row) const override { return row == 0 ? kOpen : row == 3 ? kClosed : kLeaf; }
  bool IsTree() const override { return true; }
  int Depth(int row) const override { return row == 1 || row == 2; }
};

class TextFormsTest : public testing::Test {
 protected:
  TextFormsTest() {
    // Key events are recorded but answered with false, so a key the control doesn't use makes
    // TakeKey return false too.
    forms.onEvent = [this](const ui::Event& event) {
      events.push_back(event);
      return event.kind != ui::Event::kKey;
    };
  }
  // Trailing blanks are cut. On a blank line find_last_not_of gives npos, and npos + 1 wraps to 0,
  // so the result is empty.
  std::string Line(int line, int width = 20) {
    screen.Refresh();
    std::string text;
    for (int i = 0; i < width; ++i) text += screen.Row(line)[i].character;
    return text.substr(0, text.find_last_not_of(' ') + 1);
  }
  // Without focused the focus is kept as it was, not taken away; a test that wants it gone must
  // send kOff itself.
  void Show(ui::View& view, bool focused = false) {
    view.Change({.shown = ui::ViewState::kOn,
                 .focused = focused ? ui::ViewState::kOn : ui::ViewState::kKeep});
  }

  // Members are initialised in this order: forms needs screen and ring, and maker comes from
  // forms.
  Screen screen{80, 25};
  InputRing ring;
  TextForms forms{screen, ring};
  std::unique_ptr<ui::ControlMaker> maker = forms.MakerIn(screen.window());
  std::vector<ui::Event> events;
};

TEST_F(TextFormsTest, ButtonsShowTheirState) {
  struct Case {
    ui::ButtonFace face;
    const char* shown;
  };
  using Face = ui::ButtonFace;
  for (const Case& c :
       {Case{{.caption = "&Save"}, "  [ Save ]"},
        Case{{.kind = Face::kCheck, .mark = Face::kOn, .caption = "Paid"}, "[x] Paid"},
        Case{{.kind = Face::kCheck, .mark = Face::kHalf, .caption = "Paid"}, "[-] Paid"},
        Case{{.kind = Face::kRadio, .mark = Face::kOn, .caption = "One"}, "(*) One"}}) {
    // The button lives for one pass only, so the next case and the check after the loop start from
    // what its destruction leaves.
    std::unique_ptr<ui::ButtonView> button = maker->NewButton({0, 2, 12, 1});
    button->SetFace(c.face);
    Show(*button);
    EXPECT_EQ(Line(2), c.shown);
  }
  EXPECT_EQ(Line(2), "") << "a button that is gone left something behind";
}

TEST_F(TextFormsTest, AFieldIsEditedAndLeavesTheRestToTheProgram) {
  std::unique_ptr<ui::FieldView> field = maker->NewField({2, 1, 5, 1});
  field->SetText({"abcdefg", 7, 7});
  Show(*field, true);
  EXPECT_EQ(Line(1), "  defg") << "the end with the cursor is in view";
  for (std::string_view key : {"\b", "X"}) EXPECT_TRUE(forms.TakeKey(key));
  EXPECT_TRUE(forms.TakeKey(SpecialKey(0, kKeyHome)));
  EXPECT_TRUE(forms.TakeKey("Y"));
  EXPECT_TRUE(forms.TakeKey(SpecialKey(0, kKeyInsert)));
  EXPECT_TRUE(forms.TakeKey("Z"));
  // Backspace and X turn abcdefg into abcdefX, Y replaces the a, and Z is inserted after Y.
  EXPECT_EQ(field->Text().text, "YZbcdefX") << "letters give way until Insert is pressed";
  // The four changes of text are reported; Home and Insert raise no event.
  EXPECT_EQ(events.size(), 4u);
  EXPECT_FALSE(forms.TakeKey("\r"));
  EXPECT_FALSE(forms.TakeKey(SpecialKey(0, kKeyF1)));
  field->SetLook({.severalLines = true, .wraps = true});
  field->Place({2, 1, 10, 3});
  field->SetText({"aaaa bbbb cccc", 0, 0});
  EXPECT_EQ(Line(1) + Line(2) + Line(3), "  aaaa  bbbb  cccc");
}

TEST_F(TextFormsTest, WhatNobodyHasTypedIsPale) {
  struct TwoTyped : ui::TypingRule {
    bool Type(ui::FieldText&, std::string_view) const override { return false; }
    int TypedEnd(const ui::FieldText&) const override { return 2; }
  } rule;
  std::unique_ptr<ui::FieldView> field = maker->NewField({0, 1, 8, 1});
  field->SetRule(&rule);
  field->SetText({"15/00", 0, 0});
  Show(*field);
  EXPECT_EQ(Line(1), "15/00");
  for (int i = 0; i < 8; ++i)
    EXPECT_EQ(screen.Row(1)[i].attributes.Has(kDim), i >= 2 && i < 5) << i;
}

TEST_F(TextFormsTest, AFieldHasAnotherTextAtRestWhereThatHasRoom) {
  std::unique_ptr<ui::FieldView> field = maker->NewField({0, 1, 8, 1});
  field->SetText({"1234.50", 0, 0});
  // The list has one entry per position in the idle text, its end included, giving the matching
  // position in the real text. Both sides of the comma map to 1.
  field->SetIdleText("1,234.50", {0, 1, 1, 2, 3, 4, 5, 6, 7});
  Show(*field);
  EXPECT_EQ(Line(1), "1,234.50");
  Show(*field, true);
  EXPECT_EQ(Line(1), "1234.50");
  field->Change({.focused = ui::ViewState::kOff});
  field->Place({0, 1, 7, 1});
  EXPECT_EQ(Line(1), "1234.50");
}

TEST_F(TextFormsTest, RowsStandInColumnsAndBranches) {
  Names names;
  std::unique_ptr<ui::RowsView> rows = maker->NewRows({0, 0, 14, 4});
  rows->SetColumns({{"Name", 10}, {"No", 4, 1}}, true);
  rows->SetRows(&names);
  Show(*rows);
  EXPECT_EQ(Line(0), "Name        No");
  EXPECT_EQ(Line(1), "- Trees      0");
  EXPECT_EQ(Line(2), "    Oak     10");
  EXPECT_TRUE(screen.Row(2)[0].attributes.Has(kReverse));
  rows->SetCurrent(3);
  // The heading leaves three lines for four rows, so the list must scroll by one to show row 3.
  EXPECT_EQ(Line(3), "+ Stones    30");
  ring.mouse = {kLeftButton, 0, 3};
  // The length is given because the key starts with a zero byte; the place of the click is in
  // ring.mouse.
  EXPECT_TRUE(forms.TakeKey(std::string_view("\0\xFF\x01", 3)));
  ASSERT_EQ(events.size(), 1u);
  EXPECT_EQ(events[0].kind, ui::Event::kToggled);
  EXPECT_EQ(events[0].code, 3);
  rows->Place({0, 0, 14, 8});
  ring.mouse.line = 7;
  EXPECT_TRUE(forms.TakeKey(std::string_view("\0\xFF\x01", 3)));
  EXPECT_EQ(events.back().kind, ui::Event::kFocus) << "below the last row";
}

TEST_F(TextFormsTest, AProgramSetsTheirColours) {
  // The explicit length keeps the zero bytes, the first of which would otherwise end the text at
  // once.
  forms.looks = [] { return std::string_view("\0\1\2\0\3\4\1\0\0\2\5\6", 12); };
  Names names;
  std::unique_ptr<ui::RowsView> rows = maker->NewRows({0, 0, 14, 4});
  rows->SetRows(&names);
  auto looks = [&](int line) {
    screen.Refresh();
    return screen.Row(line)[0].attributes.word;
  };
  Show(*rows);
  EXPECT_EQ(looks(0), 0x020100u);
  EXPECT_EQ(looks(1), 0x060502u) << "the chosen one";
  Show(*rows, true);
  EXPECT_EQ(looks(2), 0x040300u) << "with the keyboard";
  rows->Change({.enabled = ui::ViewState::kOff});
  EXPECT_EQ(looks(0), 0x000701u) << "disabled, in the colours of the window";
}

TEST_F(TextFormsTest, NumbersStandBelowOneAnotherByTheirPoint) {
  struct : ui::Rows {
    int Count() const override { return 3; }
    std::string Text(int row, int column) const override {
      constexpr const char* kSums[] = {"7", "12.5", "1234.75"};
      return column == 1 ? kSums[row] : "x";
    }
  } sums;
  std::unique_ptr<ui::RowsView> rows = maker->NewRows({0, 0, 20, 3});
  rows->SetColumns({{"", 3}, {"", 6, 2}, {"", 4}, {"", 3}}, false);
  rows->SetRows(&sums);
  Show(*rows);
  // The second column covers cells 3 to 8 and whole digits end at 8, so the point falls on cell 9,
  // where the x of the next column overwrites it. In 12.5 the 5 survives at cell 10.
  EXPECT_EQ(Line(0), "x       7x   x");
  EXPECT_EQ(Line(1), "x      12x5  x") << "what follows leaves the decimals no room here";
  EXPECT_EQ(Line(2), "x    1234x75 x");
  constexpr int kRight = 1;
  rows->SetColumns({{"", 3}, {.width = 8, .align = kRight}}, false);
  // The last column stretches to the full width of 20; with keepsWidth it ends at 3 + 8 = 11.
  EXPECT_EQ(Line(1), "x               12.5");
  rows->SetColumns({{"", 3}, {.width = 8, .align = kRight, .keepsWidth = true}}, false);
  EXPECT_EQ(Line(1), "x      12.5");
}

}  // namespace vlt
