// Push buttons, check boxes and radio buttons, painted by the desktop's style.
#include <QAbstractButton>
#include <QKeyEvent>
#include <QPainter>
#include <QStyleOptionButton>

#include "ui/qt/controls.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

constexpr int kGap = 4;

class ButtonWidget : public QAbstractButton {
 public:
  using QAbstractButton::QAbstractButton;
  ButtonFace face;

  void SetFace(const ButtonFace& next) {
    face = next;
    setText(ToQt(next.caption));  // a screen reader takes it from here
    setCheckable(next.kind != ButtonFace::kPush);
    setChecked(next.mark == ButtonFace::kOn);
    update();
  }

 protected:
  // The program decides what a click means: a mark changes when it says so.
  void nextCheckState() override {}

  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    QStyleOptionButton look;
    look.initFrom(this);
    look.text = text();
    if (isDown()) look.state |= QStyle::State_Sunken;
    if (face.kind == ButtonFace::kPush) {
      if (!isDown()) look.state |= QStyle::State_Raised;
      if (face.flat) look.features |= QStyleOptionButton::Flat;
      if (face.preferred) look.features |= QStyleOptionButton::DefaultButton;
      if (!face.flat || underMouse() || isDown()) {
        style()->drawControl(QStyle::CE_PushButtonBevel, &look, &painter, this);
      }
      PaintLabel(painter, look);
      PaintFocus(painter, look);
      return;
    }
    look.state |= face.mark == ButtonFace::kHalf ? QStyle::State_NoChange
                  : face.mark == ButtonFace::kOn ? QStyle::State_On
                                                 : QStyle::State_Off;
    if (face.textLeft) look.direction = Qt::RightToLeft;
    // Its text stands on the terminal's cells, whose colours are not those of the desktop.
    if (!palette().isBrushSet(QPalette::Active, QPalette::WindowText))
      look.palette.setColor(QPalette::WindowText, StandsOnDark() ? Qt::white : Qt::black);
    const bool isCheck = face.kind == ButtonFace::kCheck;
    style()->drawControl(isCheck ? QStyle::CE_CheckBox : QStyle::CE_RadioButton, &look, &painter,
                         this);
  }

 private:
  bool StandsOnDark() const {
    const auto* pane = dynamic_cast<const PaneWidget*>(parentWidget());
    const std::optional<Rgb> ground = pane ? pane->canvas.At({x(), y()}) : std::nullopt;
    return ground && QColor(ground->red, ground->green, ground->blue).lightness() < 128;
  }

  void PaintFocus(QPainter& painter, const QStyleOptionButton& look) {
    if (!hasFocus()) return;
    QStyleOptionFocusRect focus;
    focus.initFrom(this);
    focus.rect = style()->subElementRect(QStyle::SE_PushButtonFocusRect, &look, this);
    style()->drawPrimitive(QStyle::PE_FrameFocusRect, &focus, &painter, this);
  }

  // Picture and text side by side or above one another, in the middle of the button.
  void PaintLabel(QPainter& painter, const QStyleOptionButton& look) {
    const QRect room = rect().adjusted(3, 2, -3, -2);
    QImage picture = ToQt(face.picture);
    const QSize pictureSize = picture.deviceIndependentSize().toSize();
    QFont font = this->font();
    constexpr int kFlags = Qt::TextShowMnemonic | Qt::AlignCenter;
    auto measure = [&] { return QFontMetrics(font).size(Qt::TextShowMnemonic, text()); };
    QSize textSize = text().isEmpty() ? QSize(0, 0) : measure();
    // A caption that is too long is written smaller.
    while (textSize.width() > room.width() && font.pixelSize() > 7) {
      font.setPixelSize(font.pixelSize() - 1);
      textSize = measure();
    }
    const bool both = !picture.isNull() && !text().isEmpty();
    const bool across = face.place == ButtonFace::kLeft || face.place == ButtonFace::kRight;
    const bool apart = both && face.place != ButtonFace::kBehindText;
    QRect pictureAt(QPoint(), pictureSize), textAt(QPoint(), textSize);
    pictureAt.moveCenter(room.center());
    textAt.moveCenter(room.center());
    if (apart && across) {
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
    if (isDown()) {
      pictureAt.translate(1, 1);
      textAt.translate(1, 1);
    }
    if (!picture.isNull()) painter.drawImage(pictureAt, picture);
    painter.setFont(font);
    style()->drawItemText(&painter, textAt, kFlags, look.palette, isEnabled(), text(),
                          QPalette::ButtonText);
  }
};

class QtButton : public QtControl<ButtonView, ButtonWidget> {
 public:
  QtButton(Notes& notes, QWidget* parent, Box place)
      : QtControl(notes, [](const QKeyEvent&) { return false; }) {
    auto* button = new ButtonWidget(parent);
    Show(button, place);
    QObject::connect(button, &QAbstractButton::clicked,
                     [this] { Note({.kind = Event::kPressed, .code = kLeftButton}); });
  }
  void SetFace(const ButtonFace& face) override { widget_->SetFace(face); }
  // What the button does not paint can be seen through.
  Picture Capture() override {
    const double scale = widget_->devicePixelRatioF();
    QImage image(widget_->size() * scale, QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(scale);
    image.fill(Qt::transparent);
    widget_->render(&image, {}, {}, QWidget::DrawChildren);
    return FromQt(image);
  }
};

}  // namespace

std::unique_ptr<ButtonView> QtMaker::NewButton(Box place) {
  return std::make_unique<QtButton>(notes_, parent_, place);
}

}  // namespace vlt::ui::qt
