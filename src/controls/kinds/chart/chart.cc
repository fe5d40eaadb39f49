/*
 * Keeps a chart's numbers, texts and look, and works out the ranges, margins and proportions to
 * use. Numbers arrive in bulk through Load, which sets the counts itself, or one by one through
 * Write, which needs SetCounts first. Both ways limit each value with Bounded and keep stored_
 * equal to the number of values in sets_. Once there are numbers, SetCounts fails until
 * ClearNumbers has run. Names and labels sit in lists that grow by one place at a time through
 * Put, while titles are found through ChartText::PartAt.
 */
#include "controls/kinds/chart/chart.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/error.h"
#include "base/text.h"

namespace vlt::gui {
namespace {

constexpr size_t kMostValues = 10'000'000;
constexpr double kHighestValue = 1e300;  // small enough for finite sums and differences

// An abbreviation means the last word that begins with it.
struct KindWord {
  std::string_view word;
  ChartKind kind;
};
constexpr KindWord kWords[] = {{"AREA", ChartKind::kArea},       {"BAR", ChartKind::kBar},
                               {"COLUMN", ChartKind::kColumn},   {"LINE", ChartKind::kLine},
                               {"PIE", ChartKind::kPie},         {"RIBBON", ChartKind::kRibbon},
                               {"SCATTER", ChartKind::kScatter}, {"STACK", ChartKind::kStack}};

// The loop doesn't stop at a match, so the order of kWords matters: "S" fits SCATTER and then
// STACK and gives kStack, while "SC" gives kScatter. An empty or unknown word leaves the caller's
// fallback.
ChartKind KindNamed(std::string_view word, ChartKind otherwise) {
  for (const KindWord& row : kWords)
    if (!word.empty() && EqualIgnoringCase(row.word.substr(0, word.size()), word))
      otherwise = row.kind;
  return otherwise;
}

// NaN and infinity become 0, since clamping would let NaN through; 1e305 becomes 1e300.
double Bounded(double value) {
  return std::isfinite(value) ? std::clamp(value, -kHighestValue, kHighestValue) : 0;
}

// Returns the number at the beginning of the text, or 0.
double ReadValue(std::string_view text, char point) {
  text = TrimLeft(text);
  // from_chars accepts a minus sign but no plus sign.
  if (text.starts_with('+')) text.remove_prefix(1);
  std::string plain(text);
  // from_chars knows only '.' as decimal point, whatever the locale. With ',' as point, "1,5"
  // becomes "1.5".
  std::replace(plain.begin(), plain.end(), point, '.');
  double value = 0;
  // The result isn't checked because a failure, including a number out of range, leaves value at
  // 0.
  std::from_chars(plain.data(), plain.data() + plain.size(), value);
  return Bounded(value);
}

void Put(std::vector<std::string>& texts, int place, std::string_view text) {
  // Place 0 wraps round to the largest size_t and so fails the next test. A place just behind the
  // last text appends; one further on fails, so the list never has gaps.
  const auto at = static_cast<size_t>(place - 1);
  if (at > texts.size()) Fail(Error::Component);
  if (at == texts.size()) texts.emplace_back();
  texts[at] = text;
}

// Returns an empty string, without an error, if there are no texts at all.
std::string Get(const std::vector<std::string>& texts, int place) {
  // The place must be at least 1, as TextOf makes sure before both calls.
  if (texts.empty()) return {};
  if (static_cast<size_t>(place) > texts.size()) Fail(Error::Component);
  return texts[static_cast<size_t>(place - 1)];
}

}  // namespace

const std::array<Rgb, Chart::kColourCount> Chart::kColours = {{
    {255, 0, 0},     {0, 255, 0},     {0, 0, 255},     {255, 255, 0},   {255, 0, 255},
    {0, 255, 255},   {128, 0, 0},     {0, 0, 128},     {0, 128, 0},     {255, 128, 0},
    {0, 128, 255},   {128, 0, 255},   {164, 200, 240}, {128, 128, 128}, {255, 255, 100},
    {192, 220, 192}, {255, 200, 200}, {200, 255, 200}, {200, 200, 255}, {255, 255, 200},
    {255, 200, 255}, {200, 255, 255}, {228, 200, 200}, {200, 200, 228}, {200, 228, 200},
    {255, 228, 200}, {200, 228, 255}, {228, 200, 255}, {235, 243, 252}, {228, 228, 228},
    {255, 255, 222}, {241, 247, 241},
}};

bool Chart::HasOwnLook() const {
  const auto isSet = [](const std::optional<Rgb>& colour) { return colour.has_value(); };
  return hasGround || !wallpaper.IsEmpty() || back.chosen || bottom.chosen || left.chosen ||
         std::ranges::any_of(colours_, isSet) || std::ranges::any_of(axisColours, isSet) ||
         std::ranges::any_of(texts, isSet, &ChartText::colour);
}

// --- Chart type ---

std::string Chart::KindText() const {
  // The search relies on kWords having a row for every ChartKind; a new kind without one would
  // dereference the end of the table.
  const auto row = std::ranges::find(kWords, kind, &KindWord::kind);
  return (isDeep ? "3D" : "2D") + std::string(row->word);
}

void Chart::SetKind(std::string_view text) {
  // At least one letter must follow the depth: "3DPI" is a deep pie, but "3D" alone gives a flat
  // line chart.
  const bool isWhole = text.size() > 2;
  isDeep = isWhole && EqualIgnoringCase(text.substr(0, 2), "3D");
  kind = isWhole ? KindNamed(text.substr(2), ChartKind::kLine) : ChartKind::kLine;
}

void Chart::ChangeKind(std::string_view text) {
  const std::string_view depth = text.substr(0, 2);
  if (!EqualIgnoringCase(depth, "2D") && !EqualIgnoringCase(depth, "3D")) Fail(Error::Component);
  isDeep = depth[0] == '3';
  // Unlike SetKind, this keeps the present kind if the word is empty or unknown: "3D" turns a flat
  // pie into a deep one.
  kind = KindNamed(text.substr(2), kind);
}

// --- Numbers ---

void Chart::SetCounts(int sets, int points) {
  const bool isFilled = setCount_ && pointCount_ && !sets_.empty();
  if (sets < 0 || points < 0 || isFilled) Fail(Error::Component);
  setCount_ = sets;
  pointCount_ = points;
}

double Chart::At(Element element) const {
  // Fails even inside the counts as long as nothing has been written or loaded.
  const bool isThere = element.set >= 1 && element.point >= 1 && element.set <= setCount_ &&
                       element.point <= pointCount_ && !sets_.empty();
  if (!isThere) Fail(Error::Component);
  const auto set = static_cast<size_t>(element.set - 1),
             point = static_cast<size_t>(element.point - 1);
  // Sets grow only as far as they are written, so a valid element may lie behind the stored
  // values.
  return set < sets_.size() && point < sets_[set].size() ? sets_[set][point] : 0;
}

// Makes the zero-based set hold at least the given number of points, and never shortens it. In an
// empty chart, writing element {2, 5} asks for set 1 and 5 points: sets_ gets two sets, the first
// empty, the second with 5 values, and stored_ rises by 5.
std::vector<double>& Chart::Grown(size_t set, size_t points) {
  const size_t had = set < sets_.size() ? sets_[set].size() : 0;
  const size_t more = points > had ? points - had : 0;
  // Tested before anything is resized, so a failure leaves the chart as it was. The set number is
  // limited too, because empty sets in front also take memory.
  if (std::max(set, stored_ + more) > kMostValues) Fail(Error::MemoryLimit);
  if (set >= sets_.size()) sets_.resize(set + 1);
  if (more) sets_[set].resize(points);
  stored_ += more;
  return sets_[set];
}

void Chart::Write(Element element, double value) {
  const bool fits = element.set >= 1 && element.point >= 1 && element.set <= setCount_ &&
                    element.point <= pointCount_;
  if (!fits) Fail(Error::Component);
  const auto point = static_cast<size_t>(element.point);
  Grown(static_cast<size_t>(element.set - 1), point)[point - 1] = Bounded(value);
}

// Parses into local lists and touches the chart only after the last possible refusal.
// "North=12,18|South=7,11|" gives two sets of two points and the legends North and South.
bool Chart::Load(std::string_view text, char betweenItems, char& behindSet, char point) {
  if (text.empty()) return ClearNumbers(), true;
  // The last character is cut off below in either case; a separator left there would add a further
  // set holding a single 0.
  const char end = text.back() == betweenItems ? behindSet : text.back();
  std::vector<std::vector<double>> sets;
  std::vector<std::optional<std::string>> names;
  size_t longest = 0;
  for (std::string_view rest = text.substr(0, text.size() - 1);;) {
    const size_t size = std::min(rest.find(end), rest.size());
    std::string_view row = rest.substr(0, size);
    std::optional<std::string> name;
    // Only the first item may carry a name. With several signs the name is what stands between the
    // last two: "a=b=5" gives the name "b" and the value 5.
    if (const size_t sign = row.substr(0, row.find(betweenItems)).rfind('='); sign != row.npos) {
      const std::string_view before = row.substr(0, sign);
      name = before.substr(before.rfind('=') + 1);
      row.remove_prefix(sign + 1);
    }
    if (row.find('=') != row.npos) return false;
    std::vector<double>& values = sets.emplace_back();
    // An empty item counts as 0, so each row yields at least one value and longest can't be 0 in
    // the division below.
    for (;;) {
      const size_t item = std::min(row.find(betweenItems), row.size());
      values.push_back(ReadValue(row.substr(0, item), point));
      if (item == row.size()) break;
      row.remove_prefix(item + 1);
    }
    names.push_back(std::move(name));
    longest = std::max(longest, values.size());
    if (size == rest.size()) break;
    rest.remove_prefix(size + 1);
  }
  // Dividing avoids an overflow of the product. The test counts the zeros added next: "1,2,3|4|"
  // becomes {1, 2, 3} and {4, 0, 0}.
  if (sets.size() > kMostValues / longest) Fail(Error::MemoryLimit);
  for (std::vector<double>& values : sets) values.resize(longest);

  // Must come before the assignments, since it resets the counts and stored_. Legends survive it,
  // so a set loaded without a name keeps its earlier one.
  ClearNumbers();
  behindSet = end;
  stored_ = sets.size() * longest;
  setCount_ = static_cast<int>(sets.size());
  pointCount_ = static_cast<int>(longest);
  sets_ = std::move(sets);
  for (size_t i = 0; i < names.size(); ++i) {
    if (!names[i]) continue;
    if (legends_.size() <= i) legends_.resize(i + 1);
    legends_[i] = std::move(*names[i]);
  }
  return true;
}

void Chart::ClearNumbers() {
  sets_.clear();
  stored_ = 0;
  setCount_ = pointCount_ = 0;
  pointTexts_.clear();
}

void Chart::ClearAll() {
  ClearNumbers();
  for (ChartText& part : texts) part.text.clear();
  legends_.clear();
  stackTexts_.clear();
}

size_t Chart::longest() const {
  size_t longest = 0;
  for (const std::vector<double>& set : sets_) longest = std::max(longest, set.size());
  return longest;
}

// The range includes zero, unless the program has set a start above zero. Lower values extend it.
Range Chart::Values() const {
  std::optional<double> lowest;
  double highest = 0;
  for (const std::vector<double>& set : sets_) {
    // minmax needs at least one value, and Grown can leave empty sets in front of a written one.
    if (set.empty()) continue;
    const auto [low, high] = std::ranges::minmax(set);
    lowest = std::min(lowest.value_or(low), low);
    highest = std::max(highest, high);
  }
  // Values from 5 to 9 give 0 to 9; with wishedLow 3 they give 3 to 9, and with wishedLow 7 they
  // give 5 to 9. A wishedHigh below 9 changes nothing.
  return {std::min(lowest.value_or(0), wishedLow.value_or(0)),
          std::max(highest, wishedHigh.value_or(0))};
}

Range Chart::Sums() const {
  Range range = {std::min(wishedLow.value_or(0), 0.0), std::max(wishedHigh.value_or(0), 0.0)};
  // Each point has one pile upwards and one downwards: 5, -2 and 4 give -2 to 9. Even ten million
  // values of 1e300 add up to a finite 1e307.
  std::vector<Range> piles(longest());
  for (const std::vector<double>& set : sets_)
    for (size_t i = 0; i < set.size(); ++i) (set[i] < 0 ? piles[i].low : piles[i].high) += set[i];
  for (const Range& pile : piles)
    range = {std::min(range.low, pile.low), std::max(range.high, pile.high)};
  return range;
}

// --- Texts ---

std::optional<ChartText::Part> ChartText::PartAt(Element element) {
  const auto [set, point] = element;
  struct Named {
    Element element;
    Part part;
  };
  constexpr Named kTitles[] = {{{0, 0}, kTitle},    {{-1, -1}, kTitle},  {{-1, -2}, kSubtitle},
                               {{-2, -1}, kFooter}, {{-3, -1}, kAcross}, {{-3, -2}, kUp},
                               {{-3, -3}, kDeep}};
  for (const Named& title : kTitles)
    if (title.element.set == set && title.element.point == point) return title.part;
  // Elements with both numbers positive are values and have no text part.
  if (set > 0 && point == 0) return kLegends;
  return set == 0 && point > 0 ? std::optional(kPoints) : std::nullopt;
}

std::string Chart::TextOf(Element element) const {
  if (element.set > 0) return element.point == 0 ? Get(legends_, element.set) : std::string();
  if (element.point > 0) return Get(pointTexts_, element.point);
  const std::optional<ChartText::Part> part = ChartText::PartAt(element);
  return part ? texts[*part].text : std::string();
}

void Chart::SetText(Element element, std::string_view text) {
  if (element.set > 0 && element.point == 0) return Put(legends_, element.set, text);
  if (element.set == 0 && element.point > 0) return Put(pointTexts_, element.point, text);
  // Writing to {0, 0} does nothing, although TextOf returns the title for it.
  if (ChartText* part = PartOf(element); part && element.set < 0) part->text = text;
}

std::string Chart::StackText(int set) const {
  const bool isThere = kind == ChartKind::kStack && static_cast<size_t>(set) <= stackTexts_.size();
  return isThere ? stackTexts_[static_cast<size_t>(set - 1)] : std::string();
}

// Ignored where stack labels have no meaning.
void Chart::SetStackText(int set, std::string_view text) {
  // The last condition skips a label that would leave a gap, where Put would fail: with one label
  // stored, set 2 is accepted and set 3 ignored.
  const bool hasPlace = kind == ChartKind::kStack && set <= setCount_ && pointCount_ <= 1 &&
                        static_cast<size_t>(set) <= stackTexts_.size() + 1;
  if (hasPlace) Put(stackTexts_, set, text);
}

// --- Appearance ---

Margins Chart::MarginsInForce() const {
  if (hasMargins_) return margins_;
  constexpr double kBesideLegends = 30;
  Margins usual;
  // Legends widen the margin on their side to 30, unless the program has placed them itself. With
  // the default kRight, left stays 20 and right becomes 30.
  if (legends_.empty() || texts[ChartText::kLegends].place) return usual;
  (legendPlace >= kTopRight ? usual.right : usual.left) = kBesideLegends;
  return usual;
}

Proportions Chart::ProportionsInForce() const {
  if (proportions_) return *proportions_;
  return kind == ChartKind::kPie ? Proportions{5, 100} : Proportions();
}

bool Chart::IsFree() const {
  // An unset fillsMargins doesn't stand in the way; only an explicit false does.
  return fillsMargins.value_or(true) && !hasMargins_ && !proportions_ && wallpaper.IsEmpty() &&
         std::ranges::none_of(texts, [](const ChartText& text) { return text.place.has_value(); });
}

void Chart::SetProportion(double Proportions::*which, double percent) {
  if (percent == 0) return proportions_.reset();
  // Starts from the values in force, so the other proportion keeps its default: height 20 on a pie
  // stores {20, 100}. Both then stay, even if the kind changes.
  Proportions next = ProportionsInForce();
  next.*which = percent;
  proportions_ = next;
}

}  // namespace vlt::gui
