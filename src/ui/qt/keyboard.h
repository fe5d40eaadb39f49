// Keyboard focus between windows. The desktop moves the focus with a delay, so keys typed in the meantime
// still arrive at the previous window. This class finds the window for which they are meant.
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

QWidget* WidgetOf(const QObject* window);  // null if the window belongs to no widget

class Keyboard : public QObject {
 public:
  Keyboard();

  void TurnTo(Id frame);  // called when the program activates a frame
  Id front() const { return front_; }
  // Returns the same as front() once the desktop has moved the focus there, and the user may have chosen
  // another window since. Until then it returns 0, and all keys are meant for the front frame, wherever they
  // arrive.
  Id followed() const { return toFollow_.hasExpired() ? front_ : 0; }

  // Shows a modal question: all windows of the same family take no input until it is answered. This replaces
  // Qt's modality, which loses keys that reach these windows before the desktop has moved the focus to the
  // dialog. `takesAhead`: keys that were typed before the dialog appeared may answer it.
  void Ask(QDialog& question, bool takesAhead);
  // Takes over a message box that Qt's own dialogs open, such as the confirmation before a file is deleted.
  // Keys typed before the user sees the box don't answer it.
  void Adopt(QDialog& box);
  void Answered(const QDialog& question);
  QDialog* question() const;  // the dialog that the user must answer now
  bool Refuses(const QObject* window, const QEvent& event) const;

  // Returns the window for which a key is meant. `window`: where the key arrived; `followed`: the value of
  // followed() at that time. Null: the key is dropped.
  QWindow* TargetOf(QWindow* window, Id followed) const;
  // Returns true once the desktop has moved the focus to the dialog, or the timeout for it is over. Always
  // true for windows that aren't dialogs.
  bool HasFollowed(const QWindow& target);
  // Returns true if the event was meant for the desktop's own file dialog. Keys are forwarded to it if its
  // window is known, and dropped otherwise.
  bool PassOn(const QWindow& target, const QEvent& event);

  void NothingWaits();  // no input is queued any more

  // Gives the focus to the parent window before `from` closes. Otherwise the desktop needs a moment to choose
  // the next window, and keys typed in the meantime are lost.
  void HandOn(const QWidget& from) const;
  // Hides a window and deletes it a second later, because keys that were typed before the next window got the
  // focus still arrive here.
  static void Linger(QWidget& window);

 protected:
  bool eventFilter(QObject* window, QEvent* event) override;  // for windows of questions

 private:
  struct Asked {
    QPointer<QDialog> dialog;
    QDeadlineTimer patience;  // timeout for the desktop to focus the dialog
    QDeadlineTimer wariness;  // until it expires, keys typed elsewhere don't answer the dialog
    uint32_t desktops = 0;    // X11 window of the desktop's own dialog, 0 if unknown
  };
  void StandOver(QDialog& question);
  Asked* AskedIn(const QWindow& window);      // null if the window isn't a question
  static bool LookForDesktops(Asked& asked);  // returns false if it isn't a dialog of the desktop
  void Follow(const QWindow* window);
  void Release();
  // The newest question in the same family of windows.
  QDialog* QuestionFor(const QWidget* window) const;
  // The question that blocks this window; null if the window is part of the question.
  QDialog* Over(const QWidget* window) const;

  Id front_ = 0;
  QDeadlineTimer toFollow_;   // timeout for the desktop to focus the front frame
  QPointer<QWindow> holds_;   // grabs the keyboard while a dialog of the desktop opens over it
  std::vector<Asked> asked_;  // the newest last
};

}  // namespace vlt::ui::qt
