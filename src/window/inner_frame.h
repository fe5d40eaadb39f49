// The frame of a text window inside the main window, for windows that the user may move, resize or close: a
// title bar with buttons, edges that can be dragged, a message bar, and a scroll area that shows part of the
// cells.
#pragma once

#include <memory>
#include <vector>

#include "drawing/palette.h"
#include "terminal/text_window.h"
#include "ui/system.h"
#include "window/message_bar.h"

namespace vlt {

class InnerFrame {
 public:
  enum Part { kNothing, kTitle, kRightEdge, kLowerEdge, kCorner, kMinimise, kMaximise, kClose };

  // Returns true if the options with which a program has opened the window need such a frame.
  static bool IsNeededFor(const TextWindow& window);
  InnerFrame(ui::System& system, ui::View& inside, const TextWindow& window, int barHeight);

  ui::Pane& pane() const { return *pane_; }
  ui::Port& port() const { return *port_; }
  MessageBar& bar() { return bar_; }
  const MessageBar& bar() const { return bar_; }
  // Position of the first cell in the scroll area. It is negative, because the frame covers the outermost
  // cells.
  Point corner() const { return {-border_.width, -border_.height}; }
  Size visible() const { return visible_; }  // in cells, including the frame
  ui::FrameState state() const { return state_; }

  void Place(const TextWindow& window, Point corner, Size cell);
  void Repaint() { isStale_ = true; }
  void Show(const TextWindow& window, bool isCurrent, const Palette& palette);

  Part PartAt(Point place) const;
  bool Has(Part button) const;
  void Resize(Size cells);
  void SetState(ui::FrameState state);  // when minimised, only the title bar is visible
  Rectangle restored;                   // place before it was maximised

 private:
  struct Button {
    Part part;
    Box place;
  };
  void DrawButton(const Button& button, Rgb colour);
  void PlaceButtons();

  ui::System& system_;
  std::unique_ptr<ui::Pane> pane_;
  std::unique_ptr<ui::Port> port_;
  MessageBar bar_;
  std::vector<Button> buttons_;
  const bool isResizable_;
  Size whole_, visible_, cell_, border_;
  Box placed_;
  ui::FrameState state_ = ui::kNormal;
  bool isStale_ = true, wasCurrent_ = false;
};

}  // namespace vlt
