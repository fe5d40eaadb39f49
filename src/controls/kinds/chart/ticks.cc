#include "controls/kinds/chart/ticks.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace vlt::gui {
namespace {

constexpr int kSteps = 10;  // between the ends of an axis of values
constexpr double kExact = 1e15;

// Formats a number: whole from a million on, with six digits below. If the axis exceeds the exact range, all
// numbers have six digits.
std::string NumberText(double value, double farthest, char point = '.') {
  constexpr double kMillion = 999999.5;  // rounded to six digits
  const bool isWhole = std::abs(value) >= kMillion && farthest < kExact;
  char text[32];
  const char* end =
      isWhole ? std::to_chars(text, std::end(text), std::llround(value)).ptr
              : std::to_chars(text, std::end(text), value, std::chars_format::general, 6).ptr;
  std::string number(text, static_cast<size_t>(end - text));
  std::ranges::replace(number, '.', point);
  return number;
}

// Uses a power of ten only for numbers that would be unreadable otherwise.
std::string RoundText(double value, int decimals, double farthest, char point) {
  constexpr int kMostDecimals = 9;
  if (farthest >= kExact || decimals > kMostDecimals) return NumberText(value, farthest, point);
  char text[32];
  const char* end =
      std::to_chars(text, std::end(text), value, std::chars_format::fixed, decimals).ptr;
  std::string number(text, static_cast<size_t>(end - text));
  std::ranges::replace(number, '.', point);
  return number;
}

// Returns the next of 1, 2, 5, 10, 20 ...
double RoundUp(double step) {
  for (double unit = 1;; unit *= 10)
    for (const double round : {unit, 2 * unit, 5 * unit})
      if (round >= step) return round;
}

// Omits texts that would touch. Numbers stay round: every second, fifth or tenth is kept. Names have no such
// order, so every third is possible too.
void LeaveOutTexts(std::vector<Tick>& ticks, const AxisRoom& axis, double stride) {
  for (Tick& tick : ticks)
    if (!tick.text.empty()) tick.room = axis.needs(tick);
  auto between = [&](const Tick& a, const Tick& b) { return (b.at - a.at) / 2 * axis.length; };
  auto touch = [&](const Tick& a, const Tick& b) { return between(a, b) < (a.room + b.room) / 2; };
  auto stays = [&](const Tick& tick) {
    return !tick.text.empty() && std::fmod(tick.number, stride) == 0;
  };
  auto isCrowded = [&] {
    const Tick* before = nullptr;
    for (const Tick& tick : ticks) {
      if (tick.isEnd || !stays(tick)) continue;
      if (before && touch(*before, tick)) return true;
      before = &tick;
    }
    return false;
  };
  while (isCrowded()) stride = ticks[0].isName ? stride + 1 : RoundUp(stride + 1);

  std::vector<Tick*> shown;
  for (Tick& tick : ticks) {
    tick.hasGrid = tick.isEnd || stays(tick);
    if (!tick.hasGrid) tick.text.clear();
    if (tick.text.empty()) continue;
    // An end replaces texts that would touch it.
    if (tick.isEnd) {
      while (!shown.empty() && touch(*shown.back(), tick)) {
        shown.back()->text.clear();
        shown.pop_back();
      }
    } else if (!shown.empty() && touch(*shown.back(), tick)) {
      tick.text.clear();
      continue;
    }
    shown.push_back(&tick);
  }
  for (size_t i = 0; i < shown.size(); ++i) {
    double nearest = axis.length;
    if (i > 0) nearest = std::min(nearest, between(*shown[i - 1], *shown[i]));
    if (i + 1 < shown.size()) nearest = std::min(nearest, between(*shown[i], *shown[i + 1]));
    shown[i]->room = std::max(nearest, shown[i]->room);
  }
}

}  // namespace

