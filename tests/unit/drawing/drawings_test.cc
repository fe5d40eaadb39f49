// Drawings of programs as calls on a canvas, with cells of 8 by 16 points. Two units are therefore
// one point.
#include <gtest/gtest.h>

#include "base/bytes.h"
#include "base/error.h"
#include "drawing/drawing_list.h"
#include "drawing/line_canvas.h"
#include "drawing/palette.h"
#include "drawing/window_mnemonics.h"

namespace vlt {
namespace {

using namespace window_mnemonic;

// Builds the data of a drawing: numbers take two bytes, high byte first, and a text follows a byte
// with its length, so it can have at most 255 characters. The calls return the object and can be
// chained in the order of the fields.
struct Bytes : std::string {
  Bytes(std::initializer_list<int> numbers) {
    for (int n : numbers) AppendBig<int16_t>(*this, static_cast<int16_t>(n));
  }
  Bytes& Text(std::string_view text) {
    *this += static_cast<char>(text.size());
    append(text);
    return *this;
  }
  Bytes& Number(int n) {
    AppendBig<int16_t>(*this, static_cast<int16_t>(n));
    return *this;
  }
};

// Add reads a drawing from bytes and puts it on the list, and Picture draws the list on a canvas
// that records each call as a line of text. The tests therefore compare text, not pixels. Boxes
// returned by Add and Group tell which area has changed.
class Drawings : public testing::Test {
 protected:
  Box Add(uint8_t kind, std::string_view data) {
    std::optional<Drawing> drawing = ReadDrawing(kind, data, palette);
    // A drawing that has nothing to show isn't added, and no area changes.
    if (!drawing) return {};
    drawing->look.word = 0x70000;  // black on white
    return list.Add(*drawing);
  }
  Box Group(int operation, std::string_view name) {
    return list.ChangeGroup(
        std::string{static_cast<char>(operation), static_cast<char>(name.size())}.append(name));
  }
  std::string Picture() {
    // The empty region stands for the whole picture.
    list.Draw({});
    return canvas.Take();
  }
  // Returns only the calls of this drawing.
  std::string Picture(uint8_t kind, std::string_view data) {
    list.Clear();
    Add(kind, data);
    return Picture();
  }

