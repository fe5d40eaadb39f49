// The legend: the names of the sets with their colours, next to the box of the chart or where the program has
// placed it.
#include <algorithm>

#include "controls/kinds/chart/texts.h"

namespace vlt::gui {
namespace {

// Position of the first name, in percent of half the box, for flat and 3D pies, and for other flat and 3D
// charts. Each further name is 20 lower.
constexpr double kStep = 20, kRise = 15;
struct LegendSpot {
  double x, y, z;
};
constexpr LegendSpot kSpots[][4] = {
    {{-190, 130, -130}, {-175, 140, -180}, {-190, 125, 0}, {-240, 100, 0}},
    {{-190, 20, 0}, {-175, 20, 0}, {-190, 20, 0}, {-240, -40, 0}},
    {{-190, -180, 70}, {-175, -180, 80}, {-190, -125, 0}, {-240, -180, 0}},
    {{110, 195, -140}, {110, 195, -180}, {120, 125, 0}, {150, 195, 0}},
    {{110, 20, 0}, {110, 20, 0}, {120, 20, 0}, {150, 30, 0}},
    {{110, -120, 80}, {110, -120, 100}, {120, -125, 0}, {150, -120, 0}}};

PlotPoint PlotPointOf(const Chart& chart, size_t index) {
  const bool isPie = chart.kind == ChartKind::kPie;
  const bool isLow =
      chart.legendPlace == Chart::kBottomLeft || chart.legendPlace == Chart::kBottomRight;
  const LegendSpot& first = kSpots[chart.legendPlace - 1][(isPie ? 0 : 2) + chart.isDeep];
  const double down = kStep * static_cast<double>(index);
  const double rise = isLow ? kRise * static_cast<double>(chart.legends().size() - 1) : 0;
  return {first.x / 100, (first.y + rise - down) / 100,
          (first.z + (isPie ? (chart.isDeep ? 2 : 1) * down : 0)) / 100};
}

}  // namespace

// Layout of the names. If there are more names than lines, several columns are used, as far as they fit side
// by side.
struct Texts::Legend {
  std::vector<std::string> names;
  bool hasAll;  // false: the last entry stands for all omitted names
  int columnWidth = 0;
  size_t columns, rows;

  Legend(const Texts& texts, const TextLook& look, int indent, int width, size_t lines) {
    const std::vector<std::string>& all = texts.chart_.legends();
    const size_t most = std::min(all.size(), lines * static_cast<size_t>(width / indent));
    for (size_t i = 0; i < most; ++i) {
      names.push_back(texts.Shortened(all[i], look.font, width - indent));
      const int length = texts.canvas_.Measure(names.back(), look.font).width;
      columnWidth = std::max(columnWidth, indent + length + texts.betweenNames_);
    }
    const auto fits = static_cast<size_t>((width + texts.betweenNames_) / columnWidth);
    columns = std::clamp<size_t>(fits, 1, (most + lines - 1) / lines);
    hasAll = all.size() <= columns * lines;
    names.resize(std::min(most, columns * lines));
    if (!hasAll) names.back().assign(1, '\x85');
    rows = (names.size() + columns - 1) / columns;
  }
};

// Places the legend. Many names are placed closer together, then in columns, before the chart gets smaller.
void Texts::PlaceLegend() {
  if (chart_.legends().empty() || leftOut_.contains(ChartText::kLegends)) return;
  const TextLook look = LookOf(ChartText::kLegends, 4);
  const std::optional<ChartText::Place>& place = chart_.texts[ChartText::kLegends].place;
  const int height = LineHeight(look.font), square = height * 2 / 3, indent = square + 2 * gap_;
  // The lines of the titles stay free.
  const int top =
      edge_ + TitleOf(ChartText::kTitle).size.height + TitleOf(ChartText::kSubtitle).size.height;
  const int room = size_.height - edge_ - top - TitleOf(ChartText::kFooter).size.height;
  const auto side = chart_.legendPlace >= Chart::kTopRight ? Plot::kRight : Plot::kLeft;
  const int edge = plot_->Edge(side, 0, size_.height) + (side == Plot::kRight ? gap_ : -gap_);
  const int width = std::max(place ? MostBeside() : RoomBeside(side, edge), indent + height);
  // Some letters of a name must remain, as along the axes.
  const auto longest = std::ranges::max_element(chart_.legends(), {}, &std::string::size);
  if (isClose_ && canvas_.Measure(longest->substr(0, 4), look.font).width > width - indent) return;
  const Legend legend(*this, look, indent, width, static_cast<size_t>(std::max(room / height, 1)));

  const Point first = plot_->At(PlotPointOf(chart_, 0)), second = plot_->At(PlotPointOf(chart_, 1));
  const int rows = static_cast<int>(legend.rows);
  const int usual = isClose_ ? height * 3 / 2 : second.y - first.y;
  const int step = std::max(std::min(usual, room / rows), height);
  const Size size = {static_cast<int>(legend.columns) * legend.columnWidth - betweenNames_,
                     (rows - 1) * step + height};
  const Point begin = place ? PointOf(*place) : first;
  Box block = Inside({begin.x, begin.y - height / 2, size.width, size.height});
  if (isClose_) {  // at the upper end of the box, in the middle, or at the lower end
    const int upper = plot_->At({0, 1, -1}).y, lower = plot_->At({0, -1, 1}).y;
    block.y = upper + (lower - upper - size.height) * ((chart_.legendPlace - 1) % 3) / 2;
  }
  if (!place) {
    block.y = std::max(std::min(block.y, top + room - block.height), top);
    block = Settled(Free(block, side));
  }
  for (size_t i = 0; i < legend.names.size(); ++i) {
    const std::string& name = legend.names[i];
    const bool isRest = !legend.hasAll && i + 1 == legend.names.size();
    const Point at = {block.x + static_cast<int>(i / legend.rows) * legend.columnWidth,
                      block.y + static_cast<int>(i % legend.rows) * step};
    labels.push_back({.set = isRest ? 0 : static_cast<int>(i) + 1,
                      .box = {at.x, at.y, indent + canvas_.Measure(name, look.font).width, height},
                      .at = {at.x + indent, at.y},
                      .text = name,
                      .look = look,
                      .square = isRest || name.empty() ? 0 : square,
                      .squareColour = colours_.OfSet(static_cast<int>(i) + 1)});
  }
}

}  // namespace vlt::gui
