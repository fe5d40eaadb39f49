#include "ui/qt/system.h"

#include <QClipboard>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QFileInfo>
#include <QFontDatabase>
#include <QInputMethod>
#include <QPalette>
#include <QScreen>
#include <QStyle>
#include <QStyleHints>
#include <QToolTip>
#include <QWhatsThis>
#include <cstdio>
#include <cstdlib>

#include "platform/library.h"
#include "ui/qt/canvas.h"
#include "ui/qt/controls.h"
#include "ui/qt/fonts.h"
#include "ui/qt/parts.h"
#include "ui/qt/style.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {

QtSystem::QtSystem()
    : application_(argumentCount_, arguments_),
      input_(queue_, keyboard_, passes),
      questions_(queue_, keyboard_) {
  application_.setQuitOnLastWindowClosed(false);
  application_.setDesktopFileName("varlenta");
  application_.setStyle(new Style);
  if (const char* end = std::getenv("VLTTITLE"))  // suffix for the titles of all windows
    application_.setApplicationDisplayName(QString::fromUtf8(end));
  application_.installEventFilter(&input_);
  QObject::connect(QGuiApplication::inputMethod(), &QInputMethod::cursorRectangleChanged, [] {
    if (QWidget* typedInto = QApplication::focusWidget()) KeepKeyboardInView(*typedInto);
  });
}

QtSystem::~QtSystem() = default;

// Qt checks the address only once, so it is set just for that.
void QtSystem::StartNoBus() {
  constexpr const char* kAddress = "DBUS_SESSION_BUS_ADDRESS";
  const bool hasBus = !qEnvironmentVariableIsEmpty(kAddress) ||
                      QFileInfo::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/bus");
  if (hasBus) return;
  qputenv(kAddress, "unix:path=/dev/null");
  QDBusConnection::sessionBus();
  qunsetenv(kAddress);
}

bool QtSystem::NextEvent(Event& next) {
  if (!queue_.Next(next)) return false;
  if (next.kind == Event::kRecoloured && desktop_) desktop_ = ReadDesktop();
  return true;
}

Desktop QtSystem::ReadDesktop() const {
  Desktop desktop;
  QPalette palette = application_.palette();
  desktop.face = FromQt(palette.color(QPalette::Window));
  desktop.faceText = FromQt(palette.color(QPalette::WindowText));
  desktop.field = FromQt(palette.color(QPalette::Base));
  desktop.fieldText = FromQt(palette.color(QPalette::Text));
  desktop.selection = FromQt(palette.color(QPalette::Highlight));
  desktop.selectionText = FromQt(palette.color(QPalette::HighlightedText));
  desktop.border = FromQt(EdgeColour(palette));
  desktop.idleSelection = FromQt(IdleSelection(palette));
  desktop.idleSelectionText = FromQt(IdleSelectionText(palette));
  desktop.isDark = IsDark(palette.color(QPalette::Window));
  desktop.fixedFont = FromQt(QFontDatabase::systemFont(QFontDatabase::FixedFont));
  desktop.menuFont = captionFont_.height > 0 ? captionFont_ : FromQt(application_.font("QMenu"));
  desktop.doubleClickTime = application_.styleHints()->mouseDoubleClickInterval();
  desktop.wheelRows = application_.wheelScrollLines();
  desktop.scrollBar = application_.style()->pixelMetric(QStyle::PM_ScrollBarExtent);
  desktop.scale = application_.devicePixelRatio();
  // The offscreen platform of tests reports a screen size, but no screen is visible.
  const bool isSeen = QGuiApplication::platformName() != "offscreen";
  for (QScreen* screen : isSeen ? application_.screens() : QList<QScreen*>()) {
    QRect area = screen->availableGeometry();
    desktop.screens.push_back({area.x(), area.y(), area.width(), area.height()});
  }
  return desktop;
}

// Read on first use: fonts are still being loaded at start-up.
const Desktop& QtSystem::desktop() const {
  if (!desktop_) desktop_ = ReadDesktop();
  return *desktop_;
}

void QtSystem::ChooseFonts(const Font& captions, const Font& tips) {
  captionFont_ = captions;
  // For menus, message boxes and all other texts that the desktop's style draws.
  if (captions.height > 0) {
    QApplication::setFont(ToQt(captions));
    QCoreApplication::sendPostedEvents();  // delivers the font change to the widgets
  }
  if (desktop_) desktop_ = ReadDesktop();
  if (tips.height > 0) QToolTip::setFont(ToQt(tips));
}

