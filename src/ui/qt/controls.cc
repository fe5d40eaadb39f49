/*
 * Turns user actions on controls into queued events, colours the widgets and implements the scroll
 * bar. Key presses, clicks and wheel turns pass ControlEvents::eventFilter before the widget sees
 * them: true ends the event there, false lets the widget have it as well. The scroll bar keeps
 * only its moving keys, through the Scrolls predicate, and reports the resulting movement from Qt
 * signals. SetPalette gets the colours of the disabled state from Paled, so one palette covers
 * both states.
 */
#include "ui/qt/controls.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <QScrollBar>

#include "drawing/readable.h"
#include "drawing/shown_colours.h"
#include "ui/qt/canvas.h"
#include "ui/qt/parts.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {

// Gaps are filled from the desktop only for the calculation and not returned. With neither colour
// set the result is empty, so SetPalette keeps the desktop's disabled colours.
Colours Paled(const Colours& colours) {
  const QPalette desktop;
  const auto usual = [&](QPalette::ColorRole role) { return FromQt(desktop.color(role)); };
  const ColourPair own{colours.text.value_or(usual(QPalette::Text)),
                       colours.behind.value_or(usual(QPalette::Base))};
  const ColourPair paled =
      vlt::Paled(own, colours.behind ? usual(QPalette::Window) : usual(QPalette::Base));
  Colours result;
  // A background alone also yields a text colour, because the text is paled together with it.
  if (colours.text || colours.behind) result.text = paled.text;
  if (colours.behind) result.behind = paled.ground;
  return result;
}

