// Push buttons, check boxes and radio buttons, painted by the desktop's style.
#include <QAbstractButton>
#include <QIcon>
#include <QKeyEvent>
#include <QPainter>
#include <QStyleOptionButton>

#include "drawing/readable.h"
#include "drawing/shown_colours.h"
#include "ui/qt/access.h"
#include "ui/qt/canvas.h"
#include "ui/qt/controls.h"
#include "ui/qt/parts.h"
#include "ui/qt/pointers.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

// Space between picture and text. PaintLabel uses it for both arrangements, side by side and one
// above the other.
constexpr int kGap = 4;

// Sets the mouse pointer for the whole application while the mouse is over a disabled button, because Qt
// shows no pointer for disabled widgets.
class PointerForAll {
 public:
  // A button destroyed under the mouse would otherwise leave its pointer set for the whole
  // application.
  ~PointerForAll() { Show(std::nullopt); }
  // Qt keeps override cursors on a stack, and each one set needs one restore. The old entry is
  // therefore removed before a new one is set, so that this object owns at most one entry.
  void Show(std::optional<Pointer> pointer) {
    if (isShown_) QGuiApplication::restoreOverrideCursor();
    isShown_ = pointer.has_value();
    if (isShown_) QGuiApplication::setOverrideCursor(qt::ToQt(*pointer));
  }

 private:
  bool isShown_ = false;
};

// Keeps the last face it was given and derives everything it paints or reports from it. Clicks
// leave through Qt's clicked signal, while presses on the drop part go straight to queue_.
class ButtonWidget : public QAbstractButton, public HasAccess {
 public:
  ButtonWidget(EventQueue& queue, Id id, QWidget* parent)
      : QAbstractButton(parent), queue_(queue), id_(id) {
    OfferAccess();
    // Makes Qt repaint the button when the mouse enters or leaves, which paintEvent needs because
    // it draws by underMouse().
    setAttribute(Qt::WA_Hover);
  }
  ButtonFace face;
  // Replaces the palette's ButtonText while the mouse is over the enabled button. Without a value
  // the palette's colour stays.
  std::optional<Rgb> hoverColour;

  void SetFace(const ButtonFace& next) {
    face = next;
    // setText also derives a shortcut from a letter marked with &, so the shortcut has to be
    // cleared after this call, not before it.
    setText(ToQt(next.caption));  // screen readers read it
    // The interpreter handles Alt and a letter, and presses the button at once.
    setShortcut({});
    // Must come before setChecked, which has no effect on a button that isn't checkable. Neither
    // call emits clicked, so setting a face never looks like a press by the user.
    setCheckable(next.kind != ButtonFace::kPush || next.isDown);
    setChecked(next.mark == ButtonFace::kOn);
    // ClickFocus rather than StrongFocus keeps the button out of Qt's own Tab order.
    setFocusPolicy(next.takesKeys ? Qt::ClickFocus : Qt::NoFocus);
    setCursor(qt::ToQt(next.pointer));
    update();
    if (!QAccessible::isActive()) return;
    // The flags in this event say what has changed, not the new values. Screen readers then ask
    // ButtonAccess::state() for those, so face must be set by now.
    QAccessible::State changed;
    changed.checked = true;
    QAccessibleStateChangeEvent event(this, changed);
    QAccessible::updateAccessibility(&event);
  }
  QAccessibleInterface* NewAccess() override;

 protected:
  // Qt must not change the mark: the program decides what a click means and sets the new state.
  void nextCheckState() override {}

  bool event(QEvent* event) override {
    // EnabledChange can arrive while the mouse rests on the button, without a new Enter event.
    // underMouse() covers that case.
    const bool isEntered = event->type() == QEvent::Enter || underMouse();
    if (event->type() == QEvent::Enter || event->type() == QEvent::EnabledChange)
      disabledPointer_.Show(isEntered && !isEnabled() ? std::optional(face.disabledPointer)
                                                      : std::nullopt);
    // Hiding counts as leaving, so that a button hidden under the mouse gives the application's
    // pointer back.
    if (event->type() == QEvent::Leave || event->type() == QEvent::Hide) disabledPointer_.Show({});
    return QAbstractButton::event(event);
  }

