// Properties that only buttons have.
#include "controls/kinds/button.h"
#include "controls/kinds/kinds.h"
#include "controls/properties.h"

namespace vlt::gui {
namespace {

// The cast is unchecked, so these handlers may only be reached for buttons.
Button& ButtonOf(PropertyCall& c) {
  return static_cast<Button&>(c.control);
}

void Text(PropertyCall& c) {
  if (!c.writes) return c.Give(ButtonOf(c).caption());
  ButtonOf(c).SetCaption(c.text);
}

void BitmapPosition(PropertyCall& c) {
  Button& button = ButtonOf(c);
  if (!c.writes) return c.Give(Number(button.picturePlace));
  const int place = c.Integer();
  // Zero and places above 4 are ignored without an error, while negative ones become 0. So 3 sets
  // 3, -1 sets 0 and 5 changes nothing.
  if (place == 0 || place > 4) return;
  button.picturePlace = std::max(place, 0);
  button.ShowFace();
}

void ImageCount(PropertyCall& c) {
  // A local copy, so that a checked new count goes through SetPictureCount.
  int count = ButtonOf(c).pictureCount();
  c.Value(count, 1, INT32_MAX);
  if (c.writes) ButtonOf(c).SetPictureCount(count);
}

// Chooses the button of a group to which properties refer.
void Id(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(c.control.member));
  const int member = c.Integer();
  // Clears the flag on the other buttons of the group. If no member matches, none is left set, and
  // lookups by number return the default one.
  c.controls.ForEach([&](Control& other) {
    if (other.number == c.control.number) other.standsForGroup = other.member == member;
    return true;
  });
}

}  // namespace

void AddButtonProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kText, Text},
      {Property::kBitmapPosition, BitmapPosition},
      {Property::kImageCount, ImageCount},
      {Property::kId, Id},
      {Property::kSignalOnly, [](PropertyCall& c) { c.Value(ButtonOf(c).signalsOnly); }},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
