/*
 * Translates key codes both ways through one shared table, while function keys keep their distance
 * from F1 and a few other keys become single bytes.
 */
#include "terminal/ui_keys.h"

#include "terminal/key_definitions.h"

namespace vlt {
namespace {

struct Pair {
  int key, code;
};
constexpr Pair kSpecial[] = {
    {ui::kKeyTab, kKeyTab},   {ui::kKeyInsert, kKeyInsert}, {ui::kKeyDelete, kKeyDelete},
    {ui::kKeyHome, kKeyHome}, {ui::kKeyEnd, kKeyEnd},       {ui::kKeyPageUp, kKeyPageUp},
    {ui::kKeyLeft, kKeyLeft}, {ui::kKeyRight, kKeyRight},   {ui::kKeyPageDown, kKeyPageDown},
    {ui::kKeyUp, kKeyUp},     {ui::kKeyDown, kKeyDown}};

}  // namespace

std::string KeyBytes(int code, int modifiers) {
  const int shifts = (modifiers & ui::kShift ? kShift : 0) | (modifiers & ui::kControl ? kCtrl : 0);
  // Comes first, so no code from ui::kKeyF1 upwards reaches the tests below.
  if (code >= ui::kKeyF1) return SpecialKey(shifts, kKeyF1 + code - ui::kKeyF1);
  // With Shift or Ctrl, Tab goes on to the table, which keeps the modifiers.
  if (code == ui::kKeyTab && !shifts) return "\t";
  for (const Pair& special : kSpecial)
    if (special.key == code) return SpecialKey(shifts, special.code);
  if (code == ui::kKeyEnter) return "\r";
  if (code == ui::kKeyEscape) return "\x1b";
  if (code == ui::kKeyBackspace) return "\b";
  // Ctrl+A gives 65 & 31 = 1. Ctrl+@ gives one zero byte, not an empty string.
  if (code >= '@' && code <= '_' && modifiers & ui::kControl) return {static_cast<char>(code & 31)};
  return {};
}

int UiKey(int keyCode) {
  for (const Pair& special : kSpecial)
    if (special.code == keyCode) return special.key;
  if (keyCode == ' ') return ' ';  // Ctrl+Space
  // kKeyF1 + 2 becomes ui::kKeyF1 + 2.
  return keyCode >= kKeyF1 ? ui::kKeyF1 + keyCode - kKeyF1 : 0;
}

}  // namespace vlt
