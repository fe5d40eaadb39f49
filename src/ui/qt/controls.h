// Buttons, fields, rows and scroll bars as Qt widgets. The desktop's style draws them. They record what the
// user does, and decide nothing.
#pragma once

#include <QAbstractScrollArea>
#include <QPointer>
#include <QWidget>

#include "ui/controls.h"
#include "ui/qt/event_queue.h"
#include "ui/qt/fonts.h"
#include "ui/qt/input.h"
#include "ui/qt/text.h"
#include "ui/qt/views.h"

namespace vlt::ui::qt {

void SetPalette(QWidget& widget, const Colours& colours);
Colours Paled(const Colours& colours);  // colours of a disabled control

// Filters the events of one control before its widget gets them. Only the interpreter moves the focus, and
// keys that the widget doesn't use are recorded as events.
class ControlEvents : public QObject {
 public:
  using UsesKey = bool (*)(const QKeyEvent& event);
  ControlEvents(EventQueue& queue, Id id, UsesKey uses) : usesKey(uses), queue_(queue), id_(id) {}
  UsesKey usesKey;

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  EventQueue& queue_;
  Id id_;
};

// Base of all controls. Interface is the view, Widget implements it.
template <typename Interface, typename Widget>
class QtControl : public Interface, public HasWidget {
 public:
  QtControl(EventQueue& queue, ControlEvents::UsesKey usesKey)
      : queue_(queue), id_(queue.NewId()), events_(queue, id_, usesKey) {}
  ~QtControl() override {
    if (widget_ && widget_->isWindow())  // a drop-down list
      Keyboard::Linger(*widget_);
    else
      delete widget_;
    queue_.Forget(id_);
  }

  Id id() const override { return id_; }
  void Place(Box place) override { widget_->setGeometry(ToQt(place)); }
  void Change(const ViewState& state) override { ChangeState(*widget_, state); }
  Picture Capture() override { return FromQt(widget_->grab().toImage()); }
  void SetFont(const Font& font) override { widget_->setFont(ToQt(font)); }
  void SetColours(const Colours& colours) override { SetPalette(*widget_, colours); }
  void SetTip(std::string_view tip) override { widget_->setToolTip(TipToQt(tip)); }
  void SetSpoken(std::string_view name, std::string_view description) override {
    widget_->setAccessibleName(ToQt(name));
    widget_->setAccessibleDescription(ToQt(description));
  }
  QWidget& widget() override { return *widget_; }

 protected:
  void Show(Widget* widget, Box place) {
    widget_ = widget;
    widget->setProperty(kViewId, id_);
    widget->setFocusPolicy(Qt::ClickFocus);
    widget->installEventFilter(&events_);
    // Scroll areas get mouse events on their viewport.
    if constexpr (std::is_base_of_v<QAbstractScrollArea, Widget>)
      widget->viewport()->installEventFilter(&events_);
    Place(place);
  }
  void Note(Event event) {
    event.source = id_;
    queue_.Add(std::move(event));
  }

  EventQueue& queue_;
  const Id id_;
  ControlEvents events_;
  QPointer<Widget> widget_;  // null if the parent view was destroyed first
};

class QtMaker : public ControlMaker {
 public:
  QtMaker(EventQueue& queue, QWidget* parent) : queue_(queue), parent_(parent) {}

  std::unique_ptr<ButtonView> NewButton(Box place) override;
  std::unique_ptr<FieldView> NewField(Box place) override;
  std::unique_ptr<RowsView> NewRows(Box place) override;
  std::unique_ptr<RowsView> NewDroppedRows(Box place, int lineHeight) override;
  std::unique_ptr<ScrollBarView> NewScrollBar(Box place, bool upright) override;
  std::unique_ptr<TrayIcon> NewTrayIcon() override;
  std::unique_ptr<CalendarView> NewCalendar(Box beside, int date) override;
  std::unique_ptr<DrawnView> NewDrawn(Box place) override;
  std::unique_ptr<WidgetView> NewWidget(std::string_view name, Box place) override;
  std::vector<std::string> WidgetNames() override;

 private:
  EventQueue& queue_;
  QPointer<QWidget> parent_;
};

}  // namespace vlt::ui::qt
