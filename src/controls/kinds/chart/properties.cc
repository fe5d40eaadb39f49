// Properties of charts. Most refer to the current set and point.
#include "controls/properties.h"

#include <charconv>
#include <cmath>

#include "base/text.h"
#include "builtins/program/programs.h"
#include "channels/named_pictures.h"
#include "controls/kinds/chart/chart_control.h"
#include "drawing/palette.h"
#include "terminal/screen.h"

namespace vlt::gui {
namespace {

// Longest text in bytes that the handlers accept for titles and wherever they call CheckLength.
constexpr size_t kLongest = 8192;
constexpr std::string_view kAutomatic = "AUTOMATIC";

// The cast is unchecked, so the handlers below may only be called for charts.
ChartControl& Of(PropertyCall& c) {
  return static_cast<ChartControl&>(c.control);
}
Chart& ChartOf(PropertyCall& c) {
  return Of(c).chart;
}

// Whatever follows the name is ignored, so "topleft." matches "TopLeft". A text shorter than the
// name never matches. Callers take the first match, so no name in a list may be the beginning of
// another.
bool BeginsWith(std::string_view text, std::string_view name) {
  return EqualIgnoringCase(text.substr(0, name.size()), name);
}

// Reads numbers such as "4:2:12:6". Missing ones are 0.
std::array<int, 4> ReadParts(std::string_view text) {
  constexpr int kMost = 100'000;
  std::array<int, 4> parts{};
  for (int& part : parts) {
    const std::string_view word = TrimLeft(TakePart(text, ":"));
    // from_chars accepts no leading spaces, hence TrimLeft. Without digits, or if the number
    // doesn't fit into an int, the part stays 0; "12abc" gives 12, and 200000 is then limited to
    // 100000.
    std::from_chars(word.data(), word.data() + word.size(), part);
    part = std::clamp(part, -kMost, kMost);
  }
  return parts;
}
// The reverse of ReadParts: 3 and 4 become "3:4".
std::string PartsText(std::initializer_list<int> parts) {
  std::string text;
  for (int part : parts) text += (text.empty() ? "" : ":") + std::to_string(part);
  return text;
}

// Must be called before anything is changed, so that a text that is too long has no effect.
// Reading always passes.
void CheckLength(const PropertyCall& c) {
  if (c.writes && c.text.size() > kLongest) Fail(Error::Length);
}

// --- Numbers ---

template <int Element::*kPart>
void Current(PropertyCall& c) {
  // Any int is accepted, even if the chart has no such element. The handlers that use current
  // check it themselves or do nothing.
  c.Value(Of(c).current.*kPart, INT32_MIN, INT32_MAX);
}

void Counts(PropertyCall& c, bool isSets) {
  Chart& chart = ChartOf(c);
  if (!c.writes) return c.Give(Number(isSets ? chart.setCount() : chart.pointCount()));
  const int count = c.Integer();
  // SetCounts takes both counts, so the other one is passed on as it is. Writing 5 points to a
  // chart with 3 sets calls SetCounts(3, 5).
  chart.SetCounts(isSets ? count : chart.setCount(), isSets ? chart.pointCount() : count);
}

// A limit that the values exceed anyway has no effect. 0 removes the limit.
void Limit(PropertyCall& c, std::optional<double> Chart::*wished, double Range::*end) {
  Chart& chart = ChartOf(c);
  // Reads the limit in force, which can differ from the one that was written.
  if (!c.writes) return c.Give(FromDouble(c.in.arithmetic, chart.Values().*end));
  const double limit = ToDouble(c.number);
  chart.*wished = limit == 0 ? std::nullopt : std::optional(limit);
  Of(c).Changed();
}

// Goes through ChartControl::Do, so that the property behaves like FIND and WRITE, including the
// call of Changed(). The type of the variable decides between the number and the text of the
// current element.
void Value(PropertyCall& c) {
  ChartRequest request;
  request.element = Of(c).current;
  const bool isNumber = !c.isText;
  // Do makes the same check but fails with Error::Range. Checking here first gives properties
  // Error::Component instead.
  if (!(isNumber ? request.element.IsValue() : request.element.IsText())) Fail(Error::Component);
  if (c.writes) {
    request.verb = Token::Write;
    if (isNumber)
      request.value = c.number;
    else
      request.text = c.text;
  } else {
    request.verb = Token::Find;
    request.wantsNumber = isNumber;
  }
  Of(c).Do(request);
  if (c.writes) return;
  if (isNumber)
    c.Give(*request.foundNumber);
  else
    c.Give(request.found);
}

void IndexMode(PropertyCall& c) {
  Chart& chart = ChartOf(c);
  if (!c.writes) return c.Give(Number(chart.indexMode));
  const int mode = c.Integer();
  if (mode < 1 || mode > 3) Fail(Error::Component);
  chart.indexMode = mode;
  Of(c).Changed();
}

// --- Texts ---

void TitleAt(PropertyCall& c, ChartText::Part part) {
  c.Value(ChartOf(c).texts[part].text, kLongest);
  if (c.writes) Of(c).Changed();
}

void LegendText(PropertyCall& c) {
  // Point 0 of a set stands for its name. Sets count from 1, so reading and writing both fail
  // while current is a title, an axis or all texts.
  const int set = Of(c).current.set;
  if (set < 1) Fail(Error::Component);
  if (!c.writes) return c.Give(ChartOf(c).TextOf({set, 0}));
  ChartOf(c).SetText({set, 0}, c.text);
  Of(c).Changed();
}

void RangeText(PropertyCall& c) {
  const int set = Of(c).current.set;
  if (set < 1) Fail(Error::Component);
  if (!c.writes) return c.Give(ChartOf(c).StackText(set));
  ChartOf(c).SetStackText(set, c.text);
  Of(c).Changed();
}

// The last character separates the texts.
void PointText(PropertyCall& c) {
  Chart& chart = ChartOf(c);
  const auto count = static_cast<size_t>(chart.pointCount());
  if (!c.writes) {
    std::string all;
    const std::vector<std::string>& texts = chart.pointTexts();
    // The separator also follows the last text, as writing expects: "A" and "B" give "A,B," if the
    // separator is a comma. There may be fewer texts than points.
    for (size_t i = 0; i < std::min(count, texts.size()); ++i) all += texts[i] + Of(c).separator;
    return c.Give(all);
  }
  std::vector<std::string> texts;
  std::string_view rest = c.text;
  // The check for an empty text matters, because size() - 1 would wrap around and substr() would
  // throw. An empty text then skips the loop and removes all point texts.
  const std::string end = c.text.substr(c.text.empty() ? 0 : c.text.size() - 1);
  while (!rest.empty() && texts.size() < count) texts.emplace_back(TakePart(rest, end));
  // The loop has stopped at the number of points, so further texts are dropped.
  chart.SetPointTexts(std::move(texts));
  Of(c).Changed();
}

// --- Appearance ---

void Kind(PropertyCall& c) {
  // The kind is only available as text, so reading it into a number is an error.
  if (!c.writes && !c.isText) Fail(Error::Component);
  if (!c.writes) return c.Give(ChartOf(c).KindText());
  CheckLength(c);
  ChartOf(c).ChangeKind(c.text);
  Of(c).Changed();
}

void BackColour(PropertyCall& c) {
  c.Value(c.control.colours.behind, true);
  if (!c.writes) return;
  // Remembers that the program has set the background. A colour in colours.behind also keeps
  // SheetNow from choosing the dark look.
  ChartOf(c).hasGround = true;
  Of(c).Changed();
}

// An empty result is no error here: the callers store it, which takes back the colour chosen
// before.
std::optional<Rgb> Parse(PropertyCall& c) {
  return c.controls.terminal().screen().palette.Parse(c.text);
}

// Colour of a title, of a set, or of all texts.
void TextColour(PropertyCall& c) {
  Chart& chart = ChartOf(c);
  const auto [set, point] = Of(c).current;
  const bool isAll = Of(c).current.IsAll(), isAxis = set == 0 && point < 0 && point >= -3;
  // With set 0, points -1, -2 and -3 are the axes, stored at 0, 1 and 2.
  std::optional<Rgb>* one = isAxis ? &chart.axisColours[static_cast<size_t>(-point - 1)] : nullptr;
  // Only negative sets are titles with a colour of their own. PartOf may also find a text for
  // other elements, whose colour is handled separately.
  if (ChartText* part = chart.PartOf(Of(c).current); part && set < 0) one = &part->colour;
  if (!c.writes) {
    // Several texts can have different colours, so there is no single answer for all of them.
    if (isAll) return c.Give("");
    return c.Give(ColourText(set > 0 ? chart.ColourOf(set) : one ? *one : std::nullopt));
  }
  const std::optional<Rgb> colour = Parse(c);
  if (isAll) {
    for (ChartText& part : chart.texts) part.colour = colour;
    chart.axisColours.fill(colour);
  } else if (set > 0) {
    // Changes the colour of the set itself, and with it the shapes, not just its name in the
    // legend.
    chart.ChosenColour(set) = colour;
  } else if (one) {
    *one = colour;
  }
  Of(c).Changed();
}

void FaceColour(PropertyCall& c, ChartFace Chart::*face) {
  if (!c.writes) return c.Give(ColourText((ChartOf(c).*face).colour()));
  (ChartOf(c).*face).chosen = Parse(c);
  // Only the chosen colour is replaced. If it is now empty, ChartColours goes back to one that
  // suits the background.
  Of(c).Changed();
}

void OwnFont(PropertyCall& c) {
  if (!c.writes) {
    const ChartText* part = ChartOf(c).PartOf(Of(c).current);
    // "DEFAULT" stands for a text without its own font, and also for an element that has no text.
    return c.Give(part && !part->fontText.empty() ? std::string_view(part->fontText) : "DEFAULT");
  }
  Of(c).SetFont(c.text);
  Of(c).Changed();
}

void AutoScale(PropertyCall& c) {
  const Element current = Of(c).current;
  ChartText* part = ChartOf(c).PartOf(current);
  if (!c.writes) return c.Give(Number(part && part->growsWithChart));
  const int grows = c.Integer();
  if (grows < 0 || grows > 1) Fail(Error::Component);
  // If current is neither a text nor all of them, part is null and nothing matches, so the value
  // is silently ignored.
  for (ChartText& each : ChartOf(c).texts)
    if (current.IsAll() || &each == part) each.growsWithChart = grows != 0;
  Of(c).Changed();
}

// --- Places ---

struct PlaceName {
  // Connects a name that programs use with the constant stored in the chart.
  std::string_view name;
  int value;
};

// Reads or writes a place by name. When reading, the stored place must be in names, because the
// result of the search is dereferenced without a check; writing keeps to this by storing only
// values from the list. An unknown name fails before anything changes.
void Place(PropertyCall& c, int& place, std::span<const PlaceName> names) {
  if (!c.writes) return c.Give(std::ranges::find(names, place, &PlaceName::value)->name);
  const auto named = std::ranges::find_if(
      names, [&](const PlaceName& row) { return BeginsWith(c.text, row.name); });
  if (named == names.end()) Fail(Error::NoMember);
  place = named->value;
  Of(c).Changed();
}

void LegendLocation(PropertyCall& c) {
  constexpr PlaceName kNames[] = {
      {"TopLeft", Chart::kTopLeft},       {"Left", Chart::kLeft},
      {"BottomLeft", Chart::kBottomLeft}, {"TopRight", Chart::kTopRight},
      {"Right", Chart::kRight},           {"BottomRight", Chart::kBottomRight}};
  Place(c, ChartOf(c).legendPlace, kNames);
}

// The axes are numbered 0 for x, 1 for y and 2 for z, both in titlePlaces and in the rows of
// kNames. Each title has just two possible places.
template <size_t kAxis>
void AxisLocation(PropertyCall& c) {
  constexpr PlaceName kNames[][2] = {
      {{"Back", Chart::kAcrossBack}, {"Bottom", Chart::kAcrossBottom}},
      {{"Back", Chart::kUpBack}, {"Left", Chart::kUpLeft}},
      {{"Bottom", Chart::kDeepBottom}, {"Left", Chart::kDeepLeft}}};
  Place(c, ChartOf(c).titlePlaces[kAxis], kNames[kAxis]);
}

// Position in cells from the chart's upper left corner. Stored as a percentage, so that it scales with the
// chart.
void LabelLocation(PropertyCall& c) {
  ChartText* part = ChartOf(c).PartOf(Of(c).current);
  // Percentages for one cell.
  const double across = 1e4 / std::max(c.control.area.width, 1);
  // The area is in hundredths of a cell. A width of 4000 is 40 cells of 2.5 percent each, so
  // column 10 is stored as 25 percent. The lower limit of 1 prevents a division by zero.
  const double down = 1e4 / std::max(c.control.area.height, 1);
  if (!c.writes) {
    if (!part || !part->place) return c.Give(kAutomatic);
    return c.Give(PartsText({static_cast<int>(std::lround(part->place->across / across)),
                             static_cast<int>(std::lround(part->place->down / down))}));
  }
  CheckLength(c);
  if (!part) return;
  // Only the first two numbers count; the others must be named to unpack all four.
  const auto [column, line, none, nothing] = ReadParts(c.text);
  part->place.reset();
  // The place was reset above, so AUTOMATIC leaves it empty and the layout chooses one.
  if (!BeginsWith(c.text, kAutomatic)) part->place = {column * across, line * down};
  Of(c).Changed();
}

// Returns the size of the chart in cells, at least 1. Programs measure margins in cells.
int CellsOf(PropertyCall& c, double Margins::*side) {
  const bool isAcross = side == &Margins::left || side == &Margins::right;
  return std::max((isAcross ? c.control.area.width : c.control.area.height) / 100, 1);
}
int InCells(PropertyCall& c, double Margins::*side) {
  // The percentage is cut to a whole number before it is converted, and the cells are then rounded
  // to the nearest. In a chart of 40 cells, 3 cells are stored as 7 percent (7.5 without its
  // fraction), and reading gives 7 * 40 / 100 = 2.8, rounded to 3.
  const int percent = static_cast<int>(ChartOf(c).MarginsInForce().*side);
  return static_cast<int>(std::floor(percent * CellsOf(c, side) / 100.0 + 0.5));
}
double InPercent(PropertyCall& c, double Margins::*side, int cells) {
  constexpr double kMost = 1000;
  return std::trunc(std::clamp(cells * 100.0 / CellsOf(c, side), -kMost, kMost));
}

template <double Margins::*kSide>
void Margin(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(InCells(c, kSide)));
  ChartOf(c).SetMargin(kSide, InPercent(c, kSide, c.Integer()));
  Of(c).Changed();
}

void AllMargins(PropertyCall& c) {
  // This is the order of the numbers in the text, for reading and writing: top, bottom, left,
  // right.
  constexpr double Margins::*kSides[] = {&Margins::top, &Margins::bottom, &Margins::left,
                                         &Margins::right};
  Chart& chart = ChartOf(c);
  if (!c.writes) {
    if (!chart.margins()) return c.Give(kAutomatic);
    return c.Give(PartsText({InCells(c, kSides[0]), InCells(c, kSides[1]), InCells(c, kSides[2]),
                             InCells(c, kSides[3])}));
  }
  CheckLength(c);
  const std::array<int, 4> cells = ReadParts(c.text);
  for (size_t i = 0; i < cells.size(); ++i)
    chart.SetMargin(kSides[i], InPercent(c, kSides[i], cells[i]));
  // Has to come after the loop: AUTOMATIC contains no numbers, so the loop has just set all
  // margins to 0, and this removes them again.
  if (BeginsWith(c.text, kAutomatic)) chart.FreeMargins();
  Of(c).Changed();
}

template <double Proportions::*kWhich>
void Proportion(PropertyCall& c) {
  if (!c.writes)
    return c.Give(FromDouble(c.in.arithmetic, ChartOf(c).ProportionsInForce().*kWhich));
  const double percent = ToDouble(c.number);
  // Negative proportions are ignored without an error and leave the chart as it is.
  if (percent < 0) return;
  ChartOf(c).SetProportion(kWhich, percent);
  Of(c).Changed();
}

void FillMargins(PropertyCall& c) {
  // A copy, because the option may be unset, which reads as false. Only writing stores it, so
  // reading leaves an unset option unset.
  bool fills = ChartOf(c).fillsMargins.value_or(false);
  c.Value(fills);
  if (!c.writes) return;
  ChartOf(c).fillsMargins = fills;
  Of(c).Changed();
}

// --- Wallpaper ---

void Bitmap(PropertyCall& c) {
  Chart& chart = ChartOf(c);
  if (!c.writes) return c.Give(chart.wallpaperName);
  CheckLength(c);
  // An empty name removes the picture. The name is stored as well, because reading returns it, so
  // the two must change together.
  chart.wallpaper = c.text.empty() ? Picture() : FindPicture(c.in, c.text);
  chart.wallpaperName = c.text;
  Of(c).Changed();
}

void BitmapPosition(PropertyCall& c) {
  // The position of a name is the value of wallpaperPlace, so the order must match the constants
  // in Chart. Chart::kInBox has no name and must be tested for before the array is used.
  constexpr std::string_view kNames[] = {"TopLeft", "Left",        "BottomLeft", "TopRight",
                                         "Right",   "BottomRight", "Stretch",    "Tile"};
  Chart& chart = ChartOf(c);
  const Size cell = c.controls.cell();
  const Box& box = chart.wallpaperBox;
  if (!c.writes) {
    if (chart.wallpaperPlace != Chart::kInBox)
      return c.Give(MapBytes(kNames[chart.wallpaperPlace], kUpperCase));
    // The box is stored in points as whole cells, so the division gives back the written numbers
    // as long as the cell size stays the same.
    return c.Give(PartsText({box.x / cell.width, box.y / cell.height, box.width / cell.width,
                             box.height / cell.height}));
  }
  CheckLength(c);
  const auto name =
      std::ranges::find_if(kNames, [&](std::string_view n) { return BeginsWith(c.text, n); });
  if (name != std::end(kNames)) {
    // A name takes precedence over numbers. A text with neither a known name nor a colon leaves
    // the place unchanged.
    chart.wallpaperPlace = static_cast<int>(name - std::begin(kNames));
  } else if (c.text.find(':') != c.text.npos) {
    const auto [x, y, width, height] = ReadParts(c.text);
    chart.wallpaperPlace = Chart::kInBox;
    // ReadParts limits each number to 100000, which keeps these products within an int for any
    // cell of up to 21474 points.
    chart.wallpaperBox = {x * cell.width, y * cell.height, width * cell.width,
                          height * cell.height};
  }
  Of(c).Changed();
}

}  // namespace

