// What is written around the box of a chart: ticks with their numbers or names, titles, and the legend.
#pragma once

#include "controls/kinds/chart/shapes.h"

namespace vlt::gui {

class Texts {
 public:
  Texts(const Chart& chart, Size size, const Font& font, Canvas& canvas);

  // Puts them around this box. Axes are null for a pie.
  void Place(const Plot& plot, const Axes* axes);
  // The margins that would have room for all of them; the same when they have.
  Margins Wanted(const Margins& margins) const;
  // What still lies outside moves in, unless the program has put it there.
  void MoveInside();

  std::vector<Mark> lines;  // of the axes
  std::vector<Label> labels;

 private:
  struct Anchor;
  struct Tick;
  struct TickLine;
  enum Side { kBottom, kLeft, kRight };

  TextLook LookOf(ChartText::Part part, double percent) const;
  std::string Shortened(std::string text, const Font& font, int width) const;
  Box Free(Box box, Plot::Side away) const;

  static std::vector<Tick> ValueTicks(const Scale& scale);
  std::vector<Tick> ItemTicks(const Axes& axes) const;
  void PlaceAxis(const std::vector<Tick>& ticks, Side side, std::optional<Rgb> colour);
  void PlaceTitle(ChartText::Part part, double percent, const Anchor& anchor, size_t mostLines = 1);
  void PlaceStackTexts(const Axes& axes);
  void PlaceLegend();

  const Chart& chart_;
  const Size size_;
  const Font& font_;
  Canvas& canvas_;
  const Plot* plot_ = nullptr;
};

}  // namespace vlt::gui
