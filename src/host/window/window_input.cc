/*
 * Turns events of the window system into what a program reads from the input ring. Take sorts them
 * by kind: text goes in as it is, Key makes bytes or special key codes, and Mouse keeps the ring's
 * mouse state and adds clicks and wheel steps.
 */
#include "host/window/window_input.h"

#include <cstdlib>

#include "host/terminal/key_definitions.h"
#include "host/window/window_view.h"
#include "platform/signals.h"

namespace vlt {

static constexpr int kWindowClosed = -1999;

void WindowInput::Take(const ui::Event& event) {
  switch (event.kind) {
    case ui::Event::kText:
      ring_.Put(event.text);
      break;
    case ui::Event::kKey:
      Key(event.code, event.modifiers);
      break;
    case ui::Event::kPress:
    case ui::Event::kRelease:
    case ui::Event::kMove:
    case ui::Event::kWheel:
      Mouse(event);
      break;
    case ui::Event::kCloseWished:
      // Nothing is closed here: the wish goes into the ring as a control event.
      ring_.PutControlEvent(kWindowClosed);
      break;
    default:
      break;
  }
}

void WindowInput::Key(int code, int modifiers) {
  struct Special {
    int key, code;
  };
  static constexpr Special kSpecial[] = {
      {ui::kKeyInsert, kKeyInsert},     {ui::kKeyDelete, kKeyDelete}, {ui::kKeyHome, kKeyHome},
      {ui::kKeyEnd, kKeyEnd},           {ui::kKeyPageUp, kKeyPageUp}, {ui::kKeyLeft, kKeyLeft},
      {ui::kKeyPageDown, kKeyPageDown}, {ui::kKeyRight, kKeyRight},   {ui::kKeyUp, kKeyUp},
      {ui::kKeyDown, kKeyDown}};
  const int shifts = (modifiers & ui::kShift ? kShift : 0) | (modifiers & ui::kControl ? kCtrl : 0);
  if (code >= ui::kKeyF1) return ring_.Put(SpecialKey(shifts, kKeyF1 + code - ui::kKeyF1));
  // Only with Shift or Ctrl; a plain Tab goes on to become a byte below.
  if (code == ui::kKeyTab && shifts != 0) return ring_.Put(SpecialKey(shifts, kKeyTab));
  for (const Special& special : kSpecial)
    if (special.key == code) return ring_.Put(SpecialKey(shifts, special.code));
  const bool interrupts = code == ui::kKeyBreak || (code == 'C' && modifiers & ui::kControl);
  if (interrupts) return RequestInterrupt();
  char byte = 0;
  if (code == ui::kKeyEnter) byte = '\r';
  if (code == ui::kKeyEscape) byte = '\x1b';
  if (code == ui::kKeyBackspace) byte = '\b';
  if (code == ui::kKeyTab) byte = '\t';
  // Ctrl with a letter gives its control byte: 'A' is 65 and 65 & 31 is 1. Ctrl+C has already left
  // as an interrupt.
  if (code >= '@' && code <= '_' && modifiers & ui::kControl) byte = static_cast<char>(code & 31);
  if (byte) ring_.Put({&byte, 1});
}

void WindowInput::Mouse(const ui::Event& event) {
  // This also sets the mouse's place in the ring, so a move updates it without putting in an
  // event.
  if (!view_.CellAt(event.source, {event.x, event.y}, ring_.mouse.column, ring_.mouse.line)) return;
  const int shifts = (event.modifiers & ui::kShift ? kMouseShift : 0) |
                     (event.modifiers & ui::kControl ? kMouseCtrl : 0);
  if (event.kind == ui::Event::kWheel) {
    for (int i = 0; i < std::abs(event.code); ++i)
      ring_.PutWheel((event.code > 0 ? kWheelUp : kWheelDown) | shifts);
  } else if (event.kind == ui::Event::kPress) {
    ring_.mouse.buttons = event.code | shifts | (event.twice ? kDoubleClick : 0);
    ring_.PutMouse(ring_.mouse.buttons);
  } else if (event.kind == ui::Event::kRelease && ring_.mouse.buttons != 0) {
    // The buttons kept from the press are used, so the release names the same button and shifts
    // even if Shift was let go in between.
    ring_.PutMouse(ring_.mouse.buttons | kReleased);
    ring_.mouse.buttons = 0;
  }
}

}  // namespace vlt
