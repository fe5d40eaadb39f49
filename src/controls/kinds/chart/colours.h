// In which colours a chart is painted. What a program has chosen is painted as it says. All else has calmer tones
// than those that programs read, each dark or light enough to be seen on its wall.
#pragma once

#include "controls/kinds/chart/chart.h"

namespace vlt::gui {

struct Sheet;

class ChartColours {
 public:
  ChartColours(const Chart& chart, const Sheet& sheet);

  Rgb OfSet(int set) const { return sets_[Chart::ColourPlace(set)]; }

  Rgb back, bottom, left;  // the walls

 private:
  std::array<Rgb, Chart::kColourCount> sets_;
};

// Of a shape in that colour.
Rgb EdgeColour(Rgb filling);

}  // namespace vlt::gui
