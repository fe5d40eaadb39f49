// The box in which the shapes of a chart stand, as it is seen: flat ones from the front, deep ones from 20 degrees
// above and turned by 30, pies from above. The view never turns, so of the box the back, the left and the
// bottom are always behind what stands in it.
#pragma once

#include "controls/kinds/chart/chart.h"

namespace vlt::gui {

// In the box, from -1 to 1: to the right, up, and towards the viewer.
struct Spot {
  double x = 0, y = 0, z = 0;
};

class Plot {
 public:
  Plot(const Chart& chart, Size size, const Margins& margins);

  Point At(Spot spot) const;
  double width() const { return 2 * acrossX_; }  // of the front, in points
  double height() const { return 2 * upY_; }

  // How far the box reaches down in these columns of points, or up, or to the sides in these rows.
  enum Side { kUpper, kLower, kLeft, kRight };
  int Edge(Side side, int from, int to) const;

 private:
  double middleX_ = 0, middleY_ = 0;
  // What a step of 1 is in points.
  double acrossX_ = 0, acrossY_ = 0, upY_ = 0, deepX_ = 0, deepY_ = 0;
};

// Where values lie between two ends.
struct Scale {
  double low = 0, high = 0;
  bool IsFlat() const { return !(high > low); }
  double At(double value) const {  // -1 to 1; all at the beginning when both ends are the same
    return IsFlat() ? -1 : 2 * ((value - low) / (high - low)) - 1;
  }
};

}  // namespace vlt::gui
