// Forms in desktop windows: their views are placed on the panes of the text windows.
#pragma once

#include "terminal/forms.h"
#include "window/window_view.h"

namespace vlt {

// Puts controls of forms into the views of the text windows. Each request about a window is passed
// to the pane or stage that the view holds for it, and makers are created on that pane, on a bar
// or on the frame of a stage. The constructor sets two callbacks in the view that capture this
// object, so the view must not call them after the object is gone.
class WindowForms : public Forms {
 public:
  WindowForms(ui::System& system, WindowView& view, const WindowSettings& settings)
      : system_(system), view_(view), settings_(settings) {
    // Both callbacks test their handler at the time of the call, so handlers can be set or
    // replaced later. Without onFocus the answer is false.
    view.controlTakesFocus = [this] { return onFocus && onFocus(); };
    view.onCellSize = [this] {
      if (onCellSize) onCellSize();
    };
  }

  std::unique_ptr<ui::ControlMaker> MakerIn(TextWindow& window) override {
    return system_.NewMaker(view_.PaneOf(window).pane());
  }
  std::unique_ptr<ui::ControlMaker> MakerOnBar(int line) override {
    return system_.NewMaker(view_.OpenBar(line));
  }
  Box PlaceOnBar(int line) const override { return view_.PlaceOnBar(line); }
  std::unique_ptr<ui::ControlMaker> MakerAtEdge(TextWindow& window, bool right) override {
    Stage* stage = view_.FilledBy(window);
    // Only a window that fills a stage has edges. For others the result is null, and no edge is
    // taken.
    if (!stage) return nullptr;
    stage->TakeEdge(right, true);
    return system_.NewMaker(stage->frame());
  }
  Box PlaceAtEdge(TextWindow& window, bool right) override {
    const Stage* stage = view_.FilledBy(window);
    return stage ? stage->EdgeOf(right) : Box();
  }
  void FreeEdge(TextWindow& window, bool right) override {
    // Gives back the edge that MakerAtEdge has taken; without a stage there is nothing to free.
    if (Stage* stage = view_.FilledBy(window)) stage->TakeEdge(right, false);
  }
  Size cell() const override { return view_.cell(); }
  // Panes have a lettering of their own, so this size can differ from that of cell().
  Size CellOf(TextWindow& window) override { return view_.PaneOf(window).lettering().cell; }
  Font FontOf(TextWindow& window) override { return view_.PaneOf(window).CellFont(); }
  int LetterHeightOf(TextWindow& window) override {
    return view_.PaneOf(window).lettering().letterHeight;
  }
  Font captionFont() const override { return system_.desktop().menuFont; }
  double growth() const override { return view_.growth(); }
  Size countedCell() const override { return view_.lettering().counted; }
  void ShowMessage(std::string_view text) override { view_.ShowMessage(text); }
  ui::System* system() override { return &system_; }
  double scale() const override { return system_.desktop().scale; }
  ui::Pointer ButtonPointer(bool isEnabled, bool isLink) const override {
    return settings_.ButtonPointer(isEnabled, isLink);
  }
  std::optional<Point> CellAt(const ui::Event& click) const override {
    // The point of a click is relative to the view that reported it, so it is converted only if
    // that view is the current pane.
    if (!view_.current().Has(click.source)) return std::nullopt;
    return view_.current().CellAt({click.x, click.y});
  }
  void FocusText(TextWindow& window) override {
    view_.PaneOf(window).pane().Change({.focused = ui::ViewState::kOn});
  }

 private:
  ui::System& system_;
  WindowView& view_;
  const WindowSettings& settings_;
};

}  // namespace vlt