void SetPalette(QWidget& widget, const Colours& colours) {
  QPalette palette;
  std::optional<Rgb> text = colours.text;
  // Without a text colour, the desktop's one is replaced only if ReadableOn returns another for
  // this background.
  if (colours.behind && !text) {
    const Rgb desktop = FromQt(palette.color(QPalette::Text));
    const Rgb readable = ReadableOn(*colours.behind, desktop);
    if (readable != desktop) text = readable;
  }
  const auto set = [&palette](QPalette::ColorGroup group, const Colours& own) {
    for (QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
      if (own.text) palette.setColor(group, role, ToQt(*own.text));
    for (QPalette::ColorRole role : {QPalette::Base, QPalette::Window, QPalette::Button})
      if (own.behind) palette.setColor(group, role, ToQt(*own.behind));
  };
  // Paled starts from the corrected text. QPalette::All includes the disabled group, so Disabled
  // has to be set second or it would be overwritten.
  const Colours shown{text, colours.behind};
  set(QPalette::All, shown);
  set(QPalette::Disabled, Paled(shown));
  QColor hint = palette.color(QPalette::Text);  // dark desktops may leave the placeholder black
  hint.setAlpha(128);
  palette.setColor(QPalette::PlaceholderText, hint);
  widget.setPalette(palette);
}

bool ControlEvents::eventFilter(QObject* receiver, QEvent* event) {
  switch (event->type()) {
    case QEvent::KeyPress: {
      auto& key = static_cast<QKeyEvent&>(*event);
      if (usesKey(key)) return false;
      const int modifiers = ToModifiers(key.modifiers());
      bool lost = false;
      const std::string typed = FromQt(key.text(), &lost);
      if (lost) QApplication::beep();
      constexpr char kDelete = '\x7F';  // text of the Delete key event
      // The cast matters where char is signed: bytes from 0x80 would be negative and fail the
      // test. Ctrl+A arrives as 0x01 and so goes on to KeyCode.
      const bool isText = !typed.empty() && static_cast<uint8_t>(typed[0]) >= ' ' &&
                          typed[0] != kDelete && !(modifiers & (kControl | kAlt));
      if (isText) {
        queue_.Add({.kind = Event::kText, .source = id_, .modifiers = modifiers, .text = typed});
      } else if (const int code = KeyCode(key)) {
        queue_.Add({.kind = Event::kKey, .source = id_, .code = code, .modifiers = modifiers});
      }
      // Keys without a code are swallowed too, so they don't travel on to the parent widget.
      return true;
    }
    case QEvent::ShortcutOverride:  // Alt and a letter may open a menu first
      // Accepting makes Qt send an ordinary KeyPress instead of triggering a shortcut, so that the
      // key reaches the case above.
      event->setAccepted(!(static_cast<QKeyEvent*>(event)->modifiers() & Qt::AltModifier));
      return true;
    case QEvent::FocusIn:
      // Only focus gained by a click is reported; focus gained for other reasons passes silently.
      if (static_cast<QFocusEvent*>(event)->reason() == Qt::MouseFocusReason) {
        static_cast<QWidget*>(receiver)->window()->setAttribute(Qt::WA_KeyboardFocusChange, false);
        queue_.Add({.kind = Event::kFocus, .source = id_});
      }
      return false;
    case QEvent::MouseButtonPress: {
      auto& mouse = static_cast<QMouseEvent&>(*event);
      if (mouse.button() != Qt::RightButton) return false;
      queue_.Add({.kind = Event::kPress,
                  .source = id_,
                  .code = kRightButton,
                  .x = static_cast<int>(mouse.position().x()),
                  .y = static_cast<int>(mouse.position().y())});
      return true;
    }
    case QEvent::MouseButtonRelease:
      queue_.Add({.kind = Event::kRelease, .source = id_, .code = kLeftButton});
      // The parent would open a context menu.
      return static_cast<QMouseEvent*>(event)->button() == Qt::RightButton;
    case QEvent::Wheel: {
      constexpr int kStep = 120;
      const auto& wheel = static_cast<QWheelEvent&>(*event);
      // One wheel notch is 120 units. QPoint division rounds, so 240 gives 2 steps and 40 gives 0,
      // which adds no event.
      const QPoint steps = wheel.angleDelta() / kStep;
      const int modifiers = ToModifiers(wheel.modifiers());
      for (const auto& [kind, count] :
           {std::pair(Event::kWheel, steps.y()), {Event::kWheelAcross, -steps.x()}})
        if (count) queue_.Add({.kind = kind, .source = id_, .code = count, .modifiers = modifiers});
      // The widget still gets the event; ScrollBarWidget accepts it without moving.
      return false;
    }
    case QEvent::ContextMenu:
      return true;
    default:
      return false;
  }
}

namespace {

// Returns true for keys that move the scroll bar. All others go to the program.
bool Scrolls(const QKeyEvent& event) {
  switch (event.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
    case Qt::Key_Home:
    case Qt::Key_End:
      return true;
    default:
      return false;
  }
}

ScrollStep StepOf(int action) {
  switch (action) {
    case QAbstractSlider::SliderSingleStepAdd:
      return kLineOn;
    case QAbstractSlider::SliderSingleStepSub:
      return kLineBack;
    case QAbstractSlider::SliderPageStepAdd:
      return kPageOn;
    case QAbstractSlider::SliderPageStepSub:
      return kPageBack;
    case QAbstractSlider::SliderToMinimum:
      return kToStart;
    case QAbstractSlider::SliderToMaximum:
      return kToEnd;
    default:
      return kThumbMoves;
  }
}

// The program decides what the wheel does.
class ScrollBarWidget : public QScrollBar {
 public:
  using QScrollBar::QScrollBar;

 protected:
  // eventFilter has recorded the turn already. Accepting without calling the base keeps the bar
  // still and stops Qt from offering the event to the parent.
  void wheelEvent(QWheelEvent* event) override { event->accept(); }
  // Draws the missing frame: scroll bars of lists are inside a frame, but this one stands alone.
  void paintEvent(QPaintEvent* event) override {
    QScrollBar::paintEvent(event);
    QPainter painter(this);
    DrawEdge(painter, rect(), EdgeColour(palette()));
  }
};

class QtScrollBar : public QtControl<ScrollBarView, QScrollBar> {
 public:
  QtScrollBar(EventQueue& queue, QWidget* parent, Box place, bool upright)
      : QtControl(queue, Scrolls) {
    auto* bar = new ScrollBarWidget(upright ? Qt::Vertical : Qt::Horizontal, parent);
    Show(bar, place);
    // These signals report actions of the user only. valueChanged also reports values that the program sets.
    QObject::connect(bar, &QScrollBar::actionTriggered, [this, bar](int action) {
      // When actionTriggered is emitted, sliderPosition() is already the new place while value()
      // is still the old one.
      Note({.kind = Event::kScrolled, .code = bar->sliderPosition(), .x = StepOf(action)});
    });
    QObject::connect(bar, &QScrollBar::sliderReleased, [this, bar] {
      Note({.kind = Event::kScrolled, .code = bar->value(), .x = kThumbLeft});
    });
  }
  void SetRange(const ScrollRange& range) override {
    // The range comes first because setValue clamps to it: going from 0-10 to 0-100 with value 50,
    // the other order would leave 10.
    widget_->setRange(range.low, range.high);
    widget_->setPageStep(std::max(range.page, 1));
    widget_->setValue(range.value);
  }
};

}  // namespace

std::unique_ptr<ScrollBarView> QtMaker::NewScrollBar(Box place, bool upright) {
  return std::make_unique<QtScrollBar>(queue_, parent_, place, upright);
}

}  // namespace vlt::ui::qt
