// Pie charts. Each set is a slice whose size is the sum of its absolute values. Slices begin at three o'clock
// and continue counterclockwise.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

#include "controls/kinds/chart/shapes.h"

namespace vlt::gui {
namespace {

// The sets count from 1. Each slice begins where the one before it in the list ends, the first at
// 0, and the last ends at 360.
struct Slice {
  int set;
  double start, end;  // in degrees
};

// Omits slices that are too narrow to be visible. The next slice takes their place.
std::vector<Slice> SlicesOf(const Chart& chart, double radius) {
  std::vector<double> sums;
  for (const std::vector<double>& set : chart.sets())
    sums.push_back(std::accumulate(set.begin(), set.end(), 0.0,
                                   [](double sum, double value) { return sum + std::abs(value); }));
  // A single set fills the circle even if its sum is 0, which would otherwise leave no slices.
  if (sums.size() == 1) return {{1, 0, 360}};
  const double total = std::accumulate(sums.begin(), sums.end(), 0.0);
  // An arc as long as the radius spans 180/pi degrees, so one point at a radius of 100 is about
  // 0.57 degrees. The lower limit of 1 avoids a division by zero.
  const double narrowest = 180 / std::numbers::pi / std::max(radius, 1.0);  // one point at the rim
  std::vector<Slice> slices;
  double sum = 0, start = 0;
  // If all sums are 0, the loop doesn't run, which avoids dividing by 0, and Add draws an empty
  // circle.
  for (size_t i = 0; total > 0 && i < sums.size(); ++i) {
    sum += sums[i];
    const double end = 360 * (sum / total);
    // The sum has grown but start stays, so the next slice also covers this one. With sums of 0.1,
    // 49.9 and 50 and a radius of 100, the first would end at 0.36 degrees and is left out; the
    // second runs from 0 to 180.
    if (end - start < narrowest) continue;
    slices.push_back({static_cast<int>(i) + 1, start, end});
    start = end;
  }
  // Closes the gap that omitted slices at the end or rounding would leave.
  if (!slices.empty()) slices.back().end = 360;
  return slices;
}

// Appends the marks of one pie to a list it doesn't own. It keeps only references, so its
// arguments must outlive it.
class Pie {
 public:
  Pie(const Chart& chart, const ChartColours& colours, const Plot& plot, std::vector<Mark>& marks)
      : chart_(chart), colours_(colours), plot_(plot), marks_(marks) {}

  void Add() {
    const double top = chart_.isDeep ? 1 : 0;
    const Box box = RimAt(top);
    const std::vector<Slice> slices = SlicesOf(chart_, box.width / 2.0);
    if (slices.empty()) {
      marks_.push_back(
          {.outline = {.kind = Outline::kEllipse, .box = box}, .brush = Filled(kWhite)});
      return;
    }
    // The order is from back to front: slices on the floor, walls, and then the upper slices,
    // which must cover the walls.
    if (chart_.isDeep) {
      for (const Slice& slice : slices) AddSlice(slice, RimAt(-1));
      for (const Slice& slice : slices) AddWall(slice);
    }
    for (const Slice& slice : slices) AddSlice(slice, box);
  }

 private:
  // Returns the box around the rim at that height. Both end points belong to it, hence the 1: from
  // 10 to 109 is a width of 100.
  Box RimAt(double height) const {
    const Point left = plot_.At({-1, height, 0}), right = plot_.At({1, height, 0});
    const Point back = plot_.At({0, height, -1}), front = plot_.At({0, height, 1});
    return {left.x, back.y, right.x - left.x + 1, front.y - back.y + 1};
  }
  // z points towards the viewer, so the sine is negated: 90 degrees is at the back and 270 at the
  // front.
  Point OnRim(double degrees, double height) const {
    const double turn = degrees * std::numbers::pi / 180;
    return plot_.At({std::cos(turn), height, -std::sin(turn)});
  }
  // Length of the arc on an undistorted rim. For a width of 200, a quarter gives 90 * pi / 360 *
  // 200, about 157 points.
  double WidthOf(const Slice& slice) const {
    return (slice.end - slice.start) * std::numbers::pi / 360 * plot_.width();
  }

  void AddSlice(const Slice& slice, Box rim) {
    const Rgb colour = colours_.OfSet(slice.set);
    const bool isWhole = slice.end - slice.start >= 360;
    marks_.push_back({.set = slice.set,
                      .outline = {.kind = isWhole ? Outline::kEllipse : Outline::kPie,
                                  .box = rim,
                                  .start = slice.start,
                                  .end = slice.end},
                      .pen = EdgeOf(colour, WidthOf(slice)),
                      .brush = Filled(colour)});
  }

  // Draws the visible front half of the rim as a flat wall. The slice drawn on the floor below makes it look
  // round.
  void AddWall(const Slice& slice) {
    // Only 180 to 360 degrees face the viewer. A slice from 90 to 270 gets a wall from 180 to 270,
    // and one that ends by 180 gets none.
    const double from = std::max(slice.start, 180.0), to = slice.end;
    if (to <= from) return;
    const Rgb colour = colours_.OfSet(slice.set);
    // Goes around the wall, so that corners 0 and 1 form one upright edge and 2 and 3 the other.
    const Point corners[] = {OnRim(from, -1), OnRim(from, 1), OnRim(to, 1), OnRim(to, -1)};
    marks_.push_back(Polygon(slice.set, {std::begin(corners), std::end(corners)}, colour, 0));
    if (WidthOf(slice) < kNarrow) return;
    marks_.push_back(Line(0, {corners[0], corners[1]}, EdgeColour(colour)));
    marks_.push_back(Line(0, {corners[2], corners[3]}, EdgeColour(colour)));
  }

  const Chart& chart_;
  const ChartColours& colours_;
  const Plot& plot_;
  std::vector<Mark>& marks_;
};

}  // namespace

void AddSlices(const Chart& chart, const ChartColours& colours, const Plot& plot,
               std::vector<Mark>& marks) {
  Pie(chart, colours, plot, marks).Add();
}

}  // namespace vlt::gui
