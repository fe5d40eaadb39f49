// Chooses the ticks of an axis, and those with a text. If texts would touch, only every second or third one
// is displayed, uniformly along the whole axis, because a single gap looks like an error in the data.
#pragma once

#include <functional>

#include "controls/kinds/chart/shapes.h"

namespace vlt::gui {

constexpr int kNearestTicks = 4;  // in points

struct Tick {
  double at;  // position on the axis, from -1 to 1
  std::string text;
  // Counted from 0 or from the start of the axis; texts are kept at multiples of a step.
  double number = 0;
  bool isEnd = false;    // always has a text
  bool isName = false;   // the text may be shortened
  bool hasGrid = false;  // has a line across the box
  int row = 0;           // row of texts in which it is displayed
  double room = 0;       // available length for its text
};

// Size of an axis on the screen, in points.
struct AxisRoom {
  double length;
  // Returns the minimum length that a tick's text needs, including the gap to the next one.
  std::function<double(const Tick&)> needs;
};

// Returns ticks at round numbers from end to end. If the program has set an end: at ten steps away from zero
// on both sides, and at each end.
std::vector<Tick> ValueTicks(const Axes& axes, const AxisRoom& axis, char point);
std::vector<Tick> ItemTicks(const Chart& chart, const Axes& axes, const AxisRoom& axis);

}  // namespace vlt::gui