void AddChartProperties(PropertyEntries& entries) {
  using P = Property;
  using T = ChartText;
  struct Entry {
    Property property;
    PropertyHandler handler;
  };
  // Handlers that serve several properties get their extra argument from a small lambda or as a
  // template parameter, since the table needs a function that takes only the call.
  const Entry own[] = {
      {P::kCurrentSet, Current<&Element::set>},
      {P::kCurrentPoint, Current<&Element::point>},
      {P::kNumSets, [](PropertyCall& c) { Counts(c, true); }},
      {P::kNumPoints, [](PropertyCall& c) { Counts(c, false); }},
      {P::kRangeMin, [](PropertyCall& c) { Limit(c, &Chart::wishedLow, &Range::low); }},
      {P::kRangeMax, [](PropertyCall& c) { Limit(c, &Chart::wishedHigh, &Range::high); }},
      {P::kValue, Value},
      {P::kIndexMode, IndexMode},
      {P::kTitle1, [](PropertyCall& c) { TitleAt(c, T::kTitle); }},
      {P::kTitle2, [](PropertyCall& c) { TitleAt(c, T::kSubtitle); }},
      {P::kFooter, [](PropertyCall& c) { TitleAt(c, T::kFooter); }},
      {P::kXAxisTitle, [](PropertyCall& c) { TitleAt(c, T::kAcross); }},
      {P::kYAxisTitle, [](PropertyCall& c) { TitleAt(c, T::kUp); }},
      {P::kZAxisTitle, [](PropertyCall& c) { TitleAt(c, T::kDeep); }},
      {P::kLegendText, LegendText},
      {P::kRangeText, RangeText},
      {P::kPointText, PointText},
      {P::kFmt, Kind},
      {P::kBackColour, BackColour},
      {P::kTextColour, TextColour},
      {P::kFaceColourBack, [](PropertyCall& c) { FaceColour(c, &Chart::back); }},
      {P::kFaceColourBottom, [](PropertyCall& c) { FaceColour(c, &Chart::bottom); }},
      {P::kFaceColourLeft, [](PropertyCall& c) { FaceColour(c, &Chart::left); }},
      {P::kFont, OwnFont},
      {P::kAutoScale, AutoScale},
      {P::kLegendLocation, LegendLocation},
      {P::kXAxisLocation, AxisLocation<0>},
      {P::kYAxisLocation, AxisLocation<1>},
      {P::kZAxisLocation, AxisLocation<2>},
      {P::kLabelLocation, LabelLocation},
      {P::kMargins, AllMargins},
      {P::kMarginTop, Margin<&Margins::top>},
      {P::kMarginBottom, Margin<&Margins::bottom>},
      {P::kMarginLeft, Margin<&Margins::left>},
      {P::kMarginRight, Margin<&Margins::right>},
      {P::kProportionHW, Proportion<&Proportions::height>},
      {P::kProportionDW, Proportion<&Proportions::depth>},
      {P::kProportions2M, FillMargins},
      {P::kBitmap, Bitmap},
      {P::kBitmapPosition, BitmapPosition},
      {P::kSelectIndex, [](PropertyCall& c) { c.Value(Of(c).selectIndex, 0, INT32_MAX); }},
      {P::kSepLoad, [](PropertyCall& c) { c.Value(Of(c).behindSet, false); }},
  };
  // The same value as in AddCharts, where the kind is entered. The two have to stay equal.
  constexpr uint32_t kCharts = 0x0800;
  for (const Entry& entry : own) entries.push_back({entry.property, entry.handler, kCharts});
}

}  // namespace vlt::gui
