#include <QCloseEvent>
#include <QLayout>
#include <QMenu>
#include <QMenuBar>
#include <QResizeEvent>

#include "ui/qt/text.h"
#include "ui/qt/views.h"

namespace vlt::ui::qt {

QMenu* MakeMenu(const Menu& menu, QWidget* parent, std::function<void(int)> chosen) {
  auto* result = new QMenu(parent);
  for (const MenuItem& item : menu) {
    QAction* action;
    if (!item.items.empty()) {
      QMenu* inner = MakeMenu(item.items, result, chosen);
      action = result->addMenu(inner);
    } else if (item.text.empty() && item.code == 0) {
      result->addSeparator();
      continue;
    } else {
      action = result->addAction(QString());
      QObject::connect(action, &QAction::triggered, [chosen, code = item.code] { chosen(code); });
    }
    // The keys are shown only: the program hears them as it hears all keys.
    action->setText(ToQt(item.text + (item.keys.empty() ? "" : "\t" + item.keys)));
    action->setEnabled(item.enabled);
    action->setCheckable(item.checked);
    action->setChecked(item.checked);
    if (!item.picture.IsEmpty()) action->setIcon(QPixmap::fromImage(ToQt(item.picture)));
  }
  return result;
}

FrameWidget::FrameWidget(Notes& notes, Id id, QWidget* owner)
    : QMainWindow(owner), notes_(notes), id_(id) {
  auto* room = new QWidget(this);
  setCentralWidget(room);
  room->installEventFilter(this);
}

void FrameWidget::closeEvent(QCloseEvent* event) {
  event->ignore();  // the interpreter decides
  notes_.Add({.kind = Event::kCloseWished, .source = id_});
}

void FrameWidget::showEvent(QShowEvent*) {
  notes_.Add({.kind = Event::kShown, .source = id_});
}

bool FrameWidget::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::Resize) {
    QSize size = static_cast<QResizeEvent*>(event)->size();
    notes_.Add({.kind = Event::kResized, .source = id_, .x = size.width(), .y = size.height()});
  }
  return false;
}

QtFrame::QtFrame(Notes& notes, const FrameLook& look, QWidget* owner)
    : notes_(notes), id_(notes.NewId()), widget_(new FrameWidget(notes, id_, owner)) {
  widget_->setWindowIcon(QIcon::fromTheme("varlenta"));  // from tools/menu_entry
  if (!look.titled) widget_->setWindowFlag(Qt::FramelessWindowHint);
  if (look.dialog) widget_->setWindowFlag(Qt::Dialog);
  SetTitle(look.title, look.icon);
  Place(look.place);
  if (!look.resizable) widget_->setFixedSize(widget_->size());
}

QtFrame::~QtFrame() {
  delete widget_;
  notes_.Forget(id_);
}

// The size is that of the room inside: bars come on top of it.
void QtFrame::Place(Box place) {
  placed_ = {place.width, place.height};
  int bars = widget_->menuWidget() ? widget_->menuWidget()->sizeHint().height() : 0;
  widget_->resize(place.width, place.height + bars);
  if (place.x >= 0 && place.y >= 0) widget_->move(place.x, place.y);
}

Picture QtFrame::Capture() {
  return FromQt(widget_->grab().toImage());
}

void QtFrame::SetTitle(std::string_view title, const Picture& icon) {
  widget_->setWindowTitle(ToQt(title));
  if (!icon.IsEmpty()) widget_->setWindowIcon(QPixmap::fromImage(ToQt(icon)));
}

void QtFrame::SetMenuBar(const Menu& menu) {
  const Size before = size();
  const bool hadBar = widget_->menuWidget() != nullptr;
  auto* bar = menu.empty() ? nullptr : new QMenuBar;
  for (const MenuItem& item : menu) {
    auto chosen = [this](int code) {
      notes_.Add({.kind = Event::kChosen, .source = id_, .code = code});
    };
    QMenu* inner = MakeMenu(item.items, bar, chosen);
    inner->setTitle(ToQt(item.text));
    inner->setEnabled(item.enabled);
    bar->addMenu(inner);
  }
  widget_->setMenuBar(bar);
  if (hadBar != (bar != nullptr)) Place({-1, -1, before.width, before.height});
}

void QtFrame::OpenMenuBar() {
  auto* bar = qobject_cast<QMenuBar*>(widget_->menuWidget());
  if (bar && !bar->actions().isEmpty()) bar->setActiveAction(bar->actions().first());
}

// A window that nobody has seen yet has no layout.
Size QtFrame::size() const {
  if (!widget_->isVisible()) return placed_;
  widget_->layout()->activate();
  QSize size = widget_->centralWidget()->size();
  return {size.width(), size.height()};
}

}  // namespace vlt::ui::qt
