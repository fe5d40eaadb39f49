// Mouse actions that the terminal handles itself: moving text windows by their title bars, clicks on the
// message bar, and text selection. If the program reads the mouse, selection needs Shift.
#pragma once

#include <optional>

#include "terminal/terminal.h"
#include "window/window_commands.h"
#include "window/window_view.h"

namespace vlt {

class WindowMouse {
 public:
  WindowMouse(Terminal& terminal, WindowView& view, WindowCommands& commands)
      : terminal_(terminal), view_(view), commands_(commands) {}

  // Returns false if the event is for the program.
  bool HandleEvent(const ui::Event& event);

 private:
  bool TakeInnerFrame(const ui::Event& event);
  void Drag(InnerFrame& frame, const TextWindow& window, Point to);
  void Use(InnerFrame& frame, InnerFrame::Part part, TextWindow& window);
  bool TakeTitleBar(const ui::Event& event, Point cell);
  bool TakeMark(const ui::Event& event, Point cell);

  Terminal& terminal_;
  WindowView& view_;
  WindowCommands& commands_;
  struct Moved {
    int number;
    int grip;  // column of the title bar where it was pressed
  };
  std::optional<Moved> moved_;
  InnerFrame::Part held_ = InnerFrame::kNothing;
  Point grip_;  // cell of the frame where it was pressed
  std::optional<Point> markedFrom_;
};

}  // namespace vlt
