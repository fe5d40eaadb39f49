// Chooses the colours in which a chart is painted. The program's own colours are used unchanged. All others
// are calmer than those returned to programs, and dark or light enough to be visible on their background.
#pragma once

#include "controls/kinds/chart/chart.h"

namespace vlt::gui {

struct Sheet;

class ChartColours {
 public:
  ChartColours(const Chart& chart, const Sheet& sheet);

  Rgb OfSet(int set) const { return sets_[Chart::ColourPlace(set)]; }

  Rgb back, bottom, left;  // colours of the walls

 private:
  std::array<Rgb, Chart::kColourCount> sets_;
};

// Returns the colour for the edge of a shape with that filling.
Rgb EdgeColour(Rgb filling);

}  // namespace vlt::gui
