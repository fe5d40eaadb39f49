// Columns, bars, stacks, lines, points, areas and ribbons. Shapes drawn later cover those behind them: rows
// are drawn from back to front, each from left to right, stacks from the lower end up.
//
// If there are more values than columns of points, only those are drawn that change the picture.
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "controls/kinds/chart/shapes.h"

namespace vlt::gui {
namespace {

bool HasColumns(ChartKind kind) {
  return kind == ChartKind::kColumn || kind == ChartKind::kBar || kind == ChartKind::kStack;
}

// Position of a set in the depth of the box, from -1 to 1.
struct Row {
  double behind, front;
};

// Part of a pile, which contains the values of one item on top of each other. Columns are piles of one part.
struct Part {
  int set;
  double low, high;  // from -1 to 1
};
struct Pile {
  double from, to;  // position on the axis of items, from -1 to 1
  std::vector<Part> parts;

  Part Whole() const {
    Part whole = parts.front();
    for (const Part& part : parts)
      whole.low = std::min(whole.low, part.low), whole.high = std::max(whole.high, part.high);
    return whole;
  }
};

// The covered range of each column of points, or of each row for bars.
class Cover {
 public:
  // Returns false if the whole range is covered already.
  bool Add(int first, int count, int from, int to) {
    bool isNew = false;
    for (int at = first; at < first + std::max(count, 1); ++at) {
      const auto [place, isFirst] = covered_.try_emplace(at, from, to);
      auto& [low, high] = place->second;
      isNew = isNew || isFirst || from < low || to > high;
      low = std::min(low, from), high = std::max(high, to);
    }
    return isNew;
  }

 private:
  std::unordered_map<int, std::pair<int, int>> covered_;
};

class Shapes {
 public:
  Shapes(const Chart& chart, const ChartColours& colours, const Plot& plot, const Axes& axes,
         std::vector<Mark>& marks)
      : chart_(chart),
        colours_(colours),
        plot_(plot),
        axes_(axes),
        marks_(marks),
        isBar_(chart.kind == ChartKind::kBar),
        step_(axes.items.IsFlat()
                  ? plot.width()
                  : (isBar_ ? plot.height() : plot.width()) / (axes.items.high - axes.items.low)),
        grain_(chart.IsFree() && step_ < 1 ? 2 : 1),
        base_(axes.values.At(std::clamp(0.0, axes.values.low, axes.values.high))) {}

  void Add() {
    const int count = static_cast<int>(chart_.sets().size());
    if (HasColumns(chart_.kind)) return chart_.isDeep ? AddSolids(count) : AddFlatPiles(count);
    for (int set = 1; set <= count; ++set) {
      if (Values(set).empty()) continue;
      const Row row = RowOf(set);
      switch (chart_.kind) {
        case ChartKind::kArea:
          chart_.isDeep ? AddBody(set, row) : AddArea(set);
          break;
        case ChartKind::kRibbon:
          chart_.isDeep ? AddStrips(set, row) : AddLine(set, row.behind);
          break;
        case ChartKind::kScatter:
          AddPoints(set, row.behind);
          break;
        default:
          AddLine(set, row.behind);
      }
    }
  }

 private:
  const std::vector<double>& Values(int set) const {
    return chart_.sets()[static_cast<size_t>(set - 1)];
  }
  double ItemAt(size_t index) const {
    return axes_.items.At(axes_.first + static_cast<double>(index));
  }
  Row RowOf(int set) const;
  int PlaceOf(double item) const {  // position on the axis of items
    const Point place = plot_.At(isBar_ ? PlotPoint{-1, item, 1} : PlotPoint{item, -1, 1});
    return (isBar_ ? place.y : place.x) / grain_;
  }

  // --- Columns ---
  Part PartOf(int set, double value) const {
    const double end = axes_.values.At(std::clamp(value, axes_.values.low, axes_.values.high));
    return {set, std::min(end, base_), std::max(end, base_)};
  }
  Pile StackAt(size_t item) const;
  Pile ColumnAt(size_t item, int set) const;  // in a flat chart
  Box FlatBox(const Pile& pile, const Part& part) const;
  void AddFlatPile(const Pile& pile, Cover& cover);
  void AddFlatPiles(int sets);
  void AddSolids(int sets);
  void AddSolid(const Pile& pile, Row row);

