// A window of the desktop in which text windows stand: the main one, or that of a text window that stands
// alone. What is larger than it scrolls; a message bar may lie below.
#pragma once

#include "ui/system.h"
#include "window/message_bar.h"
#include "window/tool_bar.h"

namespace vlt {

class Stage {
 public:
  Stage(ui::System& system, const ui::FrameLook& look, ui::Frame* owner, int barHeight = -1,
        int toolBarHeight = -1);

  ui::Frame& frame() { return *frame_; }
  const ui::Frame& frame() const { return *frame_; }
  ui::Port& port() const { return *port_; }
  MessageBar& bar() { return bar_; }
  const MessageBar& bar() const { return bar_; }
  ToolBar& tools() { return tools_; }
  const ToolBar& tools() const { return tools_; }

  Size room() const { return room_; }  // for text windows, as far as it is in view
  Size RoomForText() const;            // without that for scroll bars
  void SetRoom(Size room);  // the frame takes the size for it, as far as the screen has that
  Size wished() const {
    return HasOwnSize() && frame_->state() != ui::kMaximised ? room_ : wished_;
  }
  bool HasOwnSize() const { return room_ != given_; }  // which people gave it
  // The frame has this size. False when it is the one that it was given.
  bool Resized(Size inside, ui::FrameState state);
  void Place();                        // after a bar has come or grown
  void TakeEdge(bool right, bool on);  // for a scroll bar beside the room, or below it
  Box EdgeOf(bool right) const;

 private:
  void PlaceInside();
  void TakeSize(Size inside);
  Size Fitting(Size room) const;

  ui::System& system_;
  std::unique_ptr<ui::Frame> frame_;
  std::unique_ptr<ui::Port> port_;
  MessageBar bar_;
  ToolBar tools_;
  Size room_, given_, wished_;
  bool isOutOfDate_ = false;  // the size to which people restore the frame
  Size edges_;                // how wide the one at the right is, and how high the lower one
};

}  // namespace vlt
