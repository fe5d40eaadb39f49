// Projects the box that contains the shapes of a chart. Flat charts are seen from the front, 3D charts from
// 20 degrees above and turned by 30, pies from above. The view can't be turned, so the back, left and bottom
// walls are always behind the shapes.
#pragma once

#include "controls/kinds/chart/chart.h"

namespace vlt::gui {

// A position in the box, from -1 to 1: to the right, up, and towards the viewer.
struct PlotPoint {
  double x = 0, y = 0, z = 0;
};

class Plot {
 public:
  Plot(const Chart& chart, Size size, const Margins& margins);

  Point At(PlotPoint spot) const;
  double width() const { return 2 * acrossX_; }  // width of the front in points
  double height() const { return 2 * upY_; }

  // Returns how far the box extends on that side, within this range of columns or rows of points.
  enum Side { kUpper, kLower, kLeft, kRight };
  int Edge(Side side, int from, int to) const;

 private:
  double middleX_ = 0, middleY_ = 0;
  // Size of a step of 1, in points.
  double acrossX_ = 0, acrossY_ = 0, upY_ = 0, deepX_ = 0, deepY_ = 0;
};

// Maps values between two ends to positions in the box.
struct Scale {
  double low = 0, high = 0;
  bool IsFlat() const { return !(high > low); }
  double At(double value) const {  // from -1 to 1; always -1 if both ends are equal
    return IsFlat() ? -1 : 2 * ((value - low) / (high - low)) - 1;
  }
};

}  // namespace vlt::gui
