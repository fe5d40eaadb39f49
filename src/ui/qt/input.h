// Queues keys and mouse buttons until all earlier events have been taken, and while the program holds input,
// until it asks for some. Otherwise a program that moves the focus would find text in the wrong field that
// was typed before the move.
#pragma once

#include <QObject>
#include <QPointer>
#include <deque>
#include <memory>

#include "ui/qt/event_queue.h"
#include "ui/qt/keyboard.h"

class QDialog;
class QHelpEvent;
class QKeyEvent;
class QWidget;

namespace vlt::ui::qt {

// Returns the code of a key in ui/system.h, or 0 if it has none.
int KeyCode(const QKeyEvent& event);
constexpr quint32 kBreakSign = 0xFF6B;  // X11 key symbol for Ctrl+Pause; Qt has no key for it
int ToModifiers(Qt::KeyboardModifiers modifiers);

class DeferredInput : public QObject {
 public:
  using Passes = std::function<bool(const Event& event, Id frame, bool isFirst)>;  // ui/system.h
  DeferredInput(EventQueue& queue, Keyboard& keyboard, const Passes& passes)
      : queue_(queue), keyboard_(keyboard), passes_(passes) {}

  void Hold(bool on);
  void Forget();  // discards held input
  // Delivers queued input to the views until one of them records an event.
  void Deliver();
  using MakeEvent = std::function<std::unique_ptr<QEvent>()>;
  void Add(QObject* window, MakeEvent make);

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  struct Waiting {
    QPointer<QObject> window;
    MakeEvent make;
    Id followed;          // Keyboard::followed at the time of the event
    bool passes = false;  // delivered although input is held
  };
  bool DeliverNext(bool holds);
  void ServeLoopOf(QDialog& box);
  bool TakeHelp(QWidget* widget, QHelpEvent& event);
  bool Waits(const QEvent& event) const;
  bool DoesPass(const Waiting& waiting, bool isFirst);
  QObject* TargetOf(const Waiting& waiting, const QEvent& event) const;

  EventQueue& queue_;
  Keyboard& keyboard_;
  const Passes& passes_;
  std::deque<Waiting> waiting_;
  MakeEvent copyOfPress_;  // the last mouse press
  bool hold_ = false, delivering_ = false;
  bool isBroken_ = false;     // Ctrl+Break was pressed: nested dialogs that wait must end
  bool pressPasses_ = false;  // whether the last press passed: its release follows it
};

}  // namespace vlt::ui::qt
