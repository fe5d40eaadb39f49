// Converts keys and mouse events of a window into the input that programs read from the input ring.
#pragma once

#include "terminal/input_ring.h"
#include "terminal/terminal.h"
#include "ui/system.h"

namespace vlt {

class WindowView;

class WindowInput {
 public:
  WindowInput(Terminal& terminal, const WindowView& view)
      : terminal_(terminal), ring_(terminal.ring()), view_(view) {}

  void HandleEvent(const ui::Event& event);

 private:
  void Key(int code, int modifiers);
  void Mouse(const ui::Event& event);

  Terminal& terminal_;
  InputRing& ring_;
  const WindowView& view_;
};

}  // namespace vlt
