// How charts are laid out, without a display. Letters are half as wide as they are high.
#include <gtest/gtest.h>

#include "drawing/line_canvas.h"
#include "controls/kinds/chart/scene.h"

namespace vlt::gui {
namespace {

Chart MakeChart(std::string_view kind, std::string_view data) {
  Chart chart;
  chart.SetKind(kind);
  char end = '|';
  chart.Load(data, ',', end);
  return chart;
}

Scene LayOut(const Chart& chart, Size size = {400, 300}) {
  LineCanvas canvas;
  return LayOut(chart, size, {.height = 13}, canvas);
}

std::vector<std::string> TextsOf(const Scene& scene) {
  std::vector<std::string> texts;
  for (const Label& label : scene.labels) texts.push_back(label.text);
  return texts;
}

std::vector<Box> BoxesOf(const Scene& scene) {
  std::vector<Box> boxes;
  for (const Mark& mark : scene.marks)
    if (mark.set) boxes.push_back(mark.outline.box);
  return boxes;
}

TEST(Chart, EachSetHasItsPlace) {
  struct Case {
    const char *kind, *data;
    Size size;
    std::vector<std::pair<Point, int>> sets;  // 0: the back
  };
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
           // A slice that nobody can see does not fill the pie.
           {"2DPIE",
            "1000|1000|3|",
            {150, 150},
            {{{82, 50}, 1}, {{60, 60}, 1}, {{82, 100}, 2}, {{60, 90}, 2}}},
           // A line is hit up to three points beside it.
           {"2DLINE", "5,5|0,0|", {400, 300}, {{{220, 30}, 1}, {{220, 33}, 1}, {{220, 36}, 0}}},
       }) {
    const Scene scene = LayOut(MakeChart(c.kind, c.data), c.size);
    for (const auto& [place, set] : c.sets)
      EXPECT_EQ(SetAt(scene, place), set) << c.kind << ' ' << place.x << ',' << place.y;
  }
}

TEST(Chart, IsSeenFromAbove) {
  const Scene scene = LayOut(MakeChart("3DCOLUMN", "1|"));
  const std::vector<Point>& back = scene.marks[0].outline.points;
  const std::vector<Point>& bottom = scene.marks[2].outline.points;
  EXPECT_EQ(bottom[0], (Point{113, 237}));
  EXPECT_EQ(bottom[1], (Point{278, 270}));
  EXPECT_EQ(back[3], (Point{161, 30}));
  EXPECT_EQ(back[2], (Point{326, 62}));
}

TEST(Chart, AxesHaveTenSteps) {
  using Texts = std::vector<std::string>;
  EXPECT_EQ(TextsOf(LayOut(MakeChart("2DCOLUMN", "100|"))),
            (Texts{"1", "0", "20", "40", "60", "80", "100"}));
  EXPECT_EQ(TextsOf(LayOut(MakeChart("2DCOLUMN", "22|"))),
            (Texts{"1", "0", "4.4", "8.8", "13.2", "17.6", "22"}));
  EXPECT_EQ(TextsOf(LayOut(MakeChart("2DLINE", "5000000|"))).back(), "5000000");
}

TEST(Chart, ColumnsBeginWhereTheAxisDoes) {
  Chart chart = MakeChart("2DCOLUMN", "60,90|");
  chart.wishedLow = 50;
  std::vector<Box> boxes = BoxesOf(LayOut(chart));
  EXPECT_NEAR(boxes[0].height * 4, boxes[1].height, 4);
  boxes = BoxesOf(LayOut(MakeChart("2DCOLUMN", "0.0004,0.0009|")));
  EXPECT_NEAR(boxes[0].height * 9, boxes[1].height * 4, 9);
}

TEST(Chart, TextsHaveRoom) {
  for (const char* kind : {"AREA", "BAR", "COLUMN", "LINE", "PIE", "RIBBON", "SCATTER", "STACK"}) {
    for (const char* depth : {"2D", "3D"}) {
      for (const Size size : {Size{600, 300}, {240, 120}, {1280, 850}, {300, 600}}) {
        for (int place = Chart::kTopLeft; place <= Chart::kBottomRight; ++place) {
          Chart chart = MakeChart(std::string(depth) + kind,
                                  "North=12,18,9,22|South=7,11,15,13|West=3,-4,8,10|");
          constexpr const char* kTitles[] = {"Tons by quarter", "in all shops", "Source: the books",
                                             "Quarter",         "Tons",         "Region"};
          for (size_t i = 0; i < std::size(kTitles); ++i) chart.texts[i].text = kTitles[i];
          chart.legendPlace = place;
          const Scene scene = LayOut(chart, size);
          const Box whole = {0, 0, size.width, size.height};
          const std::string what = chart.KindText() + " in " + std::to_string(size.width) + " by " +
                                   std::to_string(size.height) + ", names at " +
                                   std::to_string(place);
          for (const Label& label : scene.labels) {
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

}  // namespace
}  // namespace vlt::gui
