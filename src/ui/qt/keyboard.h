// Where typed input goes now. The desktop gives the keyboard from one window to the next and takes its time; what is
// typed meanwhile still arrives at the one before.
#pragma once

#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>
#include <QWindow>
#include <vector>

#include "ui/system.h"

class QDialog;
class QEvent;
class QWidget;

namespace vlt::ui::qt {

QWidget* WidgetOf(const QObject* window);  // null for a window without one

class Keyboard : public QObject {
 public:
  Keyboard();

  void TurnTo(Id frame);  // as the program does
  Id front() const { return front_; }
  // The same once the desktop has followed, and somebody may go to another window. Until then all keys are meant for the
  // frame in front, wherever they arrive, and this is 0.
  Id followed() const { return toFollow_.hasExpired() ? front_ : 0; }

  // A question stands over all windows that belong together with its own: they take nothing until it is answered.
  // Dialogs that are modal for Qt do so too, and lose each key that reaches one of these windows before
  // the desktop has given them the keyboard. `takesAhead`: what was typed for something else may answer it.
  void Ask(QDialog& question, bool takesAhead);
  // Qt's dialogs ask by boxes of their own, such as whether to delete a file. Nothing answers these unseen.
  void Adopt(QDialog& box);
  void Answered(const QDialog& question);
  QDialog* question() const;  // the one that people are to answer now
  bool Refuses(const QObject* window, const QEvent& event) const;

  // Of a key that has reached that window, and what `followed` was then. Null: it is dropped.
  QWindow* TargetOf(QWindow* window, Id followed) const;
  // Whether the desktop knows by now. A dialog is itself only then.
  bool HasFollowed(const QWindow& target);
  // True for a key that a dialog of the desktop's own has got, or nobody.
  bool PassOn(const QWindow& target, const QEvent& event);

  void NothingWaits();  // of what was typed earlier

  // When a window goes, the desktop takes a moment to find the next one, and what is typed meanwhile is lost. So
  // whoever goes hands it on first.
  void HandOn(const QWidget& from) const;
  // What was typed before the next one had the keyboard is still on its way to the window that goes: it stays for a
  // while, unseen.
  static void Linger(QWidget& window);

 protected:
  bool eventFilter(QObject* window, QEvent* event) override;  // of a question

 private:
  struct Asked {
    QPointer<QDialog> dialog;
    QDeadlineTimer patience;  // for the desktop to give it the keyboard
    QDeadlineTimer wariness;  // nothing that was typed elsewhere answers it before
    uint32_t desktops = 0;    // the window of the desktop's own dialog
  };
  void StandOver(QDialog& question);
  Asked* AskedIn(const QWindow& window);      // null when that is no question
  static bool LookForDesktops(Asked& asked);  // false for another one
  void Follow(const QWindow* window);
  void Release();
  QDialog* QuestionFor(const QWidget* window) const;  // among windows that belong together
  QDialog* Over(const QWidget* window) const;         // null for a window of the question itself

  Id front_ = 0;
  QDeadlineTimer toFollow_;   // for the desktop to give the keyboard to that frame
  QPointer<QWindow> holds_;   // the keyboard, while a dialog of the desktop's own opens over it
  std::vector<Asked> asked_;  // the newest at the end
};

}  // namespace vlt::ui::qt
