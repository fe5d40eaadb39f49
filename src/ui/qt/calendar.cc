// Month calendar for the selection of a date. It opens above all other views and closes when the user clicks
// elsewhere.
#include <QCalendarWidget>
#include <QScreen>
#include <QTextCharFormat>
#include <QVBoxLayout>

#include "ui/qt/controls.h"
#include "ui/qt/on_cells.h"
#include "ui/qt/parts.h"

namespace vlt::ui::qt {
namespace {

class CalendarWidget : public QFrame {
 public:
  CalendarWidget(EventQueue& queue, Id id, QWidget* parent)
      : QFrame(parent, Qt::Popup), month(new QCalendarWidget(this)), queue_(queue), id_(id) {
    auto* layout = new QVBoxLayout(this);
    // Leaves one point on each side for the edge that paintEvent draws.
    layout->setContentsMargins(1, 1, 1, 1);
    layout->addWidget(month);
  }
  QCalendarWidget* const month;

 protected:
  // Tab moves to the next control of the form, not through the parts of the calendar.
  bool focusNextPrevChild(bool next) override {
    // The key is queued before hide(), whose hideEvent adds kClosed. The program thus learns of
    // Tab first and of the closing second.
    queue_.Add(
        {.kind = Event::kKey, .source = id_, .code = kKeyTab, .modifiers = next ? 0 : int{kShift}});
    hide();
    return true;
  }
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    DrawEdge(painter, rect(), EdgeColour(palette()));
  }
  // Runs however the popup is closed, so kClosed is reported in one place.
  void hideEvent(QHideEvent*) override { queue_.Add({.kind = Event::kClosed, .source = id_}); }

 private:
  EventQueue& queue_;
  const Id id_;
};

class QtCalendar : public QtControl<CalendarView, CalendarWidget> {
 public:
  QtCalendar(EventQueue& queue, QWidget* parent, Box beside, int date)
      : QtControl(queue, [](const QKeyEvent&) { return true; }) {
    auto* calendar = new CalendarWidget(queue, id_, parent);
    const QSize size = calendar->sizeHint();
    Show(calendar, {0, 0, size.width(), size.height()});
    // A popup is a window of its own, so move() needs screen coordinates, not those of the parent.
    const QPoint corner = parent->mapToGlobal(QPoint(beside.x - kFieldFrame, beside.y));
    const QRect screen = parent->screen()->availableGeometry();
    // Opens below the field if there is room, otherwise above it. With the field at 900, 20 high,
    // a calendar of 200 would reach 1120; on a screen ending at 1039 it moves up to 700.
    const bool fits = corner.y() + beside.height + size.height() <= screen.bottom();
    calendar->move(std::min(corner.x(), screen.right() - size.width()),
                   fits ? corner.y() + beside.height : corner.y() - size.height());
    if (IsDark(calendar->palette().color(QPalette::Base))) {
      QTextCharFormat weekend;  // the style's red is made for light backgrounds
      weekend.setForeground(QColor(255, 140, 130));
      for (Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday})
        calendar->month->setWeekdayTextFormat(day, weekend);
    }
    // The date is packed in decimal digits: 20310704 splits into 2031, 7 and 4. Zero means no date
    // and leaves Qt's own selection.
    if (date) calendar->month->setSelectedDate({date / 10000, date / 100 % 100, date % 100});
    auto choose = [this](const QDate& day) {
      // Packs the day in the same form that the constructor takes.
      const int chosen = day.year() * 10000 + day.month() * 100 + day.day();
      Note({.kind = Event::kPicked, .code = chosen});
    };
    QObject::connect(calendar->month, &QCalendarWidget::clicked, choose);
    QObject::connect(calendar->month, &QCalendarWidget::activated, choose);  // Enter
    calendar->show();
    // Gives the month the keyboard at once, so that arrows and Enter work without a click.
    calendar->month->setFocus();
  }
};

}  // namespace

std::unique_ptr<CalendarView> QtMaker::NewCalendar(Box beside, int date) {
  return std::make_unique<QtCalendar>(queue_, parent_, beside, date);
}

}  // namespace vlt::ui::qt
