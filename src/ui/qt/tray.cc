// Icons in the system tray.
#include <QApplication>
#include <QStyleHints>
#include <QSystemTrayIcon>

#include "ui/qt/controls.h"

namespace vlt::ui::qt {
namespace {

// Shows an icon in the system tray and turns its activations into kPress events for a single or a
// double click. Activated decides whether a click is reported at once or has to wait for the
// double-click interval; the timer then reports it through the same Note. Both paths share
// button_, which must be set before Note runs.
class QtTrayIcon : public TrayIcon {
 public:
  explicit QtTrayIcon(EventQueue& queue) : queue_(queue), id_(queue.NewId()) {
    wait_.setSingleShot(true);
    wait_.setInterval(QApplication::styleHints()->mouseDoubleClickInterval());
    QObject::connect(&wait_, &QTimer::timeout, [this] { Note(false); });
    QObject::connect(&icon_, &QSystemTrayIcon::activated,
                     [this](auto reason) { Activated(reason); });
  }
  ~QtTrayIcon() override { queue_.Forget(id_); }

  Id id() const override { return id_; }
  void Show(const Picture& picture, std::string_view tip, bool shown) override {
    icon_.setIcon(picture.IsEmpty() ? QApplication::windowIcon()
                                    : QIcon(QPixmap::fromImage(ToQt(picture))));
    icon_.setToolTip(ToQt(tip));
    icon_.setVisible(shown);
  }
  void Announce(const Announcement& told) override {
    // Indexed by told.icon without a check, so the order must match its values, 0 to 3.
    static constexpr QSystemTrayIcon::MessageIcon kIcons[] = {
        QSystemTrayIcon::NoIcon, QSystemTrayIcon::Information, QSystemTrayIcon::Warning,
        QSystemTrayIcon::Critical};
    const QString title = ToQt(told.title), text = ToQt(told.text);
    if (told.picture.IsEmpty()) {
      icon_.showMessage(title, text, kIcons[told.icon], told.milliseconds);
    } else {
      // The announcement's own picture replaces the standard icon, and told.icon is then ignored.
      const QIcon own(QPixmap::fromImage(ToQt(told.picture)));
      icon_.showMessage(title, text, own, told.milliseconds);
    }
  }

 private:
  // Delays the event for a click, because a second click may follow.
  void Activated(QSystemTrayIcon::ActivationReason reason) {
    if (reason == QSystemTrayIcon::MiddleClick) return;
    const bool isRight = reason == QSystemTrayIcon::Context;
    // A second right click is recognised here by the timer that still runs from the first. With an
    // interval of 400 ms, right clicks at 0 and 300 ms give one double click; at 0 and 500 ms they
    // give two single ones.
    const bool isSecond = isRight && wait_.isActive() && button_ == kRightButton;
    button_ = isRight ? kRightButton : kLeftButton;
    // Otherwise the timeout would report the first click in addition to the double one.
    wait_.stop();
    if (reason == QSystemTrayIcon::DoubleClick || isSecond) {
      Note(true);
    } else if (isRight && hasMenu) {
      // A menu should open without delay. The timer isn't started, so two quick right clicks stay
      // two single ones.
      Note(false);
    } else {
      wait_.start();
    }
  }
  void Note(bool twice) {
    queue_.Add({.kind = Event::kPress, .source = id_, .code = button_, .twice = twice});
  }

  EventQueue& queue_;
  const Id id_;
  int button_ = 0;
  QTimer wait_;
  QSystemTrayIcon icon_;
};

}  // namespace

std::unique_ptr<TrayIcon> QtMaker::NewTrayIcon() {
  return std::make_unique<QtTrayIcon>(queue_);
}

}  // namespace vlt::ui::qt