// Sends the collected changes of all canvases to the display.
void QtSystem::ShowChanges() {
  for (QWidget* widget : application_.allWidgets()) {
    if (auto* pane = dynamic_cast<PaneWidget*>(widget)) pane->ShowChanges();
  }
}

void QtSystem::Sleep(std::span<Watched> descriptors, int milliseconds) {
  ShowChanges();
  bool ended = false;
  for (Watched& watched : descriptors) {
    auto& notifier = notifiers_[{watched.descriptor, watched.forReading}];
    if (!notifier) {
      notifier = std::make_unique<QSocketNotifier>(
          watched.descriptor, watched.forReading ? QSocketNotifier::Read : QSocketNotifier::Write);
    }
    notifier->setEnabled(true);
    QObject::connect(notifier.get(), &QSocketNotifier::activated,
                     [&watched, &ended] { watched.ready = ended = true; });
  }
  QTimer timer;
  timer.setSingleShot(true);
  QObject::connect(&timer, &QTimer::timeout, [&ended] { ended = true; });
  if (milliseconds > 0) timer.start(milliseconds);
  QEventLoop loop;
  do {
    input_.Deliver();
    bool waits = milliseconds != 0 && !ended && queue_.IsEmpty();
    loop.processEvents(waits ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
    NoteClosedMenus();
    input_.Deliver();
  } while (milliseconds != 0 && !ended && queue_.IsEmpty());
  // Deletes objects that were passed to deleteLater. Qt does this by itself only in an event loop that never
  // ends.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  for (auto& [key, notifier] : notifiers_) {
    notifier->disconnect();
    notifier->setEnabled(false);
  }
  std::erase_if(notifiers_, [&](const auto& entry) {
    return std::none_of(descriptors.begin(), descriptors.end(), [&](const Watched& watched) {
      return entry.first == std::pair(watched.descriptor, watched.forReading);
    });
  });
}

QWidget* QtSystem::FindWidget(Id view) const {
  for (QWidget* widget : application_.allWidgets()) {
    if (widget->property(kViewId).toInt() == view) return widget;
  }
  return nullptr;
}

std::unique_ptr<Frame> QtSystem::NewFrame(const FrameLook& look, Frame* owner) {
  auto frame = std::make_unique<QtFrame>(queue_, keyboard_, look, RoomOf(owner));
  frame->widget().setProperty(kViewId, frame->id());
  return frame;
}

std::unique_ptr<Pane> QtSystem::NewPane(View& inside, Box place) {
  auto pane = std::make_unique<QtPane>(queue_, RoomOf(&inside), place);
  pane->widget().setProperty(kViewId, pane->id());
  return pane;
}

std::unique_ptr<Port> QtSystem::NewPort(View& inside, Box place) {
  return std::make_unique<QtPort>(queue_, RoomOf(&inside), place);
}

std::unique_ptr<ControlMaker> QtSystem::NewMaker(View& inside) {
  return std::make_unique<QtMaker>(queue_, RoomOf(&inside));
}

Id QtSystem::Open(const Menu& menu, View& inside, Point at) {
  Id id = queue_.NewId();
  QWidget* room = RoomOf(&inside);
  auto chosen = [this, id](int code) {
    for (OpenMenu& open : menus_) {
      if (open.id == id) open.answered = true;
    }
    queue_.Add({.kind = Event::kChosen, .source = id, .code = code});
  };
  menus_.push_back({id, MakeMenu(menu, room, chosen)});
  menus_.back().menu->setProperty(kViewId, id);
  menus_.back().menu->popup(room->mapToGlobal(QPoint(at.x, at.y)));
  return id;
}

// A menu is hidden before it reports the chosen item. Only afterwards is it certain that nothing was chosen.
void QtSystem::NoteClosedMenus() {
  std::erase_if(menus_, [&](OpenMenu& open) {
    if (open.menu && open.menu->isVisible()) return false;
    if (!open.answered) queue_.Add({.kind = Event::kChosen, .source = open.id});
    delete open.menu;
    return true;
  });
}