  // The order of these members matters: the place points to the canvas and the palette, and the
  // list is built from the place.
  LineCanvas canvas;
  Palette palette;
  DrawingPlace place = {.canvas = &canvas, .palette = &palette};
  DrawingList list{place};
};

TEST_F(Drawings, StandWhereTheirUnitsSay) {
  // Halves are cut off, so 33 units end at point 16. The circle has a radius of 20 points; the 200
  // makes it 40 to each side and 10 up and down. A pie from 30 to 390 degrees is a full turn and
  // is drawn as an ellipse. A frame of 50 points has its far edges at 49.
  const struct {
    uint8_t kind;
    std::string data, lines;
  } kCases[] = {
      {kRectangle, Bytes({0, 0, 32, 32}), "rectangle 0,0 16x16 filled rgb 255,255,255\n"},
      {kLine, Bytes({-2, 0, 33, 32}), "line -1,0 16,16\n"},
      {kCircle, Bytes({100, 100, 40, 200}), "ellipse 10,40 80x20 filled rgb 255,255,255\n"},
      {kPie, Bytes({100, 100, 40, 0, 30, 390}), "ellipse 30,30 40x40 filled rgb 255,255,255\n"},
      {kArc, Bytes({100, 100, 40, 0, 0, 90}), "arc 30,30 40x40 from 0 to 90\n"},
      {kFrame, Bytes({0, 0, 100, 100, -1}),
       "line 0,49 49,49 49,0 rgb 192,192,192\nline 0,49 0,0 49,0 rgb 128,128,128\n"},
  };
  for (const auto& c : kCases) EXPECT_EQ(Picture(c.kind, c.data), c.lines);
}

TEST_F(Drawings, TextsStandAtAPointOrInABox) {
  // With R the text ends at its point: three letters of 8 points before 50 start at 26. In a box
  // of 100 points, "one two" needs 56 and starts at 22, half of the rest. Centred text that is
  // larger than its box starts before it, at -16 and -4, and is clipped. "&&" stands for one sign
  // and underlines nothing.
  const struct {
    std::string data, lines;
  } kCases[] = {
      {Bytes({16, 32, 0, 0}).Text("123.45").Text("#"), "text 8,16 123.45\n"},
      {Bytes({100, 0, 0, 0}).Text("abc").Text("R"), "text 26,0 abc\n"},
      {Bytes({0, 0, 200, 64}).Text("one two three").Text("CW"),
       "inside 0,0 100x32\ntext 22,0 one two\ntext 30,16 three\ninside all\n"},
      {Bytes({0, 0, 0, 0}).Text("E&xit && go").Text("&"),
       "text 0,0 E\ntext 8,0 x underlined\ntext 16,0 it & go\n"},
      {Bytes({0, 0, 0, 0}).Text("Exit").Text("&"), "text 0,0 Exit\n"},
      {Bytes({0, 0, 32, 16}).Text("abcdef").Text("CF"),
       "inside 0,0 16x8\ntext -16,-4 abcdef\ninside all\nrectangle -2,0 20x8 dashed\n"},
  };
  for (const auto& c : kCases) EXPECT_EQ(Picture(kText, c.data), c.lines);
}

TEST_F(Drawings, ToolsAreForWhatComesBehindThem) {
  Add(kPenByName, Bytes({2, 2}).Text("RED"));
  Add(kLine, Bytes({0, 0, 60, 0}));  // 30 points: dashes of 17 and 6
  Add(kBrushByName, Bytes({3}).Text("BLUE").Text("DARK BLUE"));
  Add(kPolygon, Bytes({0, 0, 20, 0, 20, 20}));
  Add(kBrush, Bytes({0, 0}));
  // The font has a name with size and style, then a number, a text and an angle. "_" underlines,
  // and -90 degrees is drawn as 270.
  Add(kFont, Bytes({}).Text("Arial,-10,I").Number(100).Text("_").Number(-90));
  Add(kText, Bytes({0, 0, 0, 0}).Text("up"));
  EXPECT_EQ(Picture(),
            "line 0,0 17,0 wide 2 rgb 255,0,0\nline 24,0 30,0 wide 2 rgb 255,0,0\n"
            "polygon 0,0 10,0 10,10 dashed wide 2 rgb 255,0,0 filled rgb 0,0,255 to rgb 0,0,128\n"
            "text 0,0 up in Arial turned 270 underlined\n");
}

TEST_F(Drawings, GroupsAreHiddenAndTakenAwayWithTheirPens) {
  Group(kSelectGroup, "Red");
  Add(kPen, Bytes({1, 1, 1}));
  // The line covers 11 by 1 points, and the box adds one point on each side.
  EXPECT_EQ(Add(kLine, Bytes({0, 0, 20, 0})), (Box{-1, -1, 13, 3}));
  Group(kSelectGroup, "other");
  Add(kLine, Bytes({0, 0, 40, 0}));
  Group(kSelectGroup, "RED");
  Add(kLine, Bytes({0, 0, 60, 0}));
  // "Red" and "RED" are one group, and its pen applies to its later lines but not to the other
  // group. Groups are drawn one after the other, so the line to 30 comes before the line to 20,
  // although it was added last.
  EXPECT_EQ(Picture(), "line 0,0 10,0 rgb 255,0,0\nline 0,0 30,0 rgb 255,0,0\nline 0,0 20,0\n");
  EXPECT_EQ(Group(kHideGroup, "red"), (Box{-1, -1, 33, 3}));
  EXPECT_EQ(Picture(), "line 0,0 20,0\n");
  Group(kShowGroup, "red");
  Group(kDeleteGroup, "other");
  EXPECT_EQ(Picture(), "line 0,0 10,0 rgb 255,0,0\nline 0,0 30,0 rgb 255,0,0\n");
  // Deleting a group that doesn't exist is allowed, but hiding it is an error.
  Group(kDeleteGroup, "none");
  EXPECT_THROW(Group(kHideGroup, "none"), ValueError);
}

// Coordinates in programs refer to the original cells, which were twice as high as wide.
TEST_F(Drawings, KeepToTheLinesOfTheTextWhateverItsLetters) {
  constexpr int kLineUnits = 32, kLines = 100;
  for (const Size cell : {Size{8, 16}, {8, 19}, {9, 20}, {11, 25}, {12, 29}}) {
    place.cellWidth = cell.width;
    // Heights are stretched by the ratio of the cell to one of 8 by 16: a cell of 9 by 20 gives
    // 160 / 144. All 100 lines are checked, because a rounding error in one line would add up
    // further down.
    place.stretch = 8.0 * cell.height / (16 * cell.width);
    for (int line = 0; line < kLines; ++line)
      EXPECT_EQ(place.Y(line * kLineUnits), line * cell.height);
    EXPECT_EQ(place.Down(kLineUnits), place.Across(kLineUnits));  // circles stay round
  }
}

TEST_F(Drawings, OnlyWhatReachesIntoTheRegionIsDrawn) {
  Add(kLine, Bytes({0, 0, 20, 0}));
  Add(kLine, Bytes({100, 100, 200, 200}));
  // The region starts at 48,48. The second line begins at 50,50 and reaches into it; the first
  // runs along the top edge and is left out.
  list.Draw({48, 48, 8, 16});
  EXPECT_EQ(canvas.Take(), "inside 48,48 8x16\nline 50,50 100,100\ninside all\n");
}

TEST_F(Drawings, WhatIsRenewedInPlaceTakesNoMoreRoom) {
  // This line is longer than the rectangles, so they don't cover it and it must stay.
  Add(kLine, Bytes({0, 0, 200, 0}));
  for (int second = 0; second < 3; ++second) {
    Add(kBrushByName, Bytes({1}).Text(second % 2 ? "YELLOW" : "WHITE"));
    Add(kRectangle, Bytes({0, 0, 140, 32}));
    Add(kPen, Bytes({1, 1, 1}));
    Add(kText, Bytes({0, 0, 0, 0}).Text("12:00:0" + std::to_string(second)));
  }
  // Only the last rectangle and text remain. The rectangle is red although its pen comes after it
  // in each round: it still has the pen of the round before.
  EXPECT_EQ(Picture(),
            "line 0,0 100,0\nrectangle 0,0 70x16 rgb 255,0,0 filled rgb 255,255,255\ntext 0,0 "
            "12:00:02\n");
  // A flood fill can be limited by lines that were drawn earlier.
  Add(kFlood, Bytes({300, 300}));
  // This rectangle covers the old text, but the flood between them may depend on it, so the text
  // has to stay in the list.
  Add(kRectangle, Bytes({0, 0, 140, 32}));
  const std::string all = Picture();
  EXPECT_NE(all.find("12:00:02"), all.npos);
}

TEST_F(Drawings, APictureTakesThePlaceOfOneWithTheSameCorners) {
  Drawing drawing = *ReadDrawing(kPicture, Bytes({0, 0, 40, 40}).Text("x").Number(6), palette);
  auto& picture = std::get<PictureDrawing>(drawing.what);
  // The pixels are 10 * 5. The place is 20 by 20 points, so the picture is doubled to 20 by 10 and
  // centred 5 points down.
  picture.picture = {10, 5, std::make_shared<std::vector<uint32_t>>(50)};
  list.Add(drawing);
  list.Add(drawing);
  EXPECT_EQ(Picture(), "picture 10x5 0,0 10x5 at 0,5 20x10\n");
  // A picture without pixels replaces the old one too: nothing is drawn, but the whole place is
  // reported as changed.
  picture = {.from = picture.from, .to = picture.to};
  EXPECT_EQ(list.Add(drawing), (Box{0, 0, 20, 20}));
  EXPECT_EQ(Picture(), "");
}

TEST_F(Drawings, AFloodEndsAtThePenAndAtTheEdges) {
  // Each character is one point. The flood starts at point 1,1 and is stopped by the pen in column
  // 2 and row 2, which leaves two rows of two points.
  canvas.picture = {"..#..", "..#..", "###..", "....."};
  EXPECT_EQ(Picture(kFlood, Bytes({2, 2})),
            "rectangle 0,0 2x1 no pen filled rgb 255,255,255\n"
            "rectangle 0,1 2x1 no pen filled rgb 255,255,255\n");
}

TEST_F(Drawings, BytesThatMakeNoSenseAreRefused) {
  // Missing or surplus fields, negative numbers, unknown colours and flags, and overlong font
  // texts must all throw.
  const std::pair<uint8_t, std::string> kCases[] = {
      {kRectangle, Bytes({0, 0, 32})},
      {kRectangle, Bytes({0, 0, 32, 32, -1})},
      {kLine, Bytes({0, 0, 32})},
      {kPen, Bytes({-1})},
      {kPenByName, Bytes({1, 1}).Text("PURPLE")},
      {kPicture, Bytes({10, 0, 0, 0}).Text("x")},
      {kPicture, Bytes({0, 0, 9, 9}).Text("x").Number(7)},
      {kText, Bytes({0, 0, 0, 0}).Text("x").Text("Q")},
      {kText, Bytes({0, 0, 0, 0}).Text("x").Text("R").Text("R")},
      {kFont, Bytes({}).Text(std::string(52, 'x'))},
      {kGroup, ""},
  };
  for (const auto& [kind, data] : kCases)
    EXPECT_THROW(ReadDrawing(kind, data, palette), ValueError) << int{kind};
  // An empty text is valid but gives no drawing, which differs from an error.
  EXPECT_FALSE(ReadDrawing(kText, Bytes({0, 0, 0, 0}).Text(""), palette));
}

}  // namespace
}  // namespace vlt
