#include "controls/kinds/chart/texts.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/text.h"
#include "drawing/text.h"

namespace vlt::gui {
namespace {

constexpr double kTick = 0.06;      // its length, where 2 is the whole box
constexpr int kNearestTicks = 4;    // points
constexpr double kAxisLetters = 5;  // in percent of the chart
constexpr int kSteps = 10;          // between the ends of an axis of values
constexpr double kLetters = 13;     // the lowest that everybody can read
constexpr int kGap = 2;             // between texts, and to the box
constexpr double kMostMargin = 85;  // of both sides together, in percent

// Whole numbers from a million on, six digits below.
std::string NumberText(double value) {
  constexpr double kMillion = 1e6, kLongest = 1e15;
  const bool isWhole = std::abs(value) >= kMillion && std::abs(value) < kLongest;
  char text[32];
  const char* end =
      isWhole ? std::to_chars(text, std::end(text), std::llround(value)).ptr
              : std::to_chars(text, std::end(text), value, std::chars_format::general, 6).ptr;
  return std::string(text, static_cast<size_t>(end - text));
}

bool Touch(Box a, Box b) {
  return !a.Common(b).IsEmpty();
}

// Where the names of the sets begin, in percent of half the box, for flat and deep pies and flat and deep others.
// Each stands 20 below the one before.
constexpr double kLegendStep = 20, kLegendRise = 15;
struct LegendSpot {
  double x, y, z;
};
constexpr LegendSpot kLegendSpots[][4] = {
    {{-190, 130, -130}, {-175, 140, -180}, {-190, 125, 0}, {-240, 100, 0}},
    {{-190, 20, 0}, {-175, 20, 0}, {-190, 20, 0}, {-240, -40, 0}},
    {{-190, -180, 70}, {-175, -180, 80}, {-190, -125, 0}, {-240, -180, 0}},
    {{110, 195, -140}, {110, 195, -180}, {120, 125, 0}, {150, 195, 0}},
    {{110, 20, 0}, {110, 20, 0}, {120, 20, 0}, {150, 30, 0}},
    {{110, -120, 80}, {110, -120, 100}, {120, -125, 0}, {150, -120, 0}}};

Spot LegendSpotOf(const Chart& chart, size_t index) {
  const bool isPie = chart.kind == ChartKind::kPie;
  const bool isLow =
      chart.legendPlace == Chart::kBottomLeft || chart.legendPlace == Chart::kBottomRight;
  const LegendSpot& first = kLegendSpots[chart.legendPlace - 1][(isPie ? 0 : 2) + chart.isDeep];
  const double down = kLegendStep * static_cast<double>(index);
  const double rise = isLow ? kLegendRise * static_cast<double>(chart.legends().size() - 1) : 0;
  return {first.x / 100, (first.y + rise - down) / 100,
          (first.z + (isPie ? (chart.isDeep ? 2 : 1) * down : 0)) / 100};
}

}  // namespace

// Where a text stands that has no place of its own: which of its ends is at the spot (-1: the last one, 0: its
// middle), and where it goes when something is there already.
struct Texts::Anchor {
  Spot spot;
  int across = 0, down = 0;
  Plot::Side away = Plot::kUpper;
  bool isTurned = false;
  bool isAlone = false;  // nothing stands beside it, as far as the box reaches
};

struct Texts::Tick {
  double at;  // along the axis, from -1 to 1
  std::string text;
  bool hasGrid = true;
};

Texts::Texts(const Chart& chart, Size size, const Font& font, Canvas& canvas)
    : chart_(chart), size_(size), font_(font), canvas_(canvas) {}

TextLook Texts::LookOf(ChartText::Part part, double percent) const {
  const ChartText& text = chart_.texts[part];
  TextLook look = {.font = text.font.value_or(font_), .colour = text.colour.value_or(kBlack)};
  look.filled = !chart_.wallpaper.IsEmpty();
  if (text.growsWithChart) {
    const bool isTall = size_.height > size_.width;
    const double height = isTall ? size_.width * percent / 120 : size_.height * percent / 150;
    look.font.height = std::max(std::floor(height), kLetters);
    look.font.ofLetters = true;
  } else {
    look.font.height = look.font.height * 4 / 3;  // its points are taken for those of a printer
  }
  return look;
}

std::string Texts::Shortened(std::string text, const Font& font, int width) const {
  for (char& c : text)
    if (static_cast<uint8_t>(c) < ' ') c = ' ';
  if (canvas_.Measure(text, font).width <= width) return text;
  size_t fits = 0, tooLong = text.size();
  while (fits + 1 < tooLong) {
    const size_t middle = (fits + tooLong) / 2;
    const bool does = canvas_.Measure(text.substr(0, middle) + '\x85', font).width <= width;
    (does ? fits : tooLong) = middle;
  }
  return std::string(TrimRight(text.substr(0, fits))) + '\x85';
}

Box Texts::Free(Box box, Plot::Side away) const {
  const bool isLevel = away == Plot::kUpper || away == Plot::kLower;
  auto leave = [&](int first, int last) {
    int& at = isLevel ? box.y : box.x;
    const int length = isLevel ? box.height : box.width;
    const bool isBack = away == Plot::kUpper || away == Plot::kLeft;
    const int gap = isLevel ? 0 : kGap;  // lines have one of their own
    at = isBack ? std::min(at, first - gap - length) : std::max(at, last + gap);
  };
  const int edge = plot_->Edge(away, isLevel ? box.x : box.y, isLevel ? box.right() : box.bottom());
  leave(edge, edge);
  for (size_t i = 0; i < labels.size(); ++i) {
    const Box other = labels[i].box;
    if (!Touch(box, other)) continue;
    leave(isLevel ? other.y : other.x, isLevel ? other.bottom() : other.right());
    i = static_cast<size_t>(-1);  // it may have come upon one that was free before
  }
  return box;
}

// --- Axes ---

// Across the box, and a little beyond it.
struct Texts::TickLine {
  Spot behind, front, end;