  // A press on the drop part is queued at once as kArrow and kept from Qt, so the button doesn't
  // go down and emits no clicked. In a button 100 wide with a drop part of 18, this applies from x
  // = 82.
  void mousePressEvent(QMouseEvent* event) override {
    if (!face.dropPart || event->position().x() < DropPart().left())
      return QAbstractButton::mousePressEvent(event);
    queue_.Add({.kind = Event::kArrow, .source = id_, .code = kLeftButton});
  }

  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    QStyleOptionButton look;
    look.initFrom(this);
    look.text = text();
    // The button looks pressed while the user holds it and also as long as the face demands it.
    const bool isDown = this->isDown() || face.isDown;
    if (isDown) look.state |= QStyle::State_Sunken;
    if (hoverColour && underMouse() && isEnabled())
      look.palette.setColor(QPalette::ButtonText, ToQt(*hoverColour));
    if (face.kind == ButtonFace::kPush) {
      if (!isDown) look.state |= QStyle::State_Raised;
      if (face.flat) look.features |= QStyleOptionButton::Flat;
      if (face.preferred) look.features |= QStyleOptionButton::DefaultButton;
      // A bare button gets no bevel from the style. A flat one is bare only at rest: its bevel
      // appears under the mouse or when it is down.
      const bool isBare = face.isStrip || face.isClear || (face.flat && !underMouse() && !isDown);
      if (!isBare) style()->drawControl(QStyle::CE_PushButtonBevel, &look, &painter, this);
      // True only if a button colour was set explicitly. The bevel would normally show that
      // colour, so a flat button at rest has to be filled with it here. Strips and clear buttons
      // stay unfilled.
      const bool isColoured = palette().isBrushSet(QPalette::Active, QPalette::Button);
      if (isBare && isColoured && !face.isStrip && !face.isClear)
        painter.fillRect(rect(), palette().brush(QPalette::Button));
      PaintLabel(painter, look, isDown);
      if (face.dropPart) PaintDropPart(painter);
      PaintFocus(painter, look);
      return;
    }
    look.state |= face.mark == ButtonFace::kHalf ? QStyle::State_NoChange
                  : face.mark == ButtonFace::kOn ? QStyle::State_On
                                                 : QStyle::State_Off;
    // Mirrors the style's layout, which moves the mark to the right of the text.
    if (face.textLeft) look.direction = Qt::RightToLeft;
    // The text is drawn on the terminal's cells, whose colours differ from those of the desktop.
    look.palette.setColor(QPalette::WindowText, TextOnGround());
    const bool isCheck = face.kind == ButtonFace::kCheck;
    style()->drawControl(isCheck ? QStyle::CE_CheckBox : QStyle::CE_RadioButton, &look, &painter,
                         this);
  }

 private:
  // Finds a text colour for check boxes and radio buttons. A chosen colour is kept on light
  // desktops and otherwise adjusted to the ground. Chosen black is the exception: it is replaced
  // by the desktop's text colour before the adjustment. Without a known ground the widget's own
  // colour is used.
  QColor TextOnGround() const {
    const QColor own = palette().color(QPalette::WindowText);
    const bool isChosen = palette().isBrushSet(QPalette::Active, QPalette::WindowText);
    // Programs choose colours for light desktops, so they are used unchanged only there.
    const QPalette desktop;
    if (isChosen && !IsDark(desktop.color(QPalette::Window))) return own;
    // Samples the pane's canvas under the button's top left corner, since x() and y() are relative
    // to the parent. There is no ground if the parent isn't a pane or the corner lies outside the
    // image.
    const auto* pane = dynamic_cast<const PaneWidget*>(parentWidget());
    const std::optional<Rgb> ground = pane ? pane->canvas.At({x(), y()}) : std::nullopt;
    if (!ground) return own;
    if (isChosen && own != Qt::black)
      return ToQt(
          WithContrast(FromQt(own), *ground, isEnabled() ? kTextContrast : kDimTextContrast));
    return ToQt(ReadableOn(*ground, FromQt(isChosen ? desktop.color(QPalette::WindowText) : own)));
  }

  // Grows with the font: a line height of 15 gives 18, a line height of 24 gives 24.
  int DropWidth() const {
    constexpr int kLeast = 18;
    return std::max(kLeast, fontMetrics().height());
  }
  // Moves only the left edge, so the part ends at the button's right edge. Painting and
  // mousePressEvent share it, which keeps the drawn part and the part that reacts the same.
  QRect DropPart() const { return rect().adjusted(width() - DropWidth(), 0, 0, 0); }

  void PaintDropPart(QPainter& painter) {
    const QRect part = DropPart();
    painter.setPen(palette().color(QPalette::Mid));
    // Leaves 4 free at both ends: with a height of 24 the line runs from 4 to 19.
    painter.drawLine(part.left(), 4, part.left(), height() - 5);
    QStyleOption arrow;
    arrow.initFrom(this);
    arrow.rect = part.adjusted(4, 0, -4, 0);
    style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &arrow, &painter, this);
  }

  void PaintFocus(QPainter& painter, const QStyleOptionButton& look) {
    if (!hasFocus()) return;
    QStyleOptionFocusRect focus;
    focus.initFrom(this);
    focus.rect = style()->subElementRect(QStyle::SE_PushButtonFocusRect, &look, this);
    style()->drawPrimitive(QStyle::PE_FrameFocusRect, &focus, &painter, this);
  }

  // Returns the picture for the current state of the button.
  QImage PictureNow(const QStyleOptionButton& look, bool isDown) const {
    QImage picture = ToQt(isDown ? face.pressedPicture : face.picture);
    if (picture.isNull()) return picture;
    // A strip holds four frames of equal width: disabled, normal, under the mouse, pressed. In a
    // strip 80 wide, the pressed frame starts at 60. It returns early because its frames already
    // show each state, so no greying is needed.
    if (face.isStrip) {
      const int frame = !isEnabled() ? 0 : isDown ? 3 : underMouse() ? 2 : 1;
      const int width = picture.width() / 4;
      return picture.copy(frame * width, 0, width, picture.height());
    }
    // Sizes are compared in points, but scaled() expects pixels. A picture of 200 x 100 pixels at
    // ratio 2 measures 100 x 50. On a button of 60 x 40 the limit is 120 x 80 pixels, which gives
    // 120 x 60, or 60 x 30 in points. Smaller pictures are never enlarged.
    const QSize size = picture.deviceIndependentSize().toSize();
    if (size.height() > height() || size.width() > width())
      picture = picture.scaled(rect().size() * picture.devicePixelRatio(), Qt::KeepAspectRatio,
                               Qt::SmoothTransformation);
    // ToQt wraps the pixels of the face read-only, so Qt makes a copy before it inverts them and
    // the face stays as it was.
    if (face.isCrossed) picture.invertPixels();
    if (isEnabled()) return picture;
    return style()
        ->generatedIconPixmap(QIcon::Disabled, QPixmap::fromImage(picture), &look)
        .toImage();
  }

  // Wraps the caption if there is room for more lines, and reduces the font size until it fits.
  QSize Fit(QFont& font, QSize room, int flags) const {
    constexpr int kLeast = 7;
    // A text with an underlined letter is slightly wider than its measured size.
    room.rwidth() -= 1;
    // Starts from QFontInfo because a font given in points has no pixel size of its own. The
    // caller's font is changed step by step, so the caller paints with the size found here. At 7
    // pixels the loop ends even if the text is still too large.
    for (int pixels = QFontInfo(font).pixelSize();; font.setPixelSize(--pixels)) {
      const QFontMetrics metrics(font);
      const QSize size = metrics.boundingRect(QRect({}, room), flags, text()).size();
      // One line is accepted even if the button is lower than the line. With a room 10 high and
      // lines of 15, a single line fits but two lines, 30 high, do not.
      const bool fits = size.width() <= room.width() &&
                        size.height() <= std::max(room.height(), metrics.height());
      if (fits || pixels <= kLeast) return size;
    }
  }

  // Paints picture and text, side by side or one above the other, in the middle of the button.
  void PaintLabel(QPainter& painter, const QStyleOptionButton& look, bool isDown) {
    const QRect room = rect().adjusted(3, 2, face.dropPart ? -DropWidth() : -3, -2);
    const QImage picture = PictureNow(look, isDown);
    const QSize pictureSize = picture.deviceIndependentSize().toSize();
    const bool both = !picture.isNull() && !text().isEmpty();
    const bool across = face.place == ButtonFace::kLeft || face.place == ButtonFace::kRight;
    // Picture and text share the room only in this case. Otherwise both are centred on the same
    // point and the text has the whole room.
    const bool apart = both && face.place != ButtonFace::kBehindText && !face.isStrip;
    QSize forText = room.size();
    if (apart)
      forText -= across ? QSize(pictureSize.width() + kGap, 0) : QSize(0, pictureSize.height());
    QFont font = this->font();
    font.setUnderline(font.underline() || face.underlined);
    constexpr int kFlags = Qt::TextShowMnemonic | Qt::AlignCenter | Qt::TextWordWrap;
    // Measuring and drawing must use the same flags, or lines would break differently.
    const QSize textSize = text().isEmpty() ? QSize(0, 0) : Fit(font, forText, kFlags);
    QRect pictureAt(QPoint(), pictureSize), textAt(QPoint(), textSize);
    pictureAt.moveCenter(room.center());
    textAt.moveCenter(room.center());
    if (apart && across) {
      // Centres the pair as one block. Around x = 50, a picture of 16 and a text of 40 are 60 wide
      // and start at 20: with kLeft the picture is at 20 and the text at 40, otherwise the text is
      // at 20 and the picture at 64.
      const int width = pictureSize.width() + kGap + textSize.width();
      const int left = room.center().x() - width / 2;
      const bool first = face.place == ButtonFace::kLeft;
      pictureAt.moveLeft(first ? left : left + textSize.width() + kGap);
      textAt.moveLeft(first ? left + pictureSize.width() + kGap : left);
    } else if (apart) {
      const int height = pictureSize.height() + kGap + textSize.height();
      const int top = room.center().y() - height / 2;
      const bool first = face.place == ButtonFace::kAbove;
      pictureAt.moveTop(first ? top : top + textSize.height() + kGap);
      textAt.moveTop(first ? top + pictureSize.height() + kGap : top);
    }
    // A pressed button shifts its content by one point. A strip has its own pressed frame instead.
    if (isDown && !face.isStrip) {
      pictureAt.translate(1, 1);
      textAt.translate(1, 1);
    }
    if (!picture.isNull()) painter.drawImage(face.isStrip ? rect() : pictureAt, picture);
    painter.setFont(font);
    // Widens the text's box to the available width around the same centre. In a box of exactly the
    // measured size, rounding could wrap a word once more.
    const QPoint middle = textAt.center();
    textAt.setWidth(forText.width());
    textAt.moveCenter(middle);
    style()->drawItemText(&painter, textAt, kFlags, look.palette, isEnabled(), text(),
                          QPalette::ButtonText);
    if (!face.isCrossed) return;
    painter.setPen(QPen(look.palette.color(QPalette::ButtonText), 2));
    painter.drawLine(room.topLeft(), room.bottomRight());
    painter.drawLine(room.topRight(), room.bottomLeft());
  }

  EventQueue& queue_;
  const Id id_;
  PointerForAll disabledPointer_;
};

