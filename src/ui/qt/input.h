// One action at a time: keys and mouse buttons wait here until all that was noted before them has
// been taken, and while they are held, until the program asks for them. Otherwise a program that moves the
// focus finds what was typed meanwhile in the wrong field.
#pragma once

#include <QObject>
#include <QPointer>
#include <deque>
#include <memory>

#include "ui/qt/keyboard.h"
#include "ui/qt/notes.h"

class QDialog;
class QHelpEvent;
class QKeyEvent;
class QWidget;

namespace vlt::ui::qt {

// What a key is called outside; 0 for one that means nothing here.
int KeyCode(const QKeyEvent& event);
constexpr quint32 kBreakSign = 0xFF6B;  // what displays say of Ctrl+Pause; Qt has no key for it
int ToModifiers(Qt::KeyboardModifiers modifiers);

class HeldInput : public QObject {
 public:
  using Passes = std::function<bool(const Event& event, Id frame, bool isFirst)>;  // ui/system.h
  HeldInput(Notes& notes, Keyboard& keyboard, const Passes& passes)
      : notes_(notes), keyboard_(keyboard), passes_(passes) {}

  void Hold(bool on);
  void Forget();  // what is held
  // Lets views have what waits, until one of them notes something.
  void Deliver();
  using MakeEvent = std::function<std::unique_ptr<QEvent>()>;
  void Add(QObject* window, MakeEvent make);

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  struct Waiting {
    QPointer<QObject> window;
    MakeEvent make;
    Id followed;          // Keyboard::followed, when it came
    bool passes = false;  // although others are held
  };
  bool DeliverNext(bool holds);
  void ServeLoopOf(QDialog& box);
  bool TakeHelp(QWidget* widget, QHelpEvent& event);
  bool Waits(const QEvent& event) const;
  bool DoesPass(const Waiting& waiting, bool isFirst);
  QObject* TargetOf(const Waiting& waiting, const QEvent& event) const;

  Notes& notes_;
  Keyboard& keyboard_;
  const Passes& passes_;
  std::deque<Waiting> waiting_;
  MakeEvent copyOfPress_;  // the last one
  bool hold_ = false, delivering_ = false;
  bool isBroken_ = false;     // what waits in loops of its own is to end
  bool pressPasses_ = false;  // the last one: its release goes with it
};

}  // namespace vlt::ui::qt