  TickLine(Side side, double at) {
    constexpr double kEnd = 1 + kTick;
    if (side == kBottom) *this = {{at, -1, -1}, {at, -1, 1}, {at, -kEnd, 1}};
    if (side == kLeft) *this = {{-1, at, -1}, {-1, at, 1}, {-kEnd, at, 1}};
    if (side == kRight) *this = {{1, at, -1}, {1, at, -1}, {kEnd, at, -1}};
  }
  TickLine(Spot b, Spot f, Spot e) : behind(b), front(f), end(e) {}
};

void Texts::PlaceAxis(const std::vector<Tick>& ticks, Side side, std::optional<Rgb> colour) {
  TextLook look = LookOf(ChartText::kPoints, kAxisLetters);
  if (colour) look.colour = *colour;
  std::optional<Point> before;
  for (const Tick& tick : ticks) {
    const TickLine line(side, tick.at);
    const Point behind = plot_->At(line.behind), front = plot_->At(line.front),
                end = plot_->At(line.end);
    if (before &&
        std::max(std::abs(front.x - before->x), std::abs(front.y - before->y)) < kNearestTicks)
      continue;
    before = front;
    if (tick.hasGrid && behind != front) lines.push_back(Line(0, {behind, front}, kBlack));
    lines.push_back(Line(0, {front, end}, kBlack));
    if (tick.text.empty()) continue;
    const std::string text = Shortened(tick.text, look.font, size_.width * 2 / 5);
    const Size size = canvas_.Measure(text, look.font);
    const Point at = side == kBottom ? Point{end.x - size.width / 2, end.y + 1}
                     : side == kLeft ? Point{end.x - size.width - kGap, end.y - size.height / 2}
                                     : Point{end.x + kGap + 1, end.y - size.height / 2};
    const Box box = {at.x, at.y, size.width, size.height};
    const Box around = {box.x - 2 * kGap, box.y, box.width + 4 * kGap, box.height};
    if (std::ranges::any_of(labels, [&](const Label& l) { return Touch(around, l.box); })) continue;
    labels.push_back({.box = box, .at = at, .text = text, .look = look});
  }
}

// Ten steps away from zero on both sides, and one tick at each end; every second one has its number.
std::vector<Texts::Tick> Texts::ValueTicks(const Scale& scale) {
  std::vector<Tick> ticks;
  if (scale.IsFlat()) return ticks;
  auto run = [&](double from, double to) {
    const double step = (to > from ? 1 : -1) * (scale.high - scale.low) / kSteps;
    int count = from == 0 && to < 0 && scale.high > 0;  // zero has its tick already
    for (double at = from + count * step; (to - at) / step > 1e-6; at = from + ++count * step)
      ticks.push_back({scale.At(at), count % 2 ? "" : NumberText(at), count % 2 == 0});
    ticks.push_back({scale.At(to), NumberText(to), count % 2 == 0});
  };
  if (scale.high > 0) run(std::max(scale.low, 0.0), scale.high);
  if (scale.low < 0) run(std::min(scale.high, 0.0), scale.low);
  return ticks;
}

// The next of 1, 2, 5, 10, 20 ...
static double RoundUp(double step) {
  for (double unit = 1;; unit *= 10)
    for (const double round : {unit, 2 * unit, 5 * unit})
      if (round >= step) return round;
}

// Of many items those with round numbers have a tick, and fewer of them their number.
std::vector<Texts::Tick> Texts::ItemTicks(const Axes& axes) const {
  std::vector<Tick> ticks;
  const std::vector<std::string>& names = chart_.pointTexts();
  const double first = std::ceil(axes.items.low + (chart_.indexMode == 1));
  const double last = std::floor(axes.items.high - (chart_.indexMode == 1));
  if (last < first) return ticks;
  const bool isUpright = chart_.kind == ChartKind::kBar;
  const Size widest =
      canvas_.Measure(NumberText(last), LookOf(ChartText::kPoints, kAxisLetters).font);
  const double length = isUpright ? plot_->height() : plot_->width();
  const double between = axes.items.IsFlat() ? length : length / (axes.items.high - axes.items.low);
  auto stepFor = [&](double points) { return RoundUp(points / std::max(between, 1e-3)); };
  const double step = stepFor(kNearestTicks);
  const double labelled =
      names.empty() ? stepFor(isUpright ? widest.height : widest.width + 4 * kGap) : step;
  for (double at = step > 1 ? step : first; at <= last; at += step) {
    const auto name = static_cast<size_t>(at - first);
    const bool hasText = std::fmod(at, labelled) == 0;
    ticks.push_back({axes.items.At(at),
                     !hasText              ? ""
                     : names.empty()       ? NumberText(at)
                     : name < names.size() ? names[name]
                                           : "",
                     hasText});
  }
  return ticks;
}

void Texts::PlaceStackTexts(const Axes& axes) {
  std::vector<Tick> ticks;
  double above = 0, below = 0;
  const size_t count = std::min(chart_.stackTexts().size(), chart_.sets().size());
  for (size_t i = 0; i < count; ++i) {
    const double value = chart_.sets()[i].empty() ? 0 : chart_.sets()[i][0];
    double& end = value < 0 ? below : above;
    end += value;
    ticks.push_back({axes.values.At(end), chart_.stackTexts()[i], false});
  }
  PlaceAxis(ticks, kRight, chart_.axisColours[1]);
}

// --- Titles ---

void Texts::PlaceTitle(ChartText::Part part, double percent, const Anchor& anchor,
                       size_t mostLines) {
  const ChartText& title = chart_.texts[part];
  if (title.text.empty()) return;
  TextLook look = LookOf(part, percent);
  const int room = (anchor.isTurned ? size_.height : size_.width) - 2 * kGap;

  // The last line takes all that is left.
  std::vector<std::string> texts;
  const std::vector<std::string_view> parts = BreakText(canvas_, title.text, look.font, room);
  for (size_t i = 0; i < std::min(parts.size(), mostLines); ++i) {
    const size_t at = static_cast<size_t>(parts[i].data() - title.text.data());
    const bool isLast = i + 1 == mostLines;
    texts.push_back(
        Shortened(isLast ? title.text.substr(at) : std::string(parts[i]), look.font, room));
  }
  Size whole;
  for (const std::string& text : texts) {
    const Size size = canvas_.Measure(text, look.font);
    whole = {std::max(whole.width, size.width), whole.height + size.height};
  }
  const int lineHeight = whole.height / static_cast<int>(texts.size());
  if (anchor.isTurned) std::swap(whole.width, whole.height);

  const bool isPie = chart_.kind == ChartKind::kPie;
  Spot spot = anchor.spot;
  if (title.place) {
    const double across = title.place->across / 100, up = title.place->up / 100;
    spot = isPie ? Spot{across, 0, -up} : Spot{across, up, -1};
  }
  const Point at = plot_->At(spot);
  auto begin = [](int place, int length, int end) { return place - length * (1 - end) / 2; };
  Box box = {begin(at.x, whole.width, anchor.across), begin(at.y, whole.height, anchor.down),
             whole.width, whole.height};
  if (!title.place) {
    // Along the box it stays in the chart, away from it the margin grows.
    if (anchor.away == Plot::kUpper || anchor.away == Plot::kLower)
      box.x = std::max(std::min(box.x, size_.width - box.width - kGap), kGap);
    else
      box.y = std::max(std::min(box.y, size_.height - box.height - kGap), kGap);
    const int left = plot_->At({-1, -1, 1}).x, right = plot_->At({1, -1, 1}).x;
    const Box row = {left, box.y, right - left, box.height};
    const Box free = Free(anchor.isAlone ? box.Around(row) : box, anchor.away);
    box = anchor.isAlone ? Box{box.x, free.y, box.width, box.height} : free;
  }
  if (anchor.isTurned) {
    look.font.angle = 90;
    labels.push_back({.box = box, .at = {box.x, box.bottom()}, .text = texts[0], .look = look});
    labels.back().isPlaced = title.place.has_value();
    return;
  }
  for (size_t i = 0; i < texts.size(); ++i) {
    const int width = canvas_.Measure(texts[i], look.font).width;
    const Point begins = {box.x + (box.width - width) / 2,
                          box.y + static_cast<int>(i) * lineHeight};
    labels.push_back({.box = {begins.x, begins.y, width, lineHeight},
                      .at = begins,
                      .text = texts[i],
                      .look = look,
                      .isPlaced = title.place.has_value()});
  }
}

void Texts::PlaceLegend() {
  const std::vector<std::string>& names = chart_.legends();
  if (names.empty()) return;
  const TextLook look = LookOf(ChartText::kLegends, 4);
  const std::optional<ChartText::Place>& place = chart_.texts[ChartText::kLegends].place;
  const int height = canvas_.Measure("X", look.font).height, square = height * 2 / 3;
  const size_t count =
      std::min(names.size(), static_cast<size_t>(std::max(size_.height / height, 1)));
  std::vector<Label> entries;
  Box block;
  for (size_t i = 0; i < count; ++i) {
    const std::string text = Shortened(names[i], look.font, size_.width * 2 / 5);
    Spot spot = LegendSpotOf(chart_, i);
    if (place) {
      const double across = place->across / 100, down = kLegendStep * static_cast<double>(i);
      const double up = (place->up - down) / 100;
      spot = chart_.kind == ChartKind::kPie ? Spot{across, 0, -up} : Spot{across, up, -1};
    }
    const Point at = plot_->At(spot);
    Box box = {at.x, at.y - height / 2, square + 2 * kGap + canvas_.Measure(text, look.font).width,
               height};
    if (!entries.empty()) box.y = std::max(box.y, entries.back().box.bottom());
    entries.push_back({.set = static_cast<int>(i) + 1,
                       .box = box,
                       .at = {box.x + square + 2 * kGap, box.y},
                       .text = text,
                       .look = look,
                       .square = text.empty() ? 0 : square,
                       .isPlaced = place.has_value()});
    block = block.Around(box);
  }
  if (!place) {
    Box moved = block;
    moved.x = std::max(std::min(moved.x, size_.width - moved.width - kGap), kGap);
    moved.y = std::max(std::min(moved.y, size_.height - moved.height), 0);
    moved = Free(moved, chart_.legendPlace >= Chart::kTopRight ? Plot::kRight : Plot::kLeft);
    for (Label& entry : entries) entry.Move(moved.x - block.x, moved.y - block.y);
  }
  labels.insert(labels.end(), entries.begin(), entries.end());
}

// --- All of them ---

void Texts::Place(const Plot& plot, const Axes* axes) {
  using T = ChartText;
  plot_ = &plot;
  lines.clear();
  labels.clear();
  const bool isBar = chart_.kind == ChartKind::kBar;
  if (axes) {
    const std::vector<Tick> values = ValueTicks(axes->values);
    const std::vector<Tick> items = ItemTicks(*axes);
    PlaceAxis(isBar ? values : items, kBottom, chart_.axisColours[0]);
    PlaceAxis(isBar ? items : values, kLeft, chart_.axisColours[1]);
    if (chart_.kind == ChartKind::kStack && axes->count == 1) PlaceStackTexts(*axes);
    const auto [across, up, deep] = chart_.titlePlaces;
    PlaceTitle(T::kUp, 4,
               up == Chart::kUpLeft ? Anchor{{-1.25, -1, 1.25}, -1, -1, Plot::kLeft, true}
                                    : Anchor{{1.25, 1, -1.25}, 1, 1, Plot::kRight, true});
    PlaceTitle(T::kAcross, 4,
               across == Chart::kAcrossBottom ? Anchor{{-1, -1.25, 1.25}, 1, 1, Plot::kLower}
                                              : Anchor{{1, 1.2, -1.2}, -1, -1, Plot::kUpper});
    PlaceTitle(T::kDeep, 4,
               deep == Chart::kDeepBottom ? Anchor{{1.1, -1.1, 0}, 1, 1, Plot::kLower}
                                          : Anchor{{-1.1, 1.1, 0}, -1, -1, Plot::kUpper});
  }
  PlaceLegend();
  const double height = axes ? 1.3 : chart_.isDeep ? 1.45 : 1.35;
  PlaceTitle(T::kFooter, 4, {{0, -1.2, 1.2}, 0, 1, Plot::kLower, false, true});
  PlaceTitle(T::kSubtitle, 4, {{0, 1.15, -1.15}, 0, 0, Plot::kUpper});
  PlaceTitle(T::kTitle, 6, {{0, height, -height}, 0, 0, Plot::kUpper}, 2);
}

Margins Texts::Wanted(const Margins& margins) const {
  int left = 0, top = 0, right = size_.width, bottom = size_.height;
  for (const Label& label : labels) {
    if (label.isPlaced) continue;
    left = std::min(left, label.box.x);
    top = std::min(top, label.box.y);
    right = std::max(right, label.box.right());
    bottom = std::max(bottom, label.box.bottom());
  }
  Margins wanted = margins;
  auto grow = [](double& first, double& second, int before, int behind, int length) {
    const double more = 100.0 * (before + behind) / length;
    if (first + second + more > kMostMargin) return;
    first += 100.0 * before / length;
    second += 100.0 * behind / length;
  };
  grow(wanted.left, wanted.right, -left, right - size_.width, size_.width);
  grow(wanted.top, wanted.bottom, -top, bottom - size_.height, size_.height);
  return wanted;
}

void Texts::MoveInside() {
  for (Label& label : labels) {
    if (label.isPlaced) continue;
    const int x = std::max(std::min(label.box.x, size_.width - label.box.width), 0);
    const int y = std::max(std::min(label.box.y, size_.height - label.box.height), 0);
    label.Move(x - label.box.x, y - label.box.y);
  }
}

}  // namespace vlt::gui
