/*
 * Links a widget's view to its owner through callbacks, which pass on its signals and report its
 * end.
 */
#include "controls/kinds/widget.h"

namespace vlt::gui {
namespace {

constexpr ControlKind kWidget = {WidgetControl::kKind, "OCX", 0, {}};

}  // namespace

WidgetControl::WidgetControl(Controls& owner, const ControlRequest& request, std::string name)
    : Control(owner, kWidget, request), name_(std::move(name)) {}

WidgetControl::~WidgetControl() {
  // Reset first, so object() is already null when the callbacks run.
  view_.reset();
  if (onGone) onGone();
  if (onEnd) onEnd();
}

// Widgets handle their own keys and clicks.
bool WidgetControl::HandleEvent(const ui::Event& event) {
  if (event.kind != ui::Event::kSignalled) return false;
  if (onSignal) onSignal();
  return true;
}

}  // namespace vlt::gui