// Describes a ButtonWidget to screen readers. It stores no state of its own and reads the widget
// at each question, so it can't become outdated.
class ButtonAccess : public QAccessibleWidget {
 public:
  explicit ButtonAccess(ButtonWidget* button) : QAccessibleWidget(button), button_(button) {}

  QAccessible::Role role() const override {
    const ButtonFace& face = button_->face;
    if (face.dropPart) return QAccessible::ButtonMenu;
    return face.isRadio   ? QAccessible::RadioButton
           : face.isCheck ? QAccessible::CheckBox
                          : QAccessible::Button;
  }
  QString text(QAccessible::Text kind) const override {
    const QString given = QAccessibleWidget::text(kind);
    // A name set explicitly wins. Otherwise the caption serves without the marks for underlined
    // letters, so "&Save" is read as "Save".
    return kind == QAccessible::Name && given.isEmpty() ? button_->text().remove('&') : given;
  }
  QAccessible::State state() const override {
    QAccessible::State state = QAccessibleWidget::state();
    const ButtonFace& face = button_->face;
    state.checkable = face.isCheck || face.isRadio;
    state.checked = face.mark == ButtonFace::kOn;
    state.checkStateMixed = face.mark == ButtonFace::kHalf;
    state.pressed = button_->isDown();
    state.defaultButton = face.preferred;
    return state;
  }
  QStringList actionNames() const override { return {pressAction()}; }
  void doAction(const QString& action) override {
    // click() emits the same signal as the mouse, so the program sees an ordinary press. It does
    // nothing while the button is disabled.
    if (action == pressAction()) button_->click();
  }

