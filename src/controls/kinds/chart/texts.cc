#include "controls/kinds/chart/texts.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "drawing/shown_colours.h"
#include "drawing/text.h"

namespace vlt::gui {
namespace {

constexpr double kTick = 0.06;      // length of a tick, where 2 is the whole box
constexpr double kAxisLetters = 5;  // in percent of the chart
constexpr double kLetters = 13;     // smallest readable font height
constexpr double kDigits = 0.75;    // share of the line height that digits fill
constexpr double kMostMargin = 85;  // both sides together, in percent
// Letters of a title that must remain, so that it means something.
constexpr size_t kLeastLetters = 9;

bool Touch(Box a, Box b) {
  return !a.Common(b).IsEmpty();
}

}  // namespace

// Default position of a title: which of its ends is at the spot (-1: the last one, 0: its middle), and in
// which direction it moves if the place is taken.
struct Texts::Anchor {
  PlotPoint spot;
  int across = 0, down = 0;
  Plot::Side away = Plot::kUpper;
  bool isAlone = false;  // nothing else is next to it, along the whole box
};

Texts::Texts(const Chart& chart, const ChartColours& colours, const Sheet& sheet, Canvas& canvas)
    : chart_(chart),
      colours_(colours),
      sheet_(sheet),
      size_(sheet.size),
      isClose_(chart.IsFree()),
      canvas_(canvas),
      gap_(std::max(static_cast<int>(LookOfAxis(0).font.height * 2 / kLetters), 2)) {}

// --- Appearance ---

TextLook Texts::LookOf(ChartText::Part part, double percent) const {
  const ChartText& text = chart_.texts[part];
  const Rgb usual = Contrast(kBlack, sheet_.ground) < kTextContrast ? kWhite : kBlack;
  TextLook look = {.font = text.font.value_or(sheet_.font), .colour = text.colour.value_or(usual)};
  look.filled = !chart_.wallpaper.IsEmpty();
  if (text.growsWithChart) {
    const bool isTall = size_.height > size_.width;
    const double height = isTall ? size_.width * percent / 120 : size_.height * percent / 150;
    look.font.height = std::max(std::floor(height), kLetters * sheet_.growth);
    look.font.ofLetters = true;
  } else {
    look.font.height = look.font.height * 4 / 3;  // the size is in printer's points (1/72 inch)
  }
  return look;
}

TextLook Texts::LookOfAxis(size_t axis) const {
  TextLook look = LookOf(ChartText::kPoints, kAxisLetters);
  look.colour = chart_.axisColours[axis].value_or(look.colour);
  return look;
}

Rgb Texts::ColourOfAxis(size_t axis) const {
  return LookOfAxis(axis).colour;
}

// --- Blocks of text ---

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

// Breaks a text into as many lines as fit, but at least one. The last line contains the rest.
Texts::Block Texts::BlockOf(std::string_view text, const TextLook& look, Size room) const {
  Block block = {.look = look, .lineHeight = LineHeight(look.font)};
  const auto most = static_cast<size_t>(std::max(room.height / std::max(block.lineHeight, 1), 1));
  const std::vector<std::string_view> parts = BreakText(canvas_, text, look.font, room.width);
  for (size_t i = 0; i < std::min(parts.size(), most); ++i) {
    const auto at = static_cast<size_t>(parts[i].data() - text.data());
    const std::string_view line = i + 1 == most ? text.substr(at) : parts[i];
    block.lines.push_back(Shortened(std::string(line), look.font, room.width));
    const int width = canvas_.Measure(block.lines.back(), look.font).width;
    block.size = {std::max(block.size.width, width), block.size.height + block.lineHeight};
  }
  return block;
}

// Returns an empty block for a title without a text.
Texts::Block Texts::TitleOf(ChartText::Part part) const {
  const std::string& text = chart_.texts[part].text;
  if (text.empty() || leftOut_.contains(part)) return {};
  const bool isTurned = part == ChartText::kUp, isMain = part == ChartText::kTitle;
  const TextLook look = LookOf(part, isMain ? 6 : 4);
  // A vertical title leaves room for the texts above and below.
  const int most = (isTurned ? size_.height : size_.width) - 2 * edge_;
  const int room = isTurned && isClose_ ? static_cast<int>(plot_->height()) : most;
  const std::string least = text.substr(0, kLeastLetters);
  if (isClose_ && canvas_.Measure(least, look.font).width > room) return {};
  const int lines = isMain ? 2 : 1, height = LineHeight(look.font);
  Block title = BlockOf(text, look, {room, lines * height});
  if (isTurned) {
    title.look.font.angle = 90;
    std::swap(title.size.width, title.size.height);
  }
  return title;
}

void Texts::Add(const Block& block, Box box) {
  if (block.look.font.angle) {
    labels.push_back(
        {.box = box, .at = {box.x, box.bottom()}, .text = block.lines[0], .look = block.look});
    return;
  }
  const int height = box.height / static_cast<int>(block.lines.size());
  for (const std::string& line : block.lines) {
    const int width = canvas_.Measure(line, block.look.font).width;
    const int left = box.x + (box.width - width) / 2, above = (height - block.lineHeight) / 2;
    labels.push_back({.box = {left, box.y, width, height},
                      .at = {left, box.y + above},
                      .text = line,
                      .look = block.look});
    box.y += height;
  }
}

// --- Places ---

Point Texts::PointOf(const ChartText::Place& place) const {
  return {static_cast<int>(std::lround(place.across * size_.width / 100)),
          static_cast<int>(std::lround(place.down * size_.height / 100))};
}

Box Texts::Inside(Box box) const {
  box.x = std::max(std::min(box.x, size_.width - box.width - edge_), edge_);
  box.y = std::max(std::min(box.y, size_.height - box.height - edge_), edge_);
  return box;
}

// Returns the space from there to the edge of the chart, once the margins are final.
int Texts::RoomBeside(Plot::Side side, int from) const {
  if (!isSettled_) return MostBeside();
  return std::min(MostBeside(), side == Plot::kLeft ? from - edge_ : size_.width - from - edge_);
}

// In the final layout, moves a text inside the chart. If there is too little room, it replaces earlier texts,
// which are less important.
Box Texts::Settled(Box box) {
  if (!isSettled_) return box;
  box = Inside(box);
  std::erase_if(labels, [&](const Label& other) { return Touch(box, other.box); });
  return box;
}

// Moves a text until it touches neither the box of the chart, nor existing labels, nor these areas.
Box Texts::Free(Box box, Plot::Side away, std::span<const Box> more) const {
  const bool isLevel = away == Plot::kUpper || away == Plot::kLower;
  auto leave = [&](int first, int last) {
    int& at = isLevel ? box.y : box.x;
    const int length = isLevel ? box.height : box.width;
    const bool isBack = away == Plot::kUpper || away == Plot::kLeft;
    const int gap = isLevel ? 0 : gap_;  // lines have a gap of their own
    at = isBack ? std::min(at, first - gap - length) : std::max(at, last + gap);
  };
  const int edge = plot_->Edge(away, isLevel ? box.x : box.y, isLevel ? box.right() : box.bottom());
  const int air = isClose_ ? edge_ : 0;  // elsewhere the spots include it
  leave(edge - air, edge + air);
  for (size_t i = 0; i < labels.size() + more.size(); ++i) {
    const Box other = i < labels.size() ? labels[i].box : more[i - labels.size()];
    if (!Touch(box, other)) continue;
    leave(isLevel ? other.y : other.x, isLevel ? other.bottom() : other.right());
    // Restarts, because the new place may touch an area checked before.
    i = static_cast<size_t>(-1);
  }
  return box;
}

// --- Axes ---

// The line of a tick: across the box, and slightly beyond it.
struct Texts::TickLine {
  Point behind, front, end;
};

Texts::TickLine Texts::TickLineAt(Side side, double at) const {
  const double box = side == kBottom ? plot_->height() : plot_->width();
  const double end = 1 + (isClose_ ? 4 * gap_ / std::max(box, 1.0) : kTick);
  auto line = [&](PlotPoint behind, PlotPoint front, PlotPoint end) {
    return TickLine{plot_->At(behind), plot_->At(front), plot_->At(end)};
  };
  if (side == kBottom) return line({at, -1, -1}, {at, -1, 1}, {at, -end, 1});
  if (side == kLeft) return line({-1, at, -1}, {-1, at, 1}, {-end, at, 1});
  return line({1, at, -1}, {1, at, -1}, {end, at, -1});
}

// A name is omitted if fewer than about four letters would remain.
AxisRoom Texts::RoomAlong(Side side) const {
  const Font font = LookOf(ChartText::kPoints, kAxisLetters).font;
  if (side != kBottom)
    return {plot_->height(), [height = LineHeight(font)](const Tick& tick) {
              return tick.isName ? height : height * kDigits;
            }};
  const int shortest = canvas_.Measure("nine", font).width;
  return {plot_->width(), [this, font, shortest](const Tick& tick) {
            const int width = canvas_.Measure(tick.text, font).width;
            return tick.isName ? std::min(width, shortest) + betweenNames_ : width + 2 * gap_;
          }};
}

// Alternates names between two rows if they are too long, so that each has twice the space.
void Texts::TakeTurns(std::vector<Tick>& ticks) const {
  const Font font = LookOf(ChartText::kPoints, kAxisLetters).font;
  const bool haveRoom = std::ranges::all_of(ticks, [&](const Tick& tick) {
    return !tick.isName || tick.text.empty() ||
           canvas_.Measure(tick.text, font).width + betweenNames_ <= tick.room;
  });
  if (haveRoom) return;
  int row = 0;
  for (Tick& tick : ticks) {
    if (tick.text.empty()) continue;
    tick.room *= 2;
    tick.row = row;
    row = 1 - row;
  }
  // The second row is placed below the first.
  std::ranges::stable_sort(ticks, {}, &Tick::row);
}

void Texts::PlaceAxis(std::vector<Tick> ticks, Side side) {
  Box all;
  const TextLook look = LookOfAxis(side == kBottom ? 0 : 1);
  const Rgb face = side == kBottom ? colours_.bottom : colours_.left;
  if (side == kBottom) TakeTurns(ticks);
  std::optional<Point> before;
  for (const Tick& tick : ticks) {
    TickLine line = TickLineAt(side, tick.at);
    const Point front = line.front;
    const bool isNear = before && std::max(std::abs(front.x - before->x),
                                           std::abs(front.y - before->y)) < kNearestTicks;
    if (isNear && tick.text.empty()) continue;
    before = front;
    if (tick.hasGrid && line.behind != front)
      lines.push_back(
          Line(0, {line.behind, front}, WithContrast(look.colour, face, kLineContrast)));
    if (!tick.text.empty() && !leftOut_.contains(ChartText::kPoints))
      all = all.Around(side == kBottom ? PlaceBelow(tick, line, look)
                                       : PlaceBeside(tick, line, look));
    lines.push_back(Line(0, {front, line.end}, look.colour));
  }
  alongAxes_.push_back(all);
}

// The tick line of a text in the second row is longer.
Box Texts::PlaceBelow(const Tick& tick, TickLine& line, const TextLook& look) {
  const int height = LineHeight(look.font), along = static_cast<int>(tick.room);
  const int width =
      tick.isName ? std::min(along, size_.width * 2 / 5) - betweenNames_ : size_.width;
  const Block text = BlockOf(tick.text, look, {width, height});
  Box box = {line.end.x - text.size.width / 2, 0, text.size.width, height};
  // The text is below those of the other axis, and below the box, whose edge may slope.
  const int edge = plot_->Edge(Plot::kLower, box.x, box.right());
  box.y = std::max({line.end.y, line.front.y + besideFoot_, edge}) + 1;
  if (tick.row) {
    box.y += height;
    box = Free(box, Plot::kLower);
    line.end.y = box.y;
  }
  box = Settled(box);
  Add(text, box);
  return box;
}

// Names may use two lines. Numbers don't fill their line, so they may be closer together.
Box Texts::PlaceBeside(const Tick& tick, const TickLine& line, const TextLook& look) {
  const int height = LineHeight(look.font), right = line.end.x - gap_;
  Size room = {size_.width, height};
  if (tick.isName)
    room = {RoomBeside(Plot::kLeft, right), std::min(static_cast<int>(tick.room), 2 * height)};
  const Block text = BlockOf(tick.text, look, room);
  const int width = text.size.width;
  const int down = tick.isName ? text.size.height : static_cast<int>(height * kDigits);
  const Box box = Settled({right - width, line.end.y - down / 2, width, down});
  Add(text, box);
  return box;
}

// Places texts next to the upper ends of the stack's parts. Texts of thin parts are moved apart, and their
// ticks lead to them.
void Texts::PlaceStackTexts(const Axes& axes) {
  const TextLook look = LookOfAxis(1);
  const int height = LineHeight(look.font);
  struct Part {
    TickLine line;
    std::string text;
    int top;
  };
  std::vector<Part> parts;
  double above = 0, below = 0;
  const size_t count = std::min(chart_.stackTexts().size(), chart_.sets().size());
  const size_t fits = static_cast<size_t>(std::max(size_.height / height, 1));
  for (size_t i = 0; i < count; ++i) {
    const double value = chart_.sets()[i].empty() ? 0 : chart_.sets()[i][0];
    double& end = value < 0 ? below : above;
    end += value;
    const TickLine line = TickLineAt(kRight, axes.values.At(end));
    const bool hasText = i % (count / fits + 1) == 0 && !chart_.stackTexts()[i].empty();
    if (hasText) parts.push_back({line, chart_.stackTexts()[i], line.end.y - height / 2});
  }
  // Moves texts apart from top to bottom, then up again from the lower end.
  std::ranges::stable_sort(parts, {}, &Part::top);
  for (size_t i = 1; i < parts.size(); ++i)
    parts[i].top = std::max(parts[i].top, parts[i - 1].top + height);
  int lowest = size_.height - height;
  for (size_t i = parts.size(); i-- > 0; lowest = parts[i].top - height)
    parts[i].top = std::min(parts[i].top, lowest);
  for (const auto& [line, name, top] : parts) {
    lines.push_back(Line(0, {line.front, {line.end.x, top + height / 2}}, look.colour));
    const int left = line.end.x + gap_ + 1;
    const Block text = BlockOf(name, look, {RoomBeside(Plot::kRight, left), height});
    Add(text, Settled({left, top, text.size.width, height}));
  }
}

// --- Titles ---

// Returns the box of a title whose chosen end is at that point.
Box Texts::BoxAt(Point at, const Block& title, const Anchor& anchor) const {
  auto begin = [](int place, int length, int end) { return place - length * (1 - end) / 2; };
  const auto [width, height] = title.size;
  return {begin(at.x, width, anchor.across), begin(at.y, height, anchor.down), width, height};
}

// Along the box of the chart, the title stays inside the chart. Away from it, the margin grows.
Box Texts::BoxBeside(const Block& title, const Anchor& anchor) const {
  Box box = BoxAt(plot_->At(anchor.spot), title, anchor);
  const Box inside = Inside(box);
  const bool isLevel = anchor.away == Plot::kUpper || anchor.away == Plot::kLower;
  (isLevel ? box.x : box.y) = isLevel ? inside.x : inside.y;
  if (!anchor.isAlone) return Free(box, anchor.away, alongAxes_);
  const int left = plot_->At({-1, -1, 1}).x, right = plot_->At({1, -1, 1}).x;
  box.y = Free(box.Around({left, box.y, right - left, box.height}), anchor.away, alongAxes_).y;
  return box;
}

void Texts::PlaceTitle(ChartText::Part part, Anchor anchor, PlotPoint middle) {
  if (isClose_) anchor.spot = middle, anchor.across = anchor.down = 0;
  const Block title = TitleOf(part);
  if (title.lines.empty()) return;
  const std::optional<ChartText::Place>& place = chart_.texts[part].place;
  Add(title,
      place ? Inside(BoxAt(PointOf(*place), title, anchor)) : Settled(BoxBeside(title, anchor)));
}

// --- Layout ---

void Texts::Place(const Plot& plot, const Axes* axes, bool settles) {
  using T = ChartText;
  plot_ = &plot;
  isSettled_ = settles;
  lines.clear();
  labels.clear();
  alongAxes_.clear();
  const bool isBar = chart_.kind == ChartKind::kBar;
  if (axes) {
    const auto values = ValueTicks(*axes, RoomAlong(isBar ? kBottom : kLeft), sheet_.point);
    const auto items = ItemTicks(chart_, *axes, RoomAlong(isBar ? kLeft : kBottom));
    PlaceAxis(isBar ? items : values, kLeft);
    besideFoot_ = 0;
    for (const Label& label : labels)
      besideFoot_ = std::max(besideFoot_, label.box.bottom() - plot.At({-1, -1, 1}).y);
    PlaceAxis(isBar ? values : items, kBottom);
    if (chart_.kind == ChartKind::kStack && axes->count == 1) PlaceStackTexts(*axes);
    const auto [across, up, deep] = chart_.titlePlaces;
    if (up == Chart::kUpLeft)
      PlaceTitle(T::kUp, {{-1.25, -1, 1.25}, -1, -1, Plot::kLeft}, {-1, 0, 1});
    else
      PlaceTitle(T::kUp, {{1.25, 1, -1.25}, 1, 1, Plot::kRight}, {1, 0, -1});
    if (across == Chart::kAcrossBottom)
      PlaceTitle(T::kAcross, {{-1, -1.25, 1.25}, 1, 1, Plot::kLower}, {0, -1, 1});
    else
      PlaceTitle(T::kAcross, {{1, 1.2, -1.2}, -1, -1, Plot::kUpper}, {0, 1, -1});
    if (deep == Chart::kDeepBottom)
      PlaceTitle(T::kDeep, {{1.1, -1.1, 0}, 1, 1, Plot::kLower}, {1, -1, 0});
    else
      PlaceTitle(T::kDeep, {{-1.1, 1.1, 0}, -1, -1, Plot::kUpper}, {-1, 1, 0});
  }
  PlaceLegend();
  const double height = axes ? 1.3 : chart_.isDeep ? 1.45 : 1.35;
  PlaceTitle(T::kFooter, {{0, -1.2, 1.2}, 0, 1, Plot::kLower, true}, {0, -1, 1});
  PlaceTitle(T::kSubtitle, {{0, 1.15, -1.15}, 0, 0, Plot::kUpper}, {0, 1, -1});
  PlaceTitle(T::kTitle, {{0, height, -height}, 0, 0, Plot::kUpper}, {0, 1, -1});
}

bool Texts::LeaveOut(ChartText::Part part) {
  const bool isThere = part == ChartText::kPoints    ? chart_.kind != ChartKind::kPie
                       : part == ChartText::kLegends ? !chart_.legends().empty()
                                                     : !chart_.texts[part].text.empty();
  return isThere && leftOut_.insert(part).second;
}

Margins Texts::Least() const {
  const double across = 100.0 * edge_ / size_.width, down = 100.0 * edge_ / size_.height;
  return {down, down, across, across};
}

Margins Texts::Wanted(const Margins& margins) const {
  int left = 0, top = 0, right = 0, bottom = 0;  // how far texts extend beyond the edges
  for (const Label& label : labels) {
    left = std::max(left, edge_ - label.box.x);
    top = std::max(top, edge_ - label.box.y);
    right = std::max(right, label.box.right() + edge_ - size_.width);
    bottom = std::max(bottom, label.box.bottom() + edge_ - size_.height);
  }
  Margins wanted = margins;
  auto grow = [](double& first, double& second, int before, int behind, int length) {
    if (before + behind == 0) return;
    const double most = std::max(kMostMargin - first - second, 0.0) * length / 100;
    const double share = std::min(most / (before + behind), 1.0) * 100 / length;
    first += before * share;
    second += behind * share;
  };
  grow(wanted.left, wanted.right, left, right, size_.width);
  grow(wanted.top, wanted.bottom, top, bottom, size_.height);
  return wanted;
}

}  // namespace vlt::gui