  // --- Lines ---
  struct Step {
    double x, y;
  };
  std::vector<Step> PathOf(int set) const;
  void AddLine(int set, double depth);
  void AddPoints(int set, double depth);
  void AddArea(int set);
  void AddStrip(int set, Step from, Step to, Row row);
  void AddStrips(int set, Row row);
  void AddBody(int set, Row row);

  const Chart& chart_;
  const ChartColours& colours_;
  const Plot& plot_;
  const Axes& axes_;
  std::vector<Mark>& marks_;
  const bool isBar_;
  const double step_;  // distance between two items, in points
  // Lines are two points wide, so many values need no finer columns. If the program has placed parts of the
  // chart itself, columns of one point are used.
  const int grain_;
  const double base_;  // the zero line, or the end of the axis nearest to it
};

Row Shapes::RowOf(int set) const {
  const double sets = static_cast<double>(chart_.sets().size()), number = set;
  const bool isThin = chart_.kind == ChartKind::kLine || chart_.kind == ChartKind::kScatter;
  if (chart_.kind == ChartKind::kStack) return {-1, 1};
  if (chart_.indexMode == 3) {
    const Scale rows = isThin ? Scale{1, sets} : Scale{0.5, sets + 0.5};
    return isThin ? Row{rows.At(number), rows.At(number)}
                  : Row{rows.At(number - 0.5), rows.At(number + 0.5)};
  }
  if (isThin) return {Scale{0, sets}.At(number - 1), 0};
  // There is a gap before the last row.
  const bool hasGap = !HasColumns(chart_.kind) && chart_.indexMode == 1;
  const Scale rows = {0, hasGap ? 2 * sets : 2 * sets - 1};
  return {rows.At(2 * number - 2), rows.At(2 * number - 1)};
}

// --- Columns ---

Pile Shapes::StackAt(size_t item) const {
  const double place = axes_.first + static_cast<double>(item);
  Pile pile = {axes_.items.At(place - 0.5), axes_.items.At(place + 0.5), {}};
  double above = 0, below = 0;
  std::vector<Part> under;
  for (int set = 1; set <= static_cast<int>(chart_.sets().size()); ++set) {
    const double value = item < Values(set).size() ? Values(set)[item] : 0;
    if (value == 0) continue;
    double& end = value < 0 ? below : above;
    const double from = end;
    end += value;
    const Part part = {set, axes_.values.At(std::min(from, end)),
                       axes_.values.At(std::max(from, end))};
    (value < 0 ? under : pile.parts).push_back(part);
  }
  pile.parts.insert(pile.parts.begin(), under.rbegin(), under.rend());
  return pile;
}

Pile Shapes::ColumnAt(size_t item, int set) const {
  const int sets = static_cast<int>(chart_.sets().size());
  const double start = axes_.first + static_cast<double>(item) - 0.5;
  const double value = item < Values(set).size() ? Values(set)[item] : 0;
  if (value == 0) return {};
  // With space on both sides, there is half a column on each side of an item's columns.
  double from = start, width = 1;
  if (chart_.indexMode == 1) width = 1.0 / (sets + 1), from = start + (set - 0.5) * width;
  if (chart_.indexMode == 2) width = 1.0 / sets, from = start + (set - 1) * width;
  return {axes_.items.At(from), axes_.items.At(from + width), {PartOf(set, value)}};
}

Box Shapes::FlatBox(const Pile& pile, const Part& part) const {
  const Point a =
      plot_.At(isBar_ ? PlotPoint{part.low, pile.from, 1} : PlotPoint{pile.from, part.low, 1});
  const Point b =
      plot_.At(isBar_ ? PlotPoint{part.high, pile.to, 1} : PlotPoint{pile.to, part.high, 1});
  return {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(b.x - a.x), std::abs(b.y - a.y)};
}

void Shapes::AddFlatPile(const Pile& pile, Cover& cover) {
  if (pile.parts.empty()) return;
  const Box whole = FlatBox(pile, pile.Whole());
  const bool isSeen = isBar_ ? cover.Add(whole.y, whole.height, whole.x, whole.right())
                             : cover.Add(whole.x, whole.width, whole.y, whole.bottom());
  if (!isSeen) return;
  // Compares the exact width, because equal columns may be rounded differently.
  const double width = (pile.to - pile.from) / 2 * (isBar_ ? plot_.height() : plot_.width());
  const bool hasEdge = width >= kNarrow;
  for (auto part = pile.parts.rbegin(); part != pile.parts.rend(); ++part) {
    Box box = FlatBox(pile, *part);
    // Neighbours share the line between them.
    if (hasEdge || !isBar_) ++box.height;
    if (hasEdge || isBar_) ++box.width;
    box = {box.x, box.y, std::max(box.width, 1), std::max(box.height, 1)};
    const Rgb colour = colours_.OfSet(part->set);
    const Pen edge = hasEdge ? EdgeOf(colour, std::min(box.width, box.height)) : Pen{Pen::kNone};
    marks_.push_back({part->set, {.box = box}, edge, Filled(colour), false});
  }
}

// Draws from the last pile to the first, so that covered ones can be omitted.
void Shapes::AddFlatPiles(int sets) {
  Cover cover;
  const size_t first = marks_.size();
  for (size_t item = axes_.count; item-- > 0;) {
    if (chart_.kind == ChartKind::kStack) {
      AddFlatPile(StackAt(item), cover);
    } else {
      for (int set = sets; set > 0; --set) AddFlatPile(ColumnAt(item, set), cover);
    }
  }
  std::reverse(marks_.begin() + static_cast<ptrdiff_t>(first), marks_.end());
}

// Merges piles in the same column of points.
void Shapes::AddSolids(int sets) {
  const bool isStack = chart_.kind == ChartKind::kStack;
  for (int set = 1; set <= (isStack ? 1 : sets); ++set) {
    const Row row = RowOf(set);
    Pile waiting;
    int place = 0;
    const size_t count = isStack ? axes_.count : Values(set).size();
    for (size_t item = 0; item < count; ++item) {
      Pile next;
      if (isStack) {
        next = StackAt(item);
      } else {
        const double middle = axes_.first + static_cast<double>(item);
        next = {axes_.items.At(middle - 0.5),
                axes_.items.At(middle + 0.5),
                {PartOf(set, Values(set)[item])}};
      }
      if (next.parts.empty()) continue;
      const int nextPlace = PlaceOf(next.from);
      if (!waiting.parts.empty() && nextPlace == place) {
        const Part old = waiting.Whole(), added = next.Whole();
        if (added.high - added.low > old.high - old.low) waiting.parts = next.parts;
        if (!isStack)
          waiting.parts[0] = {set, std::min(old.low, added.low), std::max(old.high, added.high)};
        waiting.to = next.to;
        continue;
      }
      AddSolid(waiting, row);
      waiting = std::move(next);
      place = nextPlace;
    }
    AddSolid(waiting, row);
  }
}

void Shapes::AddSolid(const Pile& pile, Row row) {
  for (const Part& part : pile.parts) {
    if (part.low == part.high) continue;
    const double left = isBar_ ? part.low : pile.from, right = isBar_ ? part.high : pile.to;
    const double lower = isBar_ ? pile.from : part.low, upper = isBar_ ? pile.to : part.high;
    auto corner = [&](double x, double y, double z) { return plot_.At({x, y, z}); };
    const Point leftTop = corner(left, upper, row.front),
                rightTop = corner(right, upper, row.front);
    const Point rightFoot = corner(right, lower, row.front),
                behind = corner(right, upper, row.behind);
    auto face = [&](std::vector<Point> corners) {
      marks_.push_back(Polygon(part.set, std::move(corners), colours_.OfSet(part.set), step_));
    };
    face({leftTop, rightTop, behind, corner(left, upper, row.behind)});
    face({rightTop, rightFoot, corner(right, lower, row.behind), behind});
    face({leftTop, rightTop, rightFoot, corner(left, lower, row.front)});
  }
}

// --- Lines ---

// If many values share a column of points, keeps the first, the last, the lowest and the highest.
std::vector<Shapes::Step> Shapes::PathOf(int set) const {
  const std::vector<double>& values = Values(set);
  std::vector<Step> path;
  auto add = [&](size_t index) { path.push_back({ItemAt(index), axes_.values.At(values[index])}); };
  if (step_ >= 1) {
    for (size_t i = 0; i < values.size(); ++i) add(i);
    return path;
  }
  const auto columnOf = [step = step_ / grain_](size_t index) {
    return std::floor(static_cast<double>(index) * step);
  };
  for (size_t begin = 0; begin < values.size();) {
    const double column = columnOf(begin);
    size_t end = begin, low = begin, high = begin;
    for (; end < values.size() && columnOf(end) == column; ++end) {
      if (values[end] < values[low]) low = end;
      if (values[end] > values[high]) high = end;
    }
    size_t chosen[] = {begin, std::min(low, high), std::max(low, high), end - 1};
    for (size_t i = 0; i < std::size(chosen); ++i)
      if (i == 0 || chosen[i] != chosen[i - 1]) add(chosen[i]);
    begin = end;
  }
  return path;
}

// A single value is drawn as a dot.
void Shapes::AddLine(int set, double depth) {
  if (chart_.kind == ChartKind::kLine && Values(set).size() == 1) return AddPoints(set, depth);
  std::vector<Point> points;
  for (const Step& step : PathOf(set)) points.push_back(plot_.At({step.x, step.y, depth}));
  if (chart_.kind == ChartKind::kRibbon && points.size() < 2) return;
  marks_.push_back(Line(set, std::move(points), colours_.OfSet(set)));
  marks_.back().isSmooth = step_ >= 1;  // otherwise nearly all lines are vertical
}

void Shapes::AddPoints(int set, double depth) {
  constexpr double kShare = 0.025;  // share of the box
  const int radius =
      std::max(static_cast<int>(std::min(plot_.width(), plot_.height()) * kShare), 2);
  const int cell = step_ >= 1 ? 1 : radius / 2;
  const Rgb colour = colours_.OfSet(set);
  std::unordered_set<int64_t> taken;
  for (size_t i = 0; i < Values(set).size(); ++i) {
    const Point at = plot_.At({ItemAt(i), axes_.values.At(Values(set)[i]), depth});
    if (!taken.insert(int64_t{at.x / cell} << 32 | at.y / cell).second) continue;
    const Box box = {at.x - radius, at.y - radius, 2 * radius + 1, 2 * radius + 1};
    marks_.push_back(
        {set, {.kind = Outline::kEllipse, .box = box}, EdgeOf(colour, step_), Filled(colour)});
  }
}

void Shapes::AddArea(int set) {
  const std::vector<Step> path = PathOf(set);
  std::vector<Point> corners = {plot_.At({path.front().x, base_, 1})};
  for (const Step& step : path) corners.push_back(plot_.At({step.x, step.y, 1}));
  corners.push_back(plot_.At({path.back().x, base_, 1}));
  marks_.push_back(Polygon(set, std::move(corners), colours_.OfSet(set), step_));
  marks_.back().isSmooth = step_ >= 1;
}

void Shapes::AddStrip(int set, Step from, Step to, Row row) {
  marks_.push_back(
      Polygon(set,
              {plot_.At({from.x, from.y, row.front}), plot_.At({to.x, to.y, row.front}),
               plot_.At({to.x, to.y, row.behind}), plot_.At({from.x, from.y, row.behind})},
              colours_.OfSet(set), step_));
}

void Shapes::AddStrips(int set, Row row) {
  const std::vector<Step> path = PathOf(set);
  for (size_t i = 1; i < path.size(); ++i) AddStrip(set, path[i - 1], path[i], row);
}

// Adds an area with depth. The parts below the zero line are drawn first, covered by the zero line; then the
// parts above it, the right end and the front.
void Shapes::AddBody(int set, Row row) {
  const std::vector<Step> path = PathOf(set);
  if (path.size() < 2) return;
  // With an additional step at each crossing of the zero line.
  std::vector<Step> whole = {path.front()};
  for (size_t i = 1; i < path.size(); ++i) {
    const Step from = path[i - 1], to = path[i];
    const double above = from.y - base_, next = to.y - base_;
    if (above * next < 0)
      whole.push_back({from.x + (to.x - from.x) * above / (above - next), base_});
    whole.push_back(to);
  }
  for (const bool isBelow : {true, false}) {
    for (size_t i = 1; i < whole.size(); ++i) {
      const Step from = whole[i - 1], to = whole[i];
      if ((from.y < base_ || to.y < base_) != isBelow) continue;
      AddStrip(set, from, to, row);
      if (isBelow) AddStrip(set, {from.x, base_}, {to.x, base_}, row);
    }
  }
  AddStrip(set, {path.back().x, base_}, path.back(), row);
  std::vector<Point> front = {plot_.At({path.front().x, base_, row.front})};
  for (const Step& step : path) front.push_back(plot_.At({step.x, step.y, row.front}));
  front.push_back(plot_.At({path.back().x, base_, row.front}));
  marks_.push_back(Polygon(set, std::move(front), colours_.OfSet(set), step_));
}

}  // namespace

double RoundStep::Size() const {
  return power < 0 ? times / std::pow(10, -power) : times * std::pow(10, power);
}

// Extends the axis to round numbers, with the smallest step for which ten steps are enough.
static std::optional<RoundStep> RoundEnds(Scale& values) {
  constexpr double kMost = 10, kLeast = 1e-290;  // smaller steps aren't exact
  constexpr double kSlip = 1e-9;                 // tolerance for rounding errors
  const double length = values.high - values.low;
  if (!(length > kLeast)) return std::nullopt;
  for (int power = static_cast<int>(std::floor(std::log10(length / kMost)));; ++power) {
    for (const int times : {1, 2, 5}) {
      const RoundStep step = {times, power};
      const double size = step.Size();
      const double first = std::floor(values.low / size + kSlip);
      const double last = std::ceil(values.high / size - kSlip);
      if (last - first > kMost) continue;
      values = {first * size, last * size};
      return step;
    }
  }
}

Axes::Axes(const Chart& chart) : count(chart.longest()) {
  const bool isSum = chart.kind == ChartKind::kStack, hasWidth = HasColumns(chart.kind);
  const Range range = isSum ? chart.Sums() : chart.Values();
  values = {range.low, range.high};
  if (values.low == 0 && values.high == 0 && !chart.wishedLow && !chart.wishedHigh)
    values.high = 10;
  if (!chart.wishedLow && !chart.wishedHigh) step = RoundEnds(values);
  const auto last = static_cast<double>(count);
  switch (chart.indexMode) {
    case 2:
      first = hasWidth ? 0.5 : 0;
      items = {0, hasWidth ? last : last - 1};
      break;
    case 3:
      items = hasWidth ? Scale{0.5, last + 0.5} : Scale{1, last};
      break;
    default:
      items = {0, last + 1};
  }
}

Pen EdgeOf(Rgb colour, double width) {
  return {.colour = width >= kNarrow ? EdgeColour(colour) : colour};
}

// Returns the thickness of a polygon. If it is seen from the side, its edge would cover all of it.
static double Thickness(std::span<const Point> corners) {
  double area = 0, longest = 1;
  for (size_t i = 0, j = corners.size() - 1; i < corners.size(); j = i++) {
    const Point a = corners[j], b = corners[i];
    area += double(a.x) * b.y - double(b.x) * a.y;
    longest = std::max(longest, std::hypot(b.x - a.x, b.y - a.y));
  }
  return std::abs(area) / 2 / longest;
}

Mark Polygon(int set, std::vector<Point> corners, Rgb colour, double width) {
  width = std::min(width, Thickness(corners));
  return {set,
          {.kind = Outline::kPolygon, .points = std::move(corners)},
          EdgeOf(colour, width),
          Filled(colour)};
}

Mark Line(int set, std::vector<Point> points, Rgb colour) {
  return {set, {.kind = Outline::kPolygon, .points = std::move(points)}, {.colour = colour}, {}};
}

void AddShapes(const Chart& chart, const ChartColours& colours, const Plot& plot, const Axes& axes,
               std::vector<Mark>& marks) {
  Shapes(chart, colours, plot, axes, marks).Add();
}

}  // namespace vlt::gui
