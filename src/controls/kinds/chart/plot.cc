/*
 * Turns positions in a box from -1 to 1 into points on the canvas. The constructor chooses the
 * viewing angles, works out how far a step along each axis moves on the screen, and scales these
 * steps to the space between the margins. At() adds them up from the middle, and Edge() projects
 * the edges of the box through At() to find its outline. Nothing changes after construction, so
 * another size, margin or kind of chart needs a new Plot.
 */
#include "controls/kinds/chart/plot.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vlt::gui {
namespace {

constexpr int kFarthest = 30'000;  // limit for positions that programs choose

// Rounds down: points count from 0, and a position between two belongs to the first.
int ToPoint(double place) {
  constexpr double kSlip = 1e-6;  // tolerance for rounding errors
  // Clamping first keeps the conversion to int within range. The tolerance lets 4.9999999 count as
  // 5, and floor() takes -0.5 to -1, where a plain conversion would give 0.
  return static_cast<int>(std::floor(std::clamp<double>(place, -kFarthest, kFarthest) + kSlip));
}

// The lower four corners come first, then the upper four in the same order, so corner i + 4 is
// above corner i. kEdges depends on these positions.
constexpr PlotPoint kCorners[] = {{-1, -1, 1}, {1, -1, 1}, {1, -1, -1}, {-1, -1, -1},
                                  {-1, 1, 1},  {1, 1, 1},  {1, 1, -1},  {-1, 1, -1}};
constexpr int kEdges[][2] = {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6},
                             {6, 7}, {7, 4}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};

}  // namespace

Plot::Plot(const Chart& chart, Size size, const Margins& margins) {
  const bool isPie = chart.kind == ChartKind::kPie;
  const Proportions proportions = chart.ProportionsInForce();
  const double high = proportions.height / 100, deep = isPie ? 1 : proportions.depth / 100;
  // At 90 degrees, a flat pie is seen from straight above: the cosine makes the upward step
  // practically 0, so height has no effect.
  const double above = (isPie          ? (chart.isDeep ? 30 : 90)
                        : chart.isDeep ? 20
                                       : 0) *
                       std::numbers::pi / 180;
  const double turned = (chart.isDeep && !isPie ? -30 : 0) * std::numbers::pi / 180;
  acrossX_ = std::cos(turned);
  acrossY_ = std::sin(above) * std::sin(turned);
  upY_ = std::cos(above) * high;
  deepX_ = std::sin(turned) * deep;
  deepY_ = -std::sin(above) * std::cos(turned) * deep;

  auto part = [](double percent, int whole) { return static_cast<int>(percent * whole / 100); };
  const int left = part(margins.left, size.width), top = part(margins.top, size.height);
  // Margins that add up to more than the chart leave a width of 0, not a negative one that would
  // mirror the picture.
  const double width = std::max(size.width - part(margins.right, size.width) - left, 0);
  const double height = std::max(size.height - part(margins.bottom, size.height) - top, 0);
  // The projected box is twice the sum of its steps wide. In 3D with a depth of 100 percent that
  // is 2 * (0.866 + 0.5) = 2.73, so 273 points give a scale of about 100.
  double scaleX = width / (2 * (std::abs(acrossX_) + std::abs(deepX_)));
  double scaleY = height / (2 * (std::abs(acrossY_) + std::abs(upY_) + std::abs(deepY_)));
  const bool fills = chart.IsFree() ? !isPie : chart.fillsMargins.value_or(false);
  // One scale for both directions keeps the proportions, and keeps flat pies round.
  if (!fills) scaleX = scaleY = std::min(scaleX, scaleY);
  middleX_ = left + width / 2;
  middleY_ = top + height / 2;
  for (double* step : {&acrossX_, &deepX_}) *step *= scaleX;
  for (double* step : {&acrossY_, &upY_, &deepY_}) *step *= scaleY;
}

Point Plot::At(PlotPoint spot) const {
  return {ToPoint(middleX_ + acrossX_ * spot.x + deepX_ * spot.z),
          ToPoint(middleY_ - acrossY_ * spot.x - upY_ * spot.y - deepY_ * spot.z)};
}

int Plot::Edge(Side side, int from, int to) const {
  const bool isLevel = side == kUpper || side == kLower, isFirst = side == kUpper || side == kLeft;
  // Starts at the opposite limit, so that the first edge found replaces it. If no edge lies in the
  // range, this limit is returned.
  int found = isFirst ? kFarthest : -kFarthest;
  for (const auto& edge : kEdges) {
    const Point a = At(kCorners[edge[0]]), b = At(kCorners[edge[1]]);
    // Coordinates along the side, and away from it.
    double along[] = {double(isLevel ? a.x : a.y), double(isLevel ? b.x : b.y)};
    double away[] = {double(isLevel ? a.y : a.x), double(isLevel ? b.y : b.x)};
    if (along[0] > along[1]) std::swap(along[0], along[1]), std::swap(away[0], away[1]);
    if (along[1] < from || along[0] > to) continue;
    const double slope = along[1] > along[0] ? (away[1] - away[0]) / (along[1] - along[0]) : 0;
    // A straight edge is farthest out at one of its ends, so the two ends of the part within the
    // range are enough. An edge from (0, 10) to (100, 60), cut to columns 20 to 40, has rows 20
    // and 30, and kUpper takes 20.
    for (const double end : {std::max<double>(along[0], from), std::min<double>(along[1], to)}) {
      const double place = away[0] + slope * (end - along[0]);
      found = static_cast<int>(isFirst ? std::min<double>(found, place)
                                       : std::max<double>(found, place));
    }
    // An edge at right angles to the side has slope 0, so the loop has seen only its first end.
    if (along[0] == along[1])
      found = static_cast<int>(isFirst ? std::min<double>(found, away[1])
                                       : std::max<double>(found, away[1]));
  }
  return found;
}

}  // namespace vlt::gui
