// Where an axis has its ticks, and which of them have a text. Where texts would touch, every second one stays, or every
// third: the same along the whole axis, since a single gap looks like a mistake in the data.
#pragma once

#include <functional>

#include "controls/kinds/chart/shapes.h"

namespace vlt::gui {

constexpr int kNearestTicks = 4;  // points

struct Tick {
  double at;  // along the axis, from -1 to 1
  std::string text;
  double number = 0;     // counted from 0 or where the axis begins: those that remain are multiples
  bool isEnd = false;    // always has its text
  bool isName = false;   // its text may be shortened
  bool hasGrid = false;  // a line across the box
  int row = 0;           // of the texts below one another
  double room = 0;       // along the axis, for its text
};

// An axis as it is seen, all in points.
struct AxisRoom {
  double length;
  // What the text takes of it at least, with the gap to the next one.
  std::function<double(const Tick&)> needs;
};

// Round numbers from end to end. Where the program has set an end: ten steps away from zero on both sides, and one
// tick at each end.
std::vector<Tick> ValueTicks(const Axes& axes, const AxisRoom& axis, char point);
std::vector<Tick> ItemTicks(const Chart& chart, const Axes& axes, const AxisRoom& axis);

}  // namespace vlt::gui