 private:
  ButtonWidget* const button_;  // outlives this
};

QAccessibleInterface* ButtonWidget::NewAccess() {
  return new ButtonAccess(this);
}

class QtButton : public QtControl<ButtonView, ButtonWidget> {
 public:
  QtButton(EventQueue& queue, QWidget* parent, Box place)
      : QtControl(queue, [](const QKeyEvent&) { return false; }) {
    auto* button = new ButtonWidget(queue, id_, parent);
    Show(button, place);
    // The mark is still the old one when this runs, because nextCheckState does nothing. A new
    // mark appears only once SetFace is called.
    QObject::connect(button, &QAbstractButton::clicked,
                     [this] { Note({.kind = Event::kPressed, .code = kLeftButton}); });
  }
  void SetFace(const ButtonFace& face) override { widget_->SetFace(face); }
  void SetColours(const Colours& colours) override {
    // paintEvent puts this colour into a copy of the palette, so the widget's own palette keeps
    // the normal one.
    widget_->hoverColour = colours.hover;
    QtControl::SetColours(colours);
  }
  // Areas that the button doesn't paint are transparent.
  Picture Capture() override {
    // The image has size times scale pixels, for example 150 x 45 for a button of 100 x 30 at 1.5.
    // With the ratio set before rendering, the button still paints in points.
    const double scale = widget_->devicePixelRatioF();
    QImage image(widget_->size() * scale, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    // Without the DrawWindowBackground flag, Qt doesn't fill the background first, so the
    // transparent ground survives.
    widget_->render(&image, {}, {}, QWidget::DrawChildren);
    return FromQt(image);
  }
};

}  // namespace

std::unique_ptr<ButtonView> QtMaker::NewButton(Box place) {
  return std::make_unique<QtButton>(queue_, parent_, place);
}

}  // namespace vlt::ui::qt
