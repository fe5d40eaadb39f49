// Properties of scroll bars.
#include "controls/kinds/scroll_bar.h"
#include "controls/properties.h"

namespace vlt::gui {
namespace {

// Marks the three entries whose properties other controls register as well, with functions of
// their own. The remaining entries have no counterpart there and go without it.
constexpr uint32_t kBars = 0x3000;

ScrollBar& BarOf(PropertyCall& c) {
  return static_cast<ScrollBar&>(c.control);
}

void Value(PropertyCall& c) {
  ScrollBar& bar = BarOf(c);
  if (!c.writes) return c.Give(Number(bar.Read(0, 0, 0)));
  // Text is parsed into c.number first, because c.Integer() converts from there.
  if (c.isText && !ParseNumber(c.in.arithmetic, c.text, c.number)) Fail(Error::ValueKind);
  // Write takes the highest value too, so the present one is passed along to stay as it is.
  bar.Write(c.Integer(), bar.highest);
}

// Stored without a check: they are interpreted when the user scrolls.
template <int ScrollBar::*kField>
void Step(PropertyCall& c) {
  c.Value(BarOf(c).*kField, INT32_MIN, INT32_MAX);
}

}  // namespace

void AddScrollBarProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kValue, Value, kBars},
      {Property::kAuto, [](PropertyCall& c) { c.Value(BarOf(c).tracks); }, kBars},
      {Property::kScrollWheel, Step<&ScrollBar::wheel>, kBars},
      {Property::kBigJump, Step<&ScrollBar::page>},
      {Property::kSmallJump, Step<&ScrollBar::line>},
      {Property::kMaxValue, Step<&ScrollBar::highest>},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
