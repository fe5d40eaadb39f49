// A widget among the controls of a window: it has a place there and goes with it.
#pragma once

#include "controls/controls.h"

namespace vlt::gui {

class WidgetControl : public Control {
 public:
  static constexpr int kKind = 15;

  // By the name of its class. Without a size it is not shown.
  WidgetControl(Controls& owner, const ControlRequest& request, std::string name);
  ~WidgetControl() override;

  std::shared_ptr<Component> object() const { return view_ ? view_->object() : nullptr; }
  std::function<void()> onSignal;  // it has something to tell
  std::function<void()> onGone;    // the widget is no longer there
  std::function<void()> onEnd;     // ... and what belongs to it may go

  bool Take(const ui::Event& event) override;
  ui::ControlView* view() override { return view_.get(); }

 protected:
  void NewView(ui::ControlMaker& maker, Box place) override {
    view_ = maker.NewWidget(name_, place);
  }
  bool UsesWindowFont() const override { return false; }
  bool HasCaptions() const override { return false; }

 private:
  const std::string name_;
  std::unique_ptr<ui::WidgetView> view_;
};

}  // namespace vlt::gui
