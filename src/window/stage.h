// A top-level window that contains text windows: the main window, or that of a single text window. If its
// contents are larger, it scrolls them. It may have a message bar.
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

  Size room() const { return room_; }  // for text windows: the visible area
  Size RoomForText() const;            // excludes the scroll bars
  void SetRoom(Size room);             // resizes the frame for it, limited by the screen
  Size wished() const {
    return HasOwnSize() && frame_->state() != ui::kMaximised ? room_ : wished_;
  }
  bool HasOwnSize() const { return room_ != given_; }  // resized by the user
  // Tells the stage the new size of its frame. Returns false if the program has set that size.
  bool Resized(Size inside, ui::FrameState state);
  void Place();                        // call it after a bar has appeared or grown
  void TakeEdge(bool right, bool on);  // reserves room for a scroll bar, at the right or below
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
  bool isOutOfDate_ = false;  // the normal size of the maximised frame no longer fits the contents
  Size edges_;                // width of the right scroll bar, and height of the lower one
};

}  // namespace vlt
