// Text selection with the keyboard. Arrows, Home and End move a block cursor in the current window, and with
// Shift they select. Enter copies the selection and ends this mode. Escape and the right mouse button end it
// without copying.
#pragma once

#include <optional>

#include "terminal/terminal.h"
#include "window/window_view.h"

namespace vlt {

class KeyboardMark {
 public:
  KeyboardMark(Terminal& terminal, WindowView& view, ui::System& system)
      : terminal_(terminal), view_(view), system_(system) {}

  void Begin();
  // Handles an event. While the mode is on, it takes all input.
  bool HandleEvent(const ui::Event& event);

 private:
  void End(bool copies);
  void Move(int key, const Rectangle& inside);
  void Extend(Point from);

  Terminal& terminal_;
  WindowView& view_;
  ui::System& system_;
  std::optional<Point> from_;  // the cell where the selection begins
};

}  // namespace vlt
