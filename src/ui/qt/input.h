// One action at a time: keys and mouse buttons wait here until all that was noted before them has
// been taken. Otherwise a program that moves the focus finds what was typed meanwhile in the wrong
// field.
#pragma once

#include <QObject>
#include <QPointer>
#include <deque>
#include <memory>

#include "ui/qt/notes.h"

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
  explicit HeldInput(Notes& notes) : notes_(notes) {}

  bool hold = false;  // keys stay here, whatever else is there
  // Lets views have what waits, until one of them notes something.
  void Deliver();
  bool IsEmpty() const { return waiting_.empty(); }
  using MakeEvent = std::function<std::unique_ptr<QEvent>()>;
  void Add(QObject* window, MakeEvent make) { waiting_.push_back({window, std::move(make)}); }

 protected:
  bool eventFilter(QObject* receiver, QEvent* event) override;

 private:
  bool TakeHelp(QWidget* widget, QHelpEvent& event);

  struct Waiting {
    QPointer<QObject> window;
    MakeEvent make;
  };
  Notes& notes_;
  std::deque<Waiting> waiting_;
  MakeEvent copyOfPress_;  // the last one
  bool delivering_ = false;
};

}  // namespace vlt::ui::qt
