// What the mouse does with the terminal's own things, whatever the program reads: it moves text windows by
// their title bars and clicks on the message bar.
#pragma once

#include <optional>

#include "host/terminal/terminal.h"
#include "host/window/window_view.h"

namespace vlt {

class WindowMouse {
 public:
  WindowMouse(Terminal& terminal, const WindowView& view) : terminal_(terminal), view_(view) {}

  // False when it is for the program.
  bool Take(const ui::Event& event);

 private:
  bool TakeTitleBar(const ui::Event& event);

  Terminal& terminal_;
  const WindowView& view_;
  struct Moved {
    int number;
    int grip;  // the column of its title that is held
  };
  std::optional<Moved> moved_;
};

}  // namespace vlt
