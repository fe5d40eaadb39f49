// What stands in the box of a chart.
#pragma once

#include "controls/kinds/chart/colours.h"
#include "controls/kinds/chart/plot.h"
#include "controls/kinds/chart/scene.h"

namespace vlt::gui {

// From one number of an axis to the next: 1, 2 or 5 times a power of ten.
struct RoundStep {
  int times, power;
  double Size() const;
};

// Where items and values lie, for all kinds but pies. Bars have their items upwards.
struct Axes {
  explicit Axes(const Chart& chart);

  Scale items, values;
  double first = 1;  // the place of the first item; each of the others has the next one
  size_t count;      // of items
  // From one round number to another, unless the program has set an end of the values.
  std::optional<RoundStep> step;
};

void AddShapes(const Chart& chart, const ChartColours& colours, const Plot& plot, const Axes& axes,
               std::vector<Mark>& marks);
void AddSlices(const Chart& chart, const ChartColours& colours, const Plot& plot,
               std::vector<Mark>& marks);

// Narrow shapes have an edge in their own colour: many dark ones would be one dark area.
constexpr double kNarrow = 4;
Pen EdgeOf(Rgb colour, double width);
inline Brush Filled(Rgb colour) {
  return {.pattern = Brush::kSolid, .colour = colour};
}
Mark Polygon(int set, std::vector<Point> corners, Rgb colour, double width);
Mark Line(int set, std::vector<Point> points, Rgb colour);

}  // namespace vlt::gui
