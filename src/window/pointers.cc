/*
 * Translates the pointer numbers 0 to 13 to desktop pointers, unless a setting names another shape
 * for the number.
 */
#include "window/pointers.h"

#include <array>

#include "base/text.h"

namespace vlt {

using ui::Pointer;

// The position in this list is the pointer's number, so its order must stay. The range check
// follows its size.
static constexpr std::array kUsual = {
    Pointer::kArrow,       Pointer::kWait, Pointer::kText,      Pointer::kSizeAll,
    Pointer::kSizeFalling, Pointer::kHand, Pointer::kForbidden, Pointer::kArrow,
    Pointer::kHappy,       Pointer::kSad,  Pointer::kSizeDown,  Pointer::kSizeAcross,
    Pointer::kForbidden,   Pointer::kNone};

static constexpr std::pair<std::string_view, Pointer> kNames[] = {
    {"*appstart", Pointer::kBusy},
    {"*cross", Pointer::kCross},
    {"*ibeam", Pointer::kText},
    {"*hand", Pointer::kHand},
    {"*help", Pointer::kHelp},
    {"*no", Pointer::kForbidden},
    {"*size", Pointer::kSizeAll},
    {"*sizenesw", Pointer::kSizeRising},
    {"*sizenwse", Pointer::kSizeFalling},
    {"*sizewe", Pointer::kSizeAcross},
    {"*sizens", Pointer::kSizeDown},
    {"*uparrow", Pointer::kUp},
    {"*wait", Pointer::kWait},
    {"VltHand", Pointer::kHand},
    {"VltNoHand", Pointer::kForbidden},
    {"VltHappy", Pointer::kHappy},
    {"VltSad", Pointer::kSad}};

// The number is corrected before the key is built, so 99 reads the setting Cursor0.
ui::Pointer PointerNumber(const IniFile& settings, int number) {
  if (number < 0 || number >= static_cast<int>(kUsual.size())) number = 0;
  const std::string name = settings.Text("Config", "Cursor" + std::to_string(number));
  for (const auto& [word, pointer] : kNames)
    if (EqualIgnoringCase(word, name)) return pointer;
  // For number 5, an unlisted name with an asterisk gives the arrow, but any other unlisted name
  // gives the usual hand.
  return name.starts_with('*') ? Pointer::kArrow : kUsual[static_cast<size_t>(number)];
}

}  // namespace vlt
