// Marks text by keys: the arrows, Home and End move a block over the current window, with Shift they mark. Enter
// copies and ends it, Escape and the right mouse button only end it.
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
  // Everything is for it while it is on.
  bool Take(const ui::Event& event);

 private:
  void End(bool copies);
  void Move(int key, const Rectangle& inside);
  void Extend(Point from);

  Terminal& terminal_;
  WindowView& view_;
  ui::System& system_;
  std::optional<Point> from_;  // where the mark began
};

}  // namespace vlt
