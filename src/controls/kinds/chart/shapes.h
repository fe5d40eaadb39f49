// The shapes inside the box of a chart.
#pragma once

#include "controls/kinds/chart/colours.h"
#include "controls/kinds/chart/plot.h"
#include "controls/kinds/chart/scene.h"

namespace vlt::gui {

// Distance between two numbers on an axis: 1, 2 or 5 times a power of ten.
struct RoundStep {
  int times, power;
  double Size() const;
};

// Scales of items and values for all chart types except pies. Bar charts have their items on the vertical
// axis.
struct Axes {
  explicit Axes(const Chart& chart);

  Scale items, values;
  double first = 1;  // position of the first item; each further item is 1 higher
  size_t count;      // number of items
  // Distance between the numbers on the axis of values. Unset if the program has chosen an end of that axis.
  std::optional<RoundStep> step;
};

void AddShapes(const Chart& chart, const ChartColours& colours, const Plot& plot, const Axes& axes,
               std::vector<Mark>& marks);
void AddSlices(const Chart& chart, const ChartColours& colours, const Plot& plot,
               std::vector<Mark>& marks);

// Below this width in points, the edge of a shape has the colour of its filling: many dark edges would merge
// into a dark area.
constexpr double kNarrow = 4;
Pen EdgeOf(Rgb colour, double width);
inline Brush Filled(Rgb colour) {
  return {.pattern = Brush::kSolid, .colour = colour};
}
Mark Polygon(int set, std::vector<Point> corners, Rgb colour, double width);
Mark Line(int set, std::vector<Point> points, Rgb colour);

}  // namespace vlt::gui
