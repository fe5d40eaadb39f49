/*
 * Keeps a bar across the top of a frame, in a pane that the first Open creates; until then its
 * height is 0. Place sets the size and marks the bar as stale, and the next Show paints it once.
 */
#include "window/tool_bar.h"

namespace vlt {

static constexpr int kSpace = 3;  // points above and below the controls

ui::View& ToolBar::Open() {
  if (!pane_) {
    // The size of 1 by 1 is provisional: Place must follow, which also makes Show paint the pane.
    pane_ = system_.NewPane(frame_, {0, 0, 1, 1});
    pane_->Change({.shown = ui::ViewState::kOn});
  }
  return *pane_;
}

int ToolBar::height() const {
  if (!pane_) return 0;
  if (height_ > 0) return height_;
  constexpr int kEdges = 8;  // frame of a button around its text
  return pane_->canvas().Measure("X", system_.desktop().menuFont).height + kEdges + 2 * kSpace;
}

void ToolBar::Place(int width) {
  if (!pane_) return;
  width_ = width;
  pane_->Place({0, 0, width, height()});
  isStale_ = true;
}

// A bar of 30 points leaves controls 24 points, from y 3.
Box ToolBar::room() const {
  return {0, kSpace, width_, height() - 2 * kSpace};
}

void ToolBar::Show() {
  if (!pane_ || !std::exchange(isStale_, false)) return;
  const ui::Desktop& desktop = system_.desktop();
  Canvas& canvas = pane_->canvas();
  canvas.Shape({.box = {0, 0, width_, height()}}, {.style = Pen::kNone},
               {.pattern = Brush::kSolid, .colour = desktop.face});
  const Point edge[] = {{0, height() - 1}, {width_ - 1, height() - 1}};
  canvas.Lines(edge, {.colour = desktop.border});
}

}  // namespace vlt
