// What is written around the box of a chart: ticks with their numbers or names, titles, and the legend.
#pragma once

#include <set>

#include "controls/kinds/chart/colours.h"
#include "controls/kinds/chart/ticks.h"

namespace vlt::gui {

class Texts {
 public:
  Texts(const Chart& chart, const ChartColours& colours, const Sheet& sheet, Canvas& canvas);

  // Puts them around this box. Axes are null for a pie. Once the margins are settled nothing may lie outside.
  void Place(const Plot& plot, const Axes* axes, bool settles = false);
  // One text less; false when it has none of that part.
  bool LeaveOut(ChartText::Part part);
  // Around a box that has all the rest: what its edges keep free of texts, too.
  Margins Least() const;
  // The margins that would have room for all of them; the same when they have.
  Margins Wanted(const Margins& margins) const;

  // Of what stands along it, and of its lines: 0 across, 1 up.
  Rgb ColourOfAxis(size_t axis) const;

  std::vector<Mark> lines;  // of the axes
  std::vector<Label> labels;

 private:
  // Lines below one another, each in the middle.
  struct Block {
    std::vector<std::string> lines;
    TextLook look;
    int lineHeight = 0;
    Size size;  // as it is seen, also when it is turned
  };
  struct Anchor;
  struct TickLine;
  struct Legend;
  enum Side { kBottom, kLeft, kRight };

  TextLook LookOf(ChartText::Part part, double percent) const;
  TextLook LookOfAxis(size_t axis) const;
  int LineHeight(const Font& font) const { return std::max(canvas_.Measure("X", font).height, 1); }
  std::string Shortened(std::string text, const Font& font, int width) const;
  Block BlockOf(std::string_view text, const TextLook& look, Size room) const;
  Block TitleOf(ChartText::Part part) const;
  Point PointOf(const ChartText::Place& place) const;
  Box Inside(Box box) const;
  // For names on one side of the box: they leave it a good third.
  int MostBeside() const { return size_.width * 3 / 10; }
  int RoomBeside(Plot::Side side, int from) const;
  Box Settled(Box box);
  Box Free(Box box, Plot::Side away) const { return Free(box, away, {}); }
  Box Free(Box box, Plot::Side away, std::span<const Box> more) const;
  Box BoxAt(Point at, const Block& title, const Anchor& anchor) const;
  Box BoxBeside(const Block& title, const Anchor& anchor) const;
  void Add(const Block& block, Box box);

  AxisRoom RoomAlong(Side side) const;
  TickLine TickLineAt(Side side, double at) const;
  void TakeTurns(std::vector<Tick>& ticks) const;
  void PlaceAxis(std::vector<Tick> ticks, Side side);
  // Give the place that the text has got.
  Box PlaceBelow(const Tick& tick, TickLine& line, const TextLook& look);
  Box PlaceBeside(const Tick& tick, const TickLine& line, const TextLook& look);
  void PlaceStackTexts(const Axes& axes);
  // Close to the box it is in the middle of what it names.
  void PlaceTitle(ChartText::Part part, Anchor anchor, Spot middle);
  void PlaceLegend();

  const Chart& chart_;
  const ChartColours& colours_;
  const Sheet& sheet_;
  const Size size_;
  const bool isClose_;  // to the box, whatever its size
  Canvas& canvas_;
  // They grow with the letters.
  const int gap_;                                    // between texts, and to the box
  const int edge_ = isClose_ ? 4 * gap_ : 2 * gap_;  // to the edges of the chart
  const int betweenNames_ = 3 * gap_;  // side by side, where they must not read as one
  const Plot* plot_ = nullptr;
  bool isSettled_ = false;
  std::set<ChartText::Part> leftOut_;
  // All that stands along each axis. Titles stay out of the gaps between names of unequal length.
  std::vector<Box> alongAxes_;
  int besideFoot_ = 0;  // how far the texts of the left axis reach below the box
};

}  // namespace vlt::gui
