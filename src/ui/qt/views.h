// Frames and panes as Qt widgets. They record events and keep no other state.
#pragma once

#include <QIcon>
#include <QMainWindow>
#include <QPointer>
#include <QScrollArea>
#include <QTimer>
#include <QWidget>

#include "ui/controls.h"
#include "ui/qt/canvas.h"
#include "ui/qt/event_queue.h"
#include "ui/qt/keyboard.h"
#include "ui/qt/on_cells.h"

namespace vlt::ui::qt {

// Implemented by all views of this library. Other views can be placed inside.
class HasWidget {
 public:
  virtual ~HasWidget() = default;
  virtual QWidget& widget() = 0;
  virtual QWidget& room() { return widget(); }  // parent of the views inside
};
QWidget* RoomOf(View* view);  // null for no view

void ChangeState(QWidget& widget, const ViewState& state);
// Scrolls the surrounding areas until the whole widget is visible. If it doesn't fit, the place with the
// keyboard focus becomes visible: a field's cursor, the row of a list, the cell of a grid.
void KeepKeyboardInView(QWidget& widget);
// Records kDropped for the view at that place, in screen coordinates.
void NoteDrop(EventQueue& queue, Id from, QPoint place);
QMenu* MakeMenu(const Menu& menu, QWidget* parent, std::function<void(int)> chosen);
// Returns true if at most `enabled` and `checked` differ. ShowStates then updates the actions of the first menu.
bool HasSameItems(const Menu& a, const Menu& b);
void ShowStates(const QList<QAction*>& actions, const Menu& menu);

class PaneWidget : public QWidget, public CellAligned {
 public:
  PaneWidget(EventQueue& queue, Id id, QWidget* parent);
  ImageCanvas canvas;

  void Fit() override;

  void ShowChanges();
  void SetCaret(Box place);
  const Cells* table = nullptr;  // for screen readers
  bool isDrawn = false;          // a grid or a chart

 protected:
  bool event(QEvent* event) override;
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override { Mouse(Event::kPress, *event); }
  void mouseDoubleClickEvent(QMouseEvent* event) override { Mouse(Event::kPress, *event, true); }
  void mouseReleaseEvent(QMouseEvent* event) override { Mouse(Event::kRelease, *event); }
  void mouseMoveEvent(QMouseEvent* event) override { Mouse(Event::kMove, *event); }
  void wheelEvent(QWheelEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void inputMethodEvent(QInputMethodEvent* event) override;
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  bool focusNextPrevChild(bool) override { return false; }  // only the interpreter moves the focus

 private:
  void Mouse(Event::Kind kind, const QMouseEvent& event, bool twice = false);
  void Blink();

  EventQueue& queue_;
  Id id_;
  Box caret_;
  bool caretShown_ = false;
  QTimer blink_;
  QPoint wheel_;  // remainder of touchpad movements, less than a step
  Event drag_;    // the last mouse event; repeated while the mouse is outside
  QTimer dragging_;
};

// Shadow around a pane and below it.
class ShadowWidget : public QWidget {
 public:
  static constexpr int kReach = 8;  // in points

  explicit ShadowWidget(QWidget& pane);
  void Follow(const QWidget& pane);

 protected:
  void paintEvent(QPaintEvent* event) override;
};

class QtPane : public Pane, public HasWidget {
 public:
  QtPane(EventQueue& queue, QWidget* parent, Box place);
  ~QtPane() override;

  Id id() const override { return id_; }
  void Place(Box place) override;
  void Change(const ViewState& state) override;
  Picture Capture() override;
  Canvas& canvas() override { return widget_->canvas; }
  void Scroll(Box part, int across, int down) override {
    widget_->canvas.Scroll(part, across, down);
  }
  void SetCaret(Box place) override { widget_->SetCaret(place); }
  void SetPointer(Pointer pointer) override;
  void Draw(Part part, Box place, int state) override;
  void SetShadow(bool on) override;
  QWidget& widget() override { return *widget_; }
  void ShowChanges() { widget_->ShowChanges(); }

 private:
  EventQueue& queue_;
  Id id_;
  QPointer<PaneWidget> widget_;
  QPointer<ShadowWidget> shadow_;
};

class GroundEvents : public QObject {
 public:
  GroundEvents(EventQueue& queue, Id id) : queue_(queue), id_(id) {}

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  EventQueue& queue_;
  const Id id_;
};

class QtPort : public Port, public HasWidget {
 public:
  QtPort(EventQueue& queue, QWidget* parent, Box place);
  ~QtPort() override { delete widget_; }

  Id id() const override { return id_; }
  void Place(Box place) override;
  void Change(const ViewState& state) override { ChangeState(*widget_, state); }
  Picture Capture() override { return FromQt(widget_->grab().toImage()); }
  void SetExtent(Size inside) override { room().setFixedSize(inside.width, inside.height); }
  void KeepInView(Box place) override;
  QWidget& widget() override { return *widget_; }
  QWidget& room() override { return *widget_->widget(); }

 private:
  Id id_;
  QPointer<QScrollArea> widget_;
  GroundEvents ground_;
};

class FrameWidget : public QMainWindow {
 public:
  FrameWidget(EventQueue& queue, Id id, QWidget* owner);
  FrameState State() const;
  void NoteSize();
  void AwaitPlace();  // waits until the desktop has placed the window

 protected:
  void changeEvent(QEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void showEvent(QShowEvent* event) override;
  bool eventFilter(QObject* receiver, QEvent* event) override;  // for the central widget

 private:
  bool hasPlace_ = false;
  EventQueue& queue_;
  Id id_;
};

class QtFrame : public Frame, public HasWidget {
 public:
  QtFrame(EventQueue& queue, Keyboard& keyboard, const FrameLook& look, QWidget* owner);
  ~QtFrame() override;

  Id id() const override { return id_; }
  void Place(Box place) override;
  void Change(const ViewState& state) override;
  Picture Capture() override;
  void SetTitle(std::string_view title, const Picture& icon) override;
  void SetMenuBar(const Menu& menu) override;
  void OpenMenuBar() override;
  Size size() const override;
  Box place() const override;
  FrameState state() const override { return widget_->State(); }
  void AwaitPlace() const override { widget_->AwaitPlace(); }
  Point corner() const override;
  QWidget& widget() override { return *widget_; }
  QWidget& room() override { return *widget_->centralWidget(); }

 private:
  int BarHeight() const;
  void AddMenuButton(class QMenuBar& bar);

  EventQueue& queue_;
  Keyboard& keyboard_;
  Id id_;
  QPointer<FrameWidget> widget_;
  const bool hasMenuButton_;
  const QIcon usualIcon_;  // the owner's icon, if the window has an owner
  Menu menu_;              // contents of the menu bar
  Size placed_;
};

}  // namespace vlt::ui::qt