// Each tick has a text if there are up to eight steps, or if the step is 2, because every second one would be
// 4, 8, 12. Otherwise every second tick has one.
static std::vector<Tick> RoundTicks(const Scale& values, RoundStep step, const AxisRoom& axis,
                                    char point) {
  constexpr long kMostTexts = 8;
  const double size = step.Size();
  const long first = std::lround(values.low / size), last = std::lround(values.high / size);
  const bool hasAll = last - first <= kMostTexts || step.times == 2;
  const double stride = hasAll ? step.times : 2 * step.times;
  const int decimals = std::max(stride < 10 ? -step.power : -step.power - 1, 0);
  const double farthest = std::max(std::abs(values.low), std::abs(values.high));
  std::vector<Tick> ticks;
  for (long i = first; i <= last; ++i) {
    const double value = static_cast<double>(i) * size;
    ticks.push_back({.at = values.At(value),
                     .text = RoundText(value, decimals, farthest, point),
                     .number = static_cast<double>(i * step.times)});
  }
  std::vector<Tick> shown = ticks;
  LeaveOutTexts(shown, axis, stride);
  if (std::ranges::count(shown, std::string(), &Tick::text) < last - first) return shown;
  // Zero alone doesn't show the scale. If there is room for one more text, it is the farthest number.
  const double most = std::max(values.high, -values.low) / size * step.times;
  LeaveOutTexts(ticks, axis, std::floor(most / stride + 1e-9) * stride);
  return ticks;
}

std::vector<Tick> ValueTicks(const Axes& axes, const AxisRoom& axis, char point) {
  const Scale& values = axes.values;
  if (axes.step) return RoundTicks(values, *axes.step, axis, point);
  const double farthest = std::max(std::abs(values.low), std::abs(values.high));
  auto textOf = [&](double value) { return NumberText(value, farthest, point); };
  if (values.IsFlat())
    return {{.at = values.At(values.low), .text = textOf(values.low), .isEnd = true}};
  std::vector<Tick> ticks;
  auto run = [&](double from, double to) {
    const double step = (to > from ? 1 : -1) * (values.high - values.low) / kSteps;
    int count = from == 0 && to < 0 && values.high > 0;  // zero already has a tick
    for (double at = from + count * step; (to - at) / step > 1e-6; at = from + ++count * step)
      ticks.push_back({.at = values.At(at), .text = textOf(at), .number = double(count)});
    ticks.push_back({.at = values.At(to), .text = textOf(to), .isEnd = true});
  };
  if (values.low < 0) run(std::min(values.high, 0.0), values.low);
  std::ranges::reverse(ticks);
  if (values.high > 0) run(std::max(values.low, 0.0), values.high);
  LeaveOutTexts(ticks, axis, 2);
  return ticks;
}

// If items are too close together for a tick each, only those with round numbers have one, or those with a
// name.
std::vector<Tick> ItemTicks(const Chart& chart, const Axes& axes, const AxisRoom& axis) {
  std::vector<Tick> ticks;
  const std::vector<std::string>& names = chart.pointTexts();
  const double first = std::ceil(axes.items.low + (chart.indexMode == 1));
  const double last = first + static_cast<double>(axes.count) - 1;
  if (last < first) return ticks;
  // Columns counted from 0 begin there, so their centres are half a step further.
  const auto placeOf = [&](double item) { return axes.items.At(item - first + axes.first); };
  const double most = std::max(axis.length / kNearestTicks, 1.0);
  const double step = RoundUp((last - first) / most);
  if (names.empty()) {
    for (double at = std::ceil(first / step) * step; at <= last; at += step)
      ticks.push_back({.at = placeOf(at), .text = NumberText(at, last), .number = at});
    LeaveOutTexts(ticks, axis, step);
    return ticks;
  }
  const auto count = std::min(names.size(), static_cast<size_t>(last - first) + 1);
  const auto isNamed = [](const std::string& name) {
    return name.find_first_not_of(' ') != name.npos;
  };
  const auto named =
      static_cast<double>(std::count_if(names.begin(), names.begin() + count, isNamed));
  const double each = std::ceil(named / most);
  double number = 0;
  for (double at = first; at <= last; ++at) {
    const auto index = static_cast<size_t>(at - first);
    if (step > 1 && index >= count) break;
    const bool hasName = index < count && isNamed(names[index]);
    const bool isShown = hasName && std::fmod(number, each) == 0;
    if (isShown || step == 1)
      ticks.push_back({.at = placeOf(at),
                       .text = isShown ? names[index] : std::string(),
                       .number = number,
                       .isName = true});
    number += hasName;
  }
  LeaveOutTexts(ticks, axis, each);
  return ticks;
}

}  // namespace vlt::gui
