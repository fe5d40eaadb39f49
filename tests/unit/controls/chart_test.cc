// Layout of charts, without a display. Letters are half as wide as high.
#include <gtest/gtest.h>

#include "controls/kinds/chart/scene.h"
#include "drawing/line_canvas.h"
#include "drawing/shown_colours.h"

namespace vlt::gui {
namespace {

// A '|' ends a set, a comma parts its points, and a set may begin with its name:
// "North=12,18|South=7,11|" gives the sets North and South with two points each.
Chart MakeChart(std::string_view kind, std::string_view data) {
  Chart chart;
  chart.SetKind(kind);
  char end = '|';
  chart.Load(data, ',', end);
  return chart;
}

// A chart whose box and axis were set by the program.
Chart MakeSetChart(std::string_view kind, std::string_view data) {
  // With the low end set to 0 the scale is no longer rounded: for the value 22 the axis ends at 22
  // and counts 0, 4.4, 8.8 and so on. The box of such a chart is a square in a sheet of 400 by
  // 300, while one from MakeChart spreads over the sheet.
  Chart chart = MakeChart(kind, data);
  chart.fillsMargins = false;
  chart.wishedLow = 0;
  return chart;
}

// The font height is fixed because the size of the texts decides how much room is left for the
// shapes. Tests that need a ground or wall colour pass a whole Sheet to the other LayOut instead.
Scene LayOut(const Chart& chart, Size size = {400, 300}) {
  LineCanvas canvas;
  return LayOut(chart, {.size = size, .font = {.height = 13}}, canvas);
}

// Keeps the order of the labels, which the tests rely on: for columns and lines the numbers of the
// value axis come first, from the bottom up, then the names of the points. For bars the names come
// first.
std::vector<std::string> TextsOf(const Scene& scene) {
  std::vector<std::string> texts;
  for (const Label& label : scene.labels) texts.push_back(label.text);
  return texts;
}

// Marks of set 0 belong to the background and are dropped. The others keep their order, so in a
// chart with a single set boxes[1] is the second column.
std::vector<Box> BoxesOf(const Scene& scene) {
  std::vector<Box> boxes;
  for (const Mark& mark : scene.marks)
    if (mark.set) boxes.push_back(mark.outline.box);
  return boxes;
}

// Asks SetAt which set is hit at chosen points; y grows downwards. For "10|5|" the point (240,
// 200) lies in the column of set 2, but (240, 100) is above it and hits the background, as 5
// reaches only half as high as 10. In the stack "3|-2|4|" the sets 1 and 3 are piled upwards from
// zero, and the negative set 2 hangs below it.
TEST(Chart, EachSetHasItsPlace) {
  struct Case {
    const char *kind, *data;
    Size size;
    std::vector<std::pair<Point, int>> sets;  // 0: the background
  };
  // The type of the list must be written out, since a range-for can't deduce it from nested
  // braces.
  for (const Case& c : std::initializer_list<Case>{
           {"2DCOLUMN",
            "10|5|",
            {400, 300},
            {{{200, 100}, 1}, {{200, 200}, 1}, {{240, 200}, 2}, {{240, 100}, 0}, {{120, 100}, 0}}},
           {"2DPIE",
            "30|10|",
            {400, 300},
            {{{270, 100}, 1}, {{170, 100}, 1}, {{170, 200}, 1}, {{270, 200}, 2}}},
           {"2DSTACK", "3|-2|4|", {400, 300}, {{{220, 100}, 3}, {{220, 190}, 1}, {{220, 250}, 2}}},
           // An invisible slice does not fill the pie.
           {"2DPIE",
            "1000|1000|3|",
            {150, 150},
            {{{82, 50}, 1}, {{60, 60}, 1}, {{82, 100}, 2}, {{60, 90}, 2}}},
           // A line with a single value is a dot.
           {"2DLINE", "12|7|", {400, 300}, {{{220, 30}, 1}, {{220, 130}, 2}, {{220, 80}, 0}}},
           // Clicks up to three points away from a line hit it.
           {"2DLINE", "5,5|0,0|", {400, 300}, {{{220, 30}, 1}, {{220, 33}, 1}, {{220, 36}, 0}}},
       }) {
    // The points above are exact places in the sheet, so they hold only for the box that
    // MakeSetChart gives. With MakeChart they would shift with the room that the texts take.
    const Scene scene = LayOut(MakeSetChart(c.kind, c.data), c.size);
    for (const auto& [place, set] : c.sets)
      EXPECT_EQ(SetAt(scene, place), set) << c.kind << ' ' << place.x << ',' << place.y;
  }
}

// Mark 0 is the back wall and mark 2 the floor. The front edge of the floor and the upper edge of
// the wall are both 165 wide and fall to the right by nearly the same height, 237 to 270 and 30 to
// 62; the difference of one comes from whole numbers.
TEST(Chart, IsSeenFromAbove) {
  const Scene scene = LayOut(MakeSetChart("3DCOLUMN", "1|"));
  const std::vector<Point>& back = scene.marks[0].outline.points;
  const std::vector<Point>& bottom = scene.marks[2].outline.points;
  EXPECT_EQ(bottom[0], (Point{113, 237}));
  EXPECT_EQ(bottom[1], (Point{278, 270}));
  EXPECT_EQ(back[3], (Point{161, 30}));
  EXPECT_EQ(back[2], (Point{326, 62}));
}

TEST(Chart, AxesWithASetEndHaveTenSteps) {
  using Texts = std::vector<std::string>;
  EXPECT_EQ(TextsOf(LayOut(MakeSetChart("2DCOLUMN", "100|"))),
            (Texts{"0", "20", "40", "60", "80", "100", "1"}));
  EXPECT_EQ(TextsOf(LayOut(MakeSetChart("2DCOLUMN", "22|"))),
            (Texts{"0", "4.4", "8.8", "13.2", "17.6", "22", "1"}));
  EXPECT_EQ(TextsOf(LayOut(MakeSetChart("2DLINE", "5000000|")))[5], "5000000");
  // The steps are 249999.9 wide, so the third number stands at 999999.6. It is shown rounded,
  // without decimals and without an exponent.
  EXPECT_EQ(TextsOf(LayOut(MakeSetChart("2DLINE", "2499999|")))[2], "1000000");
  EXPECT_EQ(TextsOf(LayOut(MakeSetChart("2DCOLUMN", "2000000000000003|"))),
            (Texts{"0", "4e+14", "8e+14", "1.2e+15", "1.6e+15", "2e+15", "1"}));
}

// Numbers on the axis as a person would choose them.
TEST(Chart, AxesHaveRoundNumbers) {
  struct Case {
    const char *kind, *data;
    std::vector<std::string> numbers;
  };
  // Columns count from 0 even if their smallest value is 26120, and a stack is scaled by its sum:
  // 12 and 7 make 19, so the numbers go up to 20. The last two rows try the limits of a double:
  // 1e-310 is below the smallest normal one, and so is the step of 2e-311.
  for (const Case& c : std::initializer_list<Case>{
           {"2DCOLUMN", "26120,28430,31900,40162|", {"0", "10000", "20000", "30000", "40000"}},
           {"2DCOLUMN", "12417|", {"0", "2000", "4000", "6000", "8000", "10000", "12000", "14000"}},
           {"2DLINE", "-1475,3020|", {"-1000", "0", "1000", "2000", "3000"}},
           {"2DLINE", "0.00044|", {"0.0000", "0.0001", "0.0002", "0.0003", "0.0004"}},
           {"2DLINE", "-3,-7.5|", {"-8", "-7", "-6", "-5", "-4", "-3", "-2", "-1", "0"}},
           {"2DSTACK", "12|7|", {"0", "2", "4", "6", "8", "10", "12", "14", "16", "18", "20"}},
           {"2DCOLUMN", "0,0,0|", {"0", "2", "4", "6", "8", "10"}},
           {"2DLINE", "0.3|", {"0.00", "0.05", "0.10", "0.15", "0.20", "0.25", "0.30"}},
           {"2DLINE", "3e15|", {"0", "5e+14", "1e+15", "1.5e+15", "2e+15", "2.5e+15", "3e+15"}},
           {"2DLINE",
            "0.0000000000004|",
            {"0", "5e-14", "1e-13", "1.5e-13", "2e-13", "2.5e-13", "3e-13", "3.5e-13", "4e-13"}},
           {"2DLINE", "1e300|", {"0", "2e+299", "4e+299", "6e+299", "8e+299", "1e+300"}},
           {"2DLINE", "1e-310|", {"0", "2e-311", "4e-311", "6e-311", "8e-311", "1e-310"}},
       }) {
    std::vector<std::string> texts = TextsOf(LayOut(MakeChart(c.kind, c.data), {800, 600}));
    // Cuts off the names of points and sets that follow the numbers. Without the minimum, a list
    // that is too short would be filled up with empty texts.
    texts.resize(std::min(texts.size(), c.numbers.size()));
    EXPECT_EQ(texts, c.numbers) << c.data;
  }
}

// The corners run from the lower left to the lower right and then to the upper right. Reading a
// box from them works only for the upright wall of a 2D chart, as the wall of a 3D chart is
// slanted.
Box BackOf(const Scene& scene) {
  const std::vector<Point>& corners = scene.marks[0].outline.points;
  return {corners[0].x, corners[2].y, corners[1].x - corners[0].x, corners[0].y - corners[2].y};
}

TEST(Chart, FillsItsPlace) {
  Chart chart = MakeChart("2DCOLUMN", "North=12,18|South=7,11|");
  chart.texts[ChartText::kAcross].text = "Quarter";
  chart.texts[ChartText::kUp].text = "Tons";
  std::vector<int> ticks;
  // Whatever the shape of the sheet, the texts around the box may take at most 150 of its width
  // and 80 of its height. At 400 by 300 the box must be at least 250 by 220.
  for (const Size size : {Size{400, 300}, {900, 300}, {300, 700}}) {
    const Scene scene = LayOut(chart, size);
    const Box back = BackOf(scene);
    EXPECT_GE(back.width, size.width - 150);
    EXPECT_GE(back.height, size.height - 80);
    const auto placeOf = [&](const char* text) {
      return std::ranges::find(scene.labels, text, &Label::text)->box;
    };
    const Box across = placeOf("Quarter"), up = placeOf("Tons");
    // The titles of the axes are centred on the box, not on the sheet. Halving whole numbers can
    // shift a middle by one.
    EXPECT_NEAR(across.x + across.width / 2, back.x + back.width / 2, 1);
    EXPECT_NEAR(up.y + up.height / 2, back.y + back.height / 2, 1);
    const std::vector<Point>& tick = scene.marks[1].outline.points;
    ticks.push_back(std::abs(tick[1].x - tick[0].x));
  }
  // The marks on the axis keep their length in all three sheets instead of growing with them.
  EXPECT_EQ(ticks, std::vector<int>(3, ticks[0]));

  // In a wide sheet the height limits the pie: it stays round and still uses at least 260 of 300.
  const Box pie = BoxesOf(LayOut(MakeChart("2DPIE", "12|7|"), {900, 300}))[0];
  EXPECT_NEAR(pie.width, pie.height, 1);
  EXPECT_GE(pie.height, 260);

  // Parts that a program has placed stay in their places.
  const Chart before = MakeSetChart("2DCOLUMN", "North=12,18|South=7,11|");
  const Box square = BackOf(LayOut(before));
  EXPECT_EQ(square.width, square.height);
  // Each of these charts starts as one that would fill its sheet, and gets a single setting: a
  // margin, a proportion, a place for the title or a wallpaper. Any one of them is enough to bring
  // back the square box and the end of the axis that MakeSetChart gives.
  Chart changed[4];
  for (Chart& each : changed) each = MakeChart("2DCOLUMN", "North=12,18|South=7,11|");
  changed[0].SetMargin(&Margins::right, 30);
  changed[1].SetProportion(&Proportions::height, 100);
  changed[2].texts[ChartText::kTitle].place = {{50, 25}};
  changed[3].wallpaper = {
      .width = 1, .height = 1, .pixels = std::make_shared<std::vector<uint32_t>>(1)};
  for (const Chart& each : changed) {
    // The difference of the pointers is the index of the chart, which tells in a failure which
    // setting was ignored.
    EXPECT_EQ(BackOf(LayOut(each)), square) << &each - changed;
    EXPECT_EQ(each.Values().high, before.Values().high);
  }
}

TEST(Chart, ColumnsBeginWhereTheAxisDoes) {
  Chart chart = MakeChart("2DCOLUMN", "60,90|");
  chart.wishedLow = 50;
  std::vector<Box> boxes = BoxesOf(LayOut(chart));
  // Above a low end of 50 the values 60 and 90 are 10 and 40 high, which is 1 to 4. The tolerance
  // is wide because multiplying by four also multiplies the rounding of the first height.
  EXPECT_NEAR(boxes[0].height * 4, boxes[1].height, 8);
  boxes = BoxesOf(LayOut(MakeChart("2DCOLUMN", "0.0004,0.0009|")));
  // Here no low end is set and the columns begin at 0, so the heights are as 4 to 9. Multiplying
  // crosswise avoids a division of whole numbers.
  EXPECT_NEAR(boxes[0].height * 9, boxes[1].height * 4, 9);
}

// Returns only the texts along the axes.
std::vector<std::string> AxisTexts(const Chart& chart, Size size) {
  std::vector<std::string> texts;
  for (const Label& label : LayOut(chart, size).labels)
    if (!label.square) texts.push_back(label.text);
  return texts;
}

// When names don't fit, the ones that remain must follow a pattern: every second month, not
// whichever has room. Empty names take no part in this, so the months are thinned out in the same
// way whether they belong to 12 points or to 12 of 365.
TEST(Chart, WhatIsLeftOutAlongAnAxisIsRegular) {
  using Texts = std::vector<std::string>;
  const Texts months = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                        "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const Texts firms = {"Miller & Sons Wholesale", "Baker Ottinger", "Smith Engineering Ltd",
                       "Lefevre Brothers", "Peter Hansen"};
  std::string weeks, days;
  Texts years(104), firstDays(365);
  for (int i = 0; i < 104; ++i) weeks += "1,";
  for (int i = 0; i < 365; ++i) days += "1,";
  years[0] = "2025", years[52] = "2026";
  // Spreads the month names over the days at about the places where months begin: 0, 30, 61, 91
  // and so on up to 335. The other days keep an empty name.
  for (size_t i = 0; i < 12; ++i) firstDays[i * 30 + i / 2] = months[i];
  // The charts that use this have 1 as their highest value, so the ten steps of the set axis are
  // 0.1 wide and every second one has a number.
  auto below = [](const Texts& names) {  // the texts of the value axis come first
    Texts texts = {"0", "0.2", "0.4", "0.6", "0.8", "1"};
    texts.insert(texts.end(), names.begin(), names.end());
    return texts;
  };
  struct Case {
    const char* kind;
    std::string data;
    Texts names;
    Size size;
    Texts shown;
  };
  // The byte 0x85 marks the place where a name was cut. For "22,-4|" the axis spans 26, so a step
  // is 2.6, and the steps are counted from 0: every second one gives 5.2, 10.4, 15.6 and 20.8, but
  // 20.8 makes way for the 22 at the end.
  for (const Case& c : std::initializer_list<Case>{
           {"2DCOLUMN",
            "1,1,1,1,1,1,1,1,1,1,1,1|",
            months,
            {640, 380},
            below({"Jan", "Mar", "May", "Jul", "Sep", "Nov"})},
           // Names alternate between two rows. Those of the second row come last in this list.
           {"2DCOLUMN",
            "1,1,1,1,1|",
            firms,
            {640, 380},
            below({"Miller & Sons\x85", "Smith Enginee\x85", "Peter Hansen", "Baker Ottinger",
                   "Lefevre Broth\x85"})},
           // Only a few of many points have names.
           {"2DLINE", weeks, years, {640, 380}, below({"2025", "2026"})},
           {"2DLINE",
            days,
            firstDays,
            {640, 380},
            below({"Jan", "Mar", "May", "Jul", "Sep", "Nov"})},
           // The end of the axis has its number, and its neighbour doesn't. The others stay round.
           {"2DCOLUMN",
            "22,-4|",
            {},
            {300, 190},
            {"-4", "0", "5.2", "10.4", "15.6", "22", "1", "2"}},
           {"2DBAR", "412000|", {}, {300, 190}, {"1", "0", "206000", "412000"}},
           {"2DCOLUMN", "0,0|", {}, {640, 380}, {"0", "1", "2"}},
       }) {
    Chart chart = MakeSetChart(c.kind, c.data);
    // Without names the points are numbered, which gives the "1" and "2" in the expected texts.
    chart.SetPointTexts(c.names);
    EXPECT_EQ(AxisTexts(chart, c.size), c.shown) << c.kind << ' ' << c.data;
  }
}

// A single zero would not show the scale of the axis.
TEST(Chart, ASmallAxisHasTwoNumbers) {
  const Chart chart = MakeChart("2DBAR", "Sales=41230,35100|");
  for (int width = 100; width <= 200; width += 10) {
    const std::vector<std::string> texts = TextsOf(LayOut(chart, {width, 160}));
    // Counts the numbers of the axis by their last digit, as round numbers up to 41230 end with 0,
    // while "Sales" and the point numbers 1 and 2 don't.
    EXPECT_GE(std::ranges::count_if(texts, [](auto& text) { return text.ends_with('0'); }), 2)
        << width;
  }
}

// Post is 3 of 272 in all, so its part is only about three points high in a sheet of 300, far less
// than a line of text. Its text must still be there, and in the order of the parts.
TEST(Chart, ThinPartsOfAStackHaveTheirTexts) {
  Chart chart = MakeChart("2DSTACK", "230|6|3|33|");
  const std::vector<std::string> texts = {"Wages", "Rent", "Post", "Cars"};
  for (int i = 0; i < 4; ++i) chart.SetStackText(i + 1, texts[static_cast<size_t>(i)]);
  // Starts below the sheet, which is 300 high, so that the first text always passes. Each further
  // text must then end at or above the top of the one before it.
  int bottom = 400;
  for (const std::string& text : texts) {
    const Scene scene = LayOut(chart);
    const auto label = std::ranges::find(scene.labels, text, &Label::text);
    ASSERT_NE(label, scene.labels.end()) << text;
    EXPECT_LE(label->box.bottom(), bottom) << text;
    bottom = label->box.y;
  }
}

// For any number of columns, and whether a name is a blank or empty.
TEST(Chart, NamesStandBelowTheMiddleOfTheirColumns) {
  // Lays out the same chart with both modes and with both kinds of missing name, and collects the
  // boxes of all columns and texts. These must be equal for all four, so a blank name may neither
  // add a label nor move anything.
  for (const char* kind : {"2DCOLUMN", "2DBAR", "2DSTACK"}) {
    for (const int width : {630, 200}) {  // here the names alternate between two rows
      std::vector<std::vector<Box>> places;
      for (const int mode : {2, 3}) {
        for (const char* third : {"", " "}) {
          Chart chart = MakeChart(kind, "12,18,9,22|");
          chart.indexMode = mode;
          chart.SetPointTexts({"Spring", "Summer", third, "Winter"});
          const Scene scene = LayOut(chart, {width, 340});
          // The reference is used only within this round, because the next emplace_back may move
          // the elements of places.
          std::vector<Box>& boxes = places.emplace_back(BoxesOf(scene));
          const Box summer = std::ranges::find(scene.labels, "Summer", &Label::text)->box;
          // Bars lie on their side with their names next to them, so a common middle across the
          // sheet is checked only for the other kinds.
          if (kind[2] != 'B')
            EXPECT_NEAR(summer.x + summer.width / 2, boxes[1].x + boxes[1].width / 2, 1) << width;
          // Added after the check above, which needs the second column at boxes[1]. From here on
          // the list also holds the texts for the comparison below.
          for (const Label& label : scene.labels) boxes.push_back(label.box);
        }
      }
      for (const auto& other : places) EXPECT_EQ(other, places[0]) << kind << ' ' << width;
    }
  }
}

TEST(Chart, ManyNamesLeaveTheBoxItsSize) {
  for (const int count : {3, 20, 40, 500}) {
    std::string data;
    for (int i = 1; i <= count; ++i) data += "Article " + std::to_string(i) + "=3,4,5|";
    const Scene scene = LayOut(MakeChart("2DCOLUMN", data), {560, 340});
    const std::vector<Point>& back = scene.marks[0].outline.points;
    EXPECT_GE(back[1].x - back[0].x, 250) << count;
    // Labels with a set are the names of sets, and the axis texts have 0 there. Of 40 or 500 names
    // at least 20 must be shown, and a lone 0x85 is the last text exactly when some are left out.
    const auto names = std::ranges::count_if(scene.labels, &Label::set);
    EXPECT_GE(names, std::min(count, 20)) << count;
    EXPECT_EQ(TextsOf(scene).back() == "\x85", names < count) << count;
  }
}

// Places are percentages of the sheet: {50, 25} in 400 by 300 is the point (200, 75), on which the
// title is centred. For the names of the sets, 25 percent of the width is 100, where their texts
// begin.
TEST(Chart, TextsStandWhereTheProgramPutsThem) {
  Chart chart = MakeChart("2DCOLUMN", "North=12,18|South=7,11|");
  chart.texts[ChartText::kTitle] = {.text = "Sales", .place = {{50, 25}}};
  chart.texts[ChartText::kLegends].place = {{25, 50}};
  for (const char* more : {"", "1234567,1|"}) {  // the numbers of the axis move the box
    char end = '|';
    // Loading values without names keeps the names of the sets, so "North" can still be found
    // below.
    if (*more) chart.Load(more, ',', end);
    const Scene scene = LayOut(chart);
    const Box title = std::ranges::find(scene.labels, "Sales", &Label::text)->box;
    EXPECT_EQ(title.x + title.width / 2, 200);
    EXPECT_EQ(title.y + title.height / 2, 75);
    EXPECT_EQ(std::ranges::find(scene.labels, "North", &Label::text)->box.x, 100);
  }
}

TEST(Chart, CanBeReadOnADarkBack) {
  LineCanvas canvas;
  const Chart chart = MakeChart("2DCOLUMN", "North=1|");
  const Scene scene = LayOut(chart, {.size = {400, 300}, .ground = {20, 30, 60}}, canvas);
  for (const Label& label : scene.labels) EXPECT_EQ(label.look.colour, kWhite) << label.text;
  // Marks without a set are the walls and lines of the background. Their pens must turn white on a
  // dark ground just like the texts.
  for (const Mark& mark : scene.marks)
    if (!mark.set) EXPECT_EQ(mark.pen.colour, kWhite);
}

// Colours chosen by a program are used as they are. The others are adapted so that they are
// visible.
TEST(Chart, ColoursCanBeToldFromTheirWall) {
  // Takes the first mark of a set, which must exist. Lines have their colour in the pen, and
  // filled shapes in the brush.
  const auto colourOf = [](const Scene& scene, int set) {
    const auto mark = std::ranges::find(scene.marks, set, &Mark::set);
    return mark->IsLine() ? mark->pen.colour : mark->brush.colour;
  };
  std::string data;
  for (int i = 0; i < 32; ++i) data += "5,6|";
  for (const Rgb desktop : {kWhite, Rgb{27, 30, 32}}) {
    for (const char* kind : {"2DCOLUMN", "2DLINE", "3DAREA", "2DPIE"}) {
      LineCanvas canvas;
      const Sheet sheet = {
          .size = {800, 600}, .font = {.height = 13}, .ground = desktop, .wall = desktop};
      const Scene scene = LayOut(MakeChart(kind, data), sheet, canvas);
      // All 32 sets must stand out from the wall, be it white or nearly black. Lines need a
      // contrast of 3, filled shapes only 2.
      for (int set = 1; set <= 32; ++set)
        EXPECT_GE(Contrast(colourOf(scene, set), desktop), kind[2] == 'L' ? 3 : 2)
            << kind << ' ' << set;
    }
  }

  Chart chart = MakeChart("2DLINE", "1,2|3,4|");
  EXPECT_EQ(chart.ColourOf(1), (Rgb{255, 0, 0}));
  EXPECT_EQ(colourOf(LayOut(chart), 0), kWhite);
  EXPECT_FALSE(chart.HasOwnLook());
  for (const Rgb chosen :
       {Rgb{255, 0, 0}, Rgb{255, 255, 0}}) {  // yellow was chosen for a grey background
    chart.ChosenColour(1) = chosen;
    // A chosen colour must reach the scene unchanged, even where it equals the usual red of set 1.
    // Only yellow has green in it, and choosing it also switches the wall from white to the
    // chart's usual back.
    EXPECT_EQ(colourOf(LayOut(chart), 1), chosen);
    EXPECT_EQ(colourOf(LayOut(chart), 0), chosen.green ? chart.back.usual : kWhite);
  }
  EXPECT_TRUE(chart.HasOwnLook());
}

// Names of different lengths leave gaps, in which the title would look like one of them.
TEST(Chart, TheTitleOfAnAxisStandsBelowAllItsNames) {
  Chart chart = MakeChart("2DCOLUMN", "Sales=120,80,60,95,40|");
  chart.SetPointTexts({"Baker Ottinger", "Miller & Sons Wholesale", "Smith Engineering",
                       "Lefevre Brothers", "Peter Hansen"});
  chart.texts[ChartText::kAcross].text = "Name";
  const Scene scene = LayOut(chart, {630, 340});
  const Box title = std::ranges::find(scene.labels, "Name", &Label::text)->box;
  // A label may show only the beginning of a name, so the first five letters decide whether it
  // belongs to one. The lowest name must end above the title, also when the names stand in two
  // rows.
  for (const std::string& name : chart.pointTexts())
    for (const Label& label : scene.labels)
      if (name.starts_with(label.text.substr(0, 5))) EXPECT_LE(label.box.bottom(), title.y) << name;
}

TEST(Chart, WithoutWidthThereIsNothing) {
  EXPECT_TRUE(LayOut(MakeChart("2DCOLUMN", "North=1|"), {0, 80}).labels.empty());
}

// If there is little room, the least important texts are left out until the shapes have enough.
TEST(Chart, LongTitlesLeaveTheShapesTheirRoom) {
  for (const char* kind : {"2DCOLUMN", "2DBAR", "3DCOLUMN", "2DSTACK"}) {
    Chart chart = MakeChart(kind, "North=12000,18000,9000|South=7000,11000,15000|");
    chart.SetPointTexts({"January", "February", "March"});
    chart.texts[ChartText::kAcross].text = "Months of the financial year 2026";
    chart.texts[ChartText::kUp].text = "Turnover in thousands of euros";
    // The order matters: the second round adds its titles to the same chart, which keeps those of
    // the axes.
    for (const bool hasAll : {false, true}) {
      if (hasAll) {
        chart.texts[ChartText::kTitle].text = "Turnover by month and by region of the country";
        chart.texts[ChartText::kSubtitle].text = "in all shops that were open";
        chart.texts[ChartText::kFooter].text = "Source: the books of all shops";
        chart.texts[ChartText::kDeep].text = "Regions of the country";
      }
      for (const Size size :
           {Size{280, 200}, {210, 130}, {140, 100}, {700, 90}, {90, 250}, {70, 48}}) {
        const Scene scene = LayOut(chart, size);
        // Joins the outlines of the background into one box: back wall, side and floor in 3D, a
        // single wall in 2D. At least three tenths of each side must be left for it, for example
        // 84 by 60 in a sheet of 280 by 200.
        Box back;
        for (int i = 0; i < (kind[0] == '3' ? 3 : 1); ++i)
          for (Point corner : scene.marks[static_cast<size_t>(i)].outline.points)
            back = back.Around({corner.x, corner.y, 1, 1});
        const std::string what = std::string(kind) + " in " + std::to_string(size.width) + " by " +
                                 std::to_string(size.height) + (hasAll ? ", all titles" : "");
        EXPECT_GE(back.width, size.width * 3 / 10) << what;
        EXPECT_GE(back.height, size.height * 3 / 10) << what;
        // In 3D the joined box also covers empty corners beside the slanted walls, where texts may
        // stand. So overlaps are checked only in 2D.
        for (const Label& label : scene.labels)
          EXPECT_TRUE(kind[0] == '3' || label.box.Common(back).IsEmpty())
              << what << ": " << label.text;
      }
    }
  }
}

// Tries every combination of data, kind, depth, sheet and place of the legend, with all titles
// set. No text may leave the sheet or touch another one.
TEST(Chart, TextsHaveRoom) {
  std::string sets;
  for (int i = 1; i <= 30; ++i) sets += "Article " + std::to_string(i) + "=3,4,5|";
  struct Case {
    std::string data;
    std::vector<std::string> names;
  };
  const Case kCases[] = {
      {"North=12,18,9,22|South=7,11,15,13|West=3,-4,8,10|", {}},
      {sets, {"2024", "2025", "2026"}},
      {"The first of all the regions of the country=120000,80,60,95,-40|The others=1,2,3,4,5|",
       {"Miller & Sons Wholesale and Company", "Baker Ottinger", "Smith Engineering Ltd",
        "Lefevre Brothers", "Peter Hansen"}}};
  for (const auto& [data, names] : kCases) {
    for (const char* kind :
         {"AREA", "BAR", "COLUMN", "LINE", "PIE", "RIBBON", "SCATTER", "STACK"}) {
      for (const char* depth : {"2D", "3D"}) {
        for (const Size size : {Size{600, 300}, {240, 120}, {1280, 850}, {300, 600}}) {
          // Runs through the places twice, first with charts that fill their sheet, then with
          // charts whose box is set.
          for (int place = Chart::kTopLeft; place <= 2 * Chart::kBottomRight; ++place) {
            const bool isSet = place > Chart::kBottomRight;
            Chart chart = (isSet ? MakeSetChart : MakeChart)(std::string(depth) + kind, data);
            // The position in this list is the index in chart.texts, so both must keep the same
            // order.
            constexpr const char* kTitles[] = {
                "Tons by quarter", "in all shops", "Source: the books",
                "Quarter",         "Tons",         "Region"};
            for (size_t i = 0; i < std::size(kTitles); ++i) chart.texts[i].text = kTitles[i];
            chart.SetPointTexts(names);
            // Maps the second run back to the real places: kBottomRight + 1 becomes 1 again.
            chart.legendPlace = (place - 1) % Chart::kBottomRight + 1;
            const Scene scene = LayOut(chart, size);
            const Box whole = {0, 0, size.width, size.height};
            const std::string what = chart.KindText() + " in " + std::to_string(size.width) +
                                     " by " + std::to_string(size.height) + ", names at " +
                                     std::to_string(place) + ", " + data.substr(0, 12);
            for (const Label& label : scene.labels) {
              // What a box has in common with the sheet equals the box only if it lies wholly
              // inside.
              EXPECT_EQ(label.box.Common(whole), label.box) << what << ": " << label.text;
              for (const Label& other : scene.labels)
                if (&other != &label)
                  EXPECT_TRUE(label.box.Common(other.box).IsEmpty())
                      << what << ": " << label.text << " on " << other.text;
            }
          }
        }
      }
    }
  }
}

}  // namespace
}  // namespace vlt::gui