Id QtSystem::Ask(const AnyQuestion& question, Id owner) {
  QWidget* below = FindWidget(owner);
  if (auto* frame = below ? dynamic_cast<FrameWidget*>(below->window()) : nullptr)
    frame->AwaitPlace();  // the message box opens over the window
  return questions_.Ask(question, below);
}

void QtSystem::Close(Id menuOrDialog) {
  std::erase_if(menus_, [&](OpenMenu& open) {
    if (open.id != menuOrDialog) return false;
    delete open.menu;
    return true;
  });
  questions_.Close(menuOrDialog);
  queue_.Forget(menuOrDialog);
}

std::string QtSystem::Clipboard() {
  return FromQt(application_.clipboard()->text());
}

void QtSystem::SetClipboard(std::string_view text) {
  application_.clipboard()->setText(ToQt(text));
}

void QtSystem::ShowLight(bool on) {
  QApplication::setPalette(on ? application_.style()->standardPalette() : QPalette());
  QCoreApplication::sendPostedEvents();  // delivers the new palette to the widgets
  if (desktop_) desktop_ = ReadDesktop();
}

// Asks the desktop's portal to inhibit logout: the desktop then asks the user. Without a portal, logout works
// as usual.
void QtSystem::HoldSession(std::string_view reason) {
  constexpr const char* kDesktop = "org.freedesktop.portal.Desktop";
  constexpr uint kLogout = 1;
  const QDBusConnection bus = QDBusConnection::sessionBus();
  if (!held_.empty()) {
    bus.send(QDBusMessage::createMethodCall(kDesktop, held_.c_str(),
                                            "org.freedesktop.portal.Request", "Close"));
    held_.clear();
  }
  if (reason.empty() || !bus.isConnected()) return;
  // The portal derives the path of the request from the sender's bus name and the given token.
  const QString sender = bus.baseService().mid(1).replace('.', '_');
  held_ = "/org/freedesktop/portal/desktop/request/" + sender.toStdString() + "/varlenta";
  QDBusMessage call = QDBusMessage::createMethodCall(kDesktop, "/org/freedesktop/portal/desktop",
                                                     "org.freedesktop.portal.Inhibit", "Inhibit");
  call << QString() << kLogout
       << QVariantMap{{"reason", ToQt(reason)}, {"handle_token", "varlenta"}};
  bus.send(call);
}

// Some desktops have a button in the title bar that does the same.
void QtSystem::AwaitHelp() {
  QWhatsThis::enterWhatsThisMode();
}

// Without a display (platform "offscreen"), each window has a screen of its own.
Picture QtSystem::CaptureScreen() {
  WId only = 0;
  if (QGuiApplication::platformName() == "offscreen")
    for (const QWidget* window : QApplication::topLevelWidgets())
      if (window->isVisible()) only = window->internalWinId();
  return FromQt(application_.primaryScreen()->grabWindow(only).toImage());
}

// Message handler for Qt. By default, Qt ends the process with a core dump if it finds no display, and writes
// all its messages to the terminal.
static void TakeMessage(QtMsgType type, const QMessageLogContext&, const QString& message) {
  // Wayland's "connection broke" is the last message before the process ends.
  if (type != QtFatalMsg && !message.contains("connection broke")) return;
  QString text = message.section('\n', 0, 0);
  const bool isWayland =
      qEnvironmentVariableIsEmpty("DISPLAY") && !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
  if (isWayland && type == QtFatalMsg)
    text = "the Wayland display cannot be used; the package qt6-wayland may be missing";
  std::fprintf(stderr, "No window: %s\n", qPrintable(text));
  std::_Exit(1);
}

}  // namespace vlt::ui::qt

extern "C" __attribute__((visibility("default"))) vlt::ui::System* VltOpenSystem(
    std::string* reason) {
  bool anywhere = false;
  for (const char* name : {"DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM"}) {
    const char* value = std::getenv(name);
    anywhere = anywhere || (value && *value);
  }
  if (!anywhere) {
    *reason = "there is no display here (neither DISPLAY nor WAYLAND_DISPLAY is set)";
    return nullptr;
  }
  qInstallMessageHandler(vlt::ui::qt::TakeMessage);
  vlt::HoldOwnLibraries({"libvltwidgets.so"});
  return new vlt::ui::qt::QtSystem;
}
