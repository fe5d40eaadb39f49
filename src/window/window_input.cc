/*
 * Puts the text, keys and mouse events of a window into the terminal's ring, except for keys that
 * interrupt, which go to the terminal directly. The mouse state in the ring keeps the last cell
 * and the pressed buttons, which links a release to its press.
 */
#include "window/window_input.h"

#include <cstdlib>

#include "terminal/ui_keys.h"
#include "window/window_view.h"

namespace vlt {

void WindowInput::HandleEvent(const ui::Event& event) {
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
    case ui::Event::kWheelAcross:
      Mouse(event);
      break;
    default:
      break;
  }
}

void WindowInput::Key(int code, int modifiers) {
  // Only the Ctrl bit is tested, so Ctrl+Shift+C interrupts too.
  const bool interrupts = code == ui::kKeyBreak || (code == 'C' && modifiers & ui::kControl);
  if (interrupts) return terminal_.Interrupt();
  ring_.Put(KeyBytes(code, modifiers));
}

void WindowInput::Mouse(const ui::Event& event) {
  Point cell;
  if (!view_.CellAt(event.source, {event.x, event.y}, cell)) return;
  ring_.mouse.column = cell.x;
  ring_.mouse.line = cell.y;
  const int shifts = (event.modifiers & ui::kShift ? kMouseShift : 0) |
                     (event.modifiers & ui::kControl ? kMouseCtrl : 0);
  if (event.kind == ui::Event::kWheel || event.kind == ui::Event::kWheelAcross) {
    const bool across = event.kind == ui::Event::kWheelAcross;
    const int step =
        event.code > 0 ? (across ? kWheelRight : kWheelUp) : (across ? kWheelLeft : kWheelDown);
    // One entry per step: a code of -3 puts three entries for down or left, and 0 puts none.
    for (int i = 0; i < std::abs(event.code); ++i) ring_.PutWheel(step | shifts);
  } else if (event.kind == ui::Event::kPress) {
    ring_.mouse.buttons = event.code | shifts | (event.twice ? kDoubleClick : 0);
    ring_.PutMouse(ring_.mouse.buttons);
  } else if (event.kind == ui::Event::kRelease && ring_.mouse.buttons != 0) {
    // Repeats the code of the press, including its shifts and double click. A release without a
    // reported press is dropped.
    ring_.PutMouse(ring_.mouse.buttons | kReleased);
    ring_.mouse.buttons = 0;
  }
}

}  // namespace vlt
