// Places the texts around the box of a chart: ticks with their numbers or names, titles, and the legend.
#pragma once

#include <set>

#include "controls/kinds/chart/colours.h"
#include "controls/kinds/chart/ticks.h"

namespace vlt::gui {

class Texts {
 public:
  Texts(const Chart& chart, const ChartColours& colours, const Sheet& sheet, Canvas& canvas);

  // Places all texts around this box. `axes`: null for a pie. `settles`: the margins are final, so no text
  // may be outside the chart.
  void Place(const Plot& plot, const Axes* axes, bool settles = false);
  // Omits a text to save room. Returns false if there is no such text.
  bool LeaveOut(ChartText::Part part);
  // Returns the minimum margins. They keep the edges of the chart free of texts.
  Margins Least() const;
  // Returns the margins that would have room for all texts, or the same ones if they have.
  Margins Wanted(const Margins& margins) const;

  // Returns the colour of the texts and lines along an axis: 0 horizontal, 1 vertical.
  Rgb ColourOfAxis(size_t axis) const;

  std::vector<Mark> lines;  // lines of the axes
  std::vector<Label> labels;

 private:
  // Centred lines of text, one below the other.
  struct Block {
    std::vector<std::string> lines;
    TextLook look;
    int lineHeight = 0;
    Size size;  // as displayed, also if it is rotated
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
  // Maximum width of names at one side of the box, which leaves more than a third to the box.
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
  // These two functions return the place of the text.
  Box PlaceBelow(const Tick& tick, TickLine& line, const TextLook& look);
  Box PlaceBeside(const Tick& tick, const TickLine& line, const TextLook& look);
  void PlaceStackTexts(const Axes& axes);
  // `middle`: the centre of the labelled side, used instead of the anchor if the texts are close to the box.
  void PlaceTitle(ChartText::Part part, Anchor anchor, PlotPoint middle);
  void PlaceLegend();

  const Chart& chart_;
  const ChartColours& colours_;
  const Sheet& sheet_;
  const Size size_;
  const bool isClose_;  // texts are placed close to the box, whatever its size
  Canvas& canvas_;
  // Distances grow with the font size.
  const int gap_;                                    // between texts, and between texts and the box
  const int edge_ = isClose_ ? 4 * gap_ : 2 * gap_;  // to the edges of the chart
  const int betweenNames_ = 3 * gap_;  // between adjacent names, so that they don't read as one
  const Plot* plot_ = nullptr;
  bool isSettled_ = false;
  std::set<ChartText::Part> leftOut_;
  // Areas of the texts along each axis. Titles stay out of the gaps between names of different length.
  std::vector<Box> alongAxes_;
  int besideFoot_ = 0;  // how far the texts of the left axis extend below the box
};

}  // namespace vlt::gui
