// A widget as a control of a window: it has a place there and is destroyed with it.
#pragma once

#include "controls/controls.h"

namespace vlt::gui {

class WidgetControl : public Control {
 public:
  static constexpr int kKind = 15;

  // `name`: its class name. Without a size, it is hidden.
  WidgetControl(Controls& owner, const ControlRequest& request, std::string name);
  ~WidgetControl() override;

  std::shared_ptr<Component> object() const { return view_ ? view_->object() : nullptr; }
  std::function<void()> onSignal;  // the widget has sent a signal
  std::function<void()> onGone;    // the widget was destroyed
  std::function<void()> onEnd;     // called after onGone: its object may be destroyed too

  bool HandleEvent(const ui::Event& event) override;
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
