/*
 * Draws headings, check boxes and buttons through the QStyle of a widget, without creating widgets
 * for them. DrawPart chooses the function for a part, and OptionFor translates the kPart flags
 * into the style option that it needs. Heading and DrawHeading are separate steps, so that a
 * caller can add a text between them. The colour functions derive frames and pale selections from
 * a palette.
 */
#include "ui/qt/parts.h"

#include <QGuiApplication>
#include <QStyle>
#include <QStyleOptionButton>
#include <QWidget>

namespace vlt::ui::qt {
namespace {

QColor Mix(const QColor& a, const QColor& b, double share) {
  // The share belongs to the first colour, and fractions are cut off. A text value of 250 on a
  // ground of 30 with share 0.4 gives 100 + 18 = 118.
  auto mix = [&](int x, int y) { return static_cast<int>(x * share + y * (1 - share)); };
  return QColor(mix(a.red(), b.red()), mix(a.green(), b.green()), mix(a.blue(), b.blue()));
}

template <typename Option>
Option OptionFor(const QWidget& like, QRect place, int state) {
  Option option;
  option.initFrom(&like);
  option.rect = place;
  // initFrom copies these from the whole widget. A list with the focus or under the pointer would
  // otherwise show all its parts that way.
  option.state &= ~(QStyle::State_HasFocus | QStyle::State_MouseOver);
  // A part can be disabled in an enabled widget, but not enabled in a disabled one.
  option.state.setFlag(QStyle::State_Enabled, like.isEnabled() && !(state & kPartDisabled));
  option.state |= state & kPartPressed ? QStyle::State_Sunken : QStyle::State_Raised;
  return option;
}

void DrawCheckBox(QPainter& painter, const QWidget& like, QRect place, int state) {
  auto box = OptionFor<QStyleOptionButton>(like, place, state);
  box.state |= state & kPartOn ? QStyle::State_On : QStyle::State_Off;
  like.style()->drawPrimitive(QStyle::PE_IndicatorCheckBox, &box, &painter, &like);
}

void DrawButton(QPainter& painter, const QWidget& like, QRect place, int state) {
  const auto button = OptionFor<QStyleOptionButton>(like, place, state);
  like.style()->drawPrimitive(QStyle::PE_PanelButtonCommand, &button, &painter, &like);
}

}  // namespace

QColor EdgeColour(const QPalette& palette) {
  const QColor ground = palette.color(QPalette::Base);
  if (!IsDark(ground)) return palette.color(QPalette::Mid);
  // The program may have changed the widget's own text colour.
  return Mix(QGuiApplication::palette().color(QPalette::Text), ground, 0.4);
}
QColor IdleSelection(const QPalette& palette) {
  return Mix(palette.color(QPalette::Highlight), palette.color(QPalette::Base), 0.35);
}
QColor IdleSelectionText(const QPalette& palette) {
  return palette.color(QPalette::Text);
}

QStyleOptionHeader Heading(const QWidget& like, QRect place, int state) {
  auto heading = OptionFor<QStyleOptionHeader>(like, place, state);
  heading.orientation = Qt::Horizontal;
  heading.position = QStyleOptionHeader::Middle;
  // Without either flag there is no mark. If both are set, down wins.
  if (state & kPartSortedUp) heading.sortIndicator = QStyleOptionHeader::SortUp;
  if (state & kPartSortedDown) heading.sortIndicator = QStyleOptionHeader::SortDown;
  return heading;
}

void DrawHeading(QPainter& painter, const QWidget& like, const QStyleOptionHeader& heading) {
  const QStyle& style = *like.style();
  painter.save();  // some styles leave an empty clip region
  style.drawControl(QStyle::CE_HeaderSection, &heading, &painter, &like);
  painter.restore();
  // Some styles omit the text and the sort indicator when they draw a complete heading.
  constexpr int kMargin = 3, kMark = 8;
  QRect label = heading.rect.adjusted(kMargin, 0, -kMargin, 0);
  if (heading.sortIndicator != QStyleOptionHeader::None) {
    QStyleOption mark = heading;
    // In a heading from 0 to 99 the label ends at 96, the mark covers 88 to 95, and the text then
    // ends at 85. A long text is therefore shortened before the mark, not drawn below it.
    mark.rect = {label.right() - kMark, label.center().y() - kMark / 2, kMark, kMark};
    const bool isUp = heading.sortIndicator == QStyleOptionHeader::SortUp;
    style.drawPrimitive(isUp ? QStyle::PE_IndicatorArrowUp : QStyle::PE_IndicatorArrowDown, &mark,
                        &painter, &like);
    label.setRight(mark.rect.left() - kMargin);
  }
  const QString text =
      painter.fontMetrics().elidedText(heading.text, Qt::ElideRight, label.width());
  style.drawItemText(&painter, label, static_cast<int>(heading.textAlignment), heading.palette,
                     heading.state & QStyle::State_Enabled, text, QPalette::ButtonText);
}

void DrawEdge(QPainter& painter, const QRect& place, const QColor& colour) {
  const int right = place.width() - 1, bottom = place.height() - 1;
  // The upright sides leave out the corners: at a height of 10 they cover 1 to 8. From 2 by 2
  // points on, no pixel is filled twice, which the xor painting of the caret outline in PaneWidget
  // relies on.
  for (const QRect& side : {QRect(0, 0, place.width(), 1), QRect(0, bottom, place.width(), 1),
                            QRect(0, 1, 1, bottom - 1), QRect(right, 1, 1, bottom - 1)})
    painter.fillRect(side.translated(place.topLeft()), colour);
}

void DrawPart(QPainter& painter, const QWidget& like, Part part, QRect place, int state) {
  switch (part) {
    case Part::kHeading:
      return DrawHeading(painter, like, Heading(like, place, state));
    case Part::kCheckBox:
      return DrawCheckBox(painter, like, place, state);
    case Part::kButton:
      return DrawButton(painter, like, place, state);
    case Part::kDropButton: {
      DrawButton(painter, like, place, state);
      // Limits the arrow on large buttons. With a font height of 20, the limit is max(16, 15) =
      // 16, so a button of 20 by 30 gets an arrow of 12.
      const int most = std::max(16, like.fontMetrics().height() * 3 / 4);
      const int side = std::min({place.width(), place.height(), most}) - 4;
      QRect arrow(0, 0, side, side);
      arrow.moveCenter(place.center());
      const auto option = OptionFor<QStyleOption>(like, arrow, state);
      like.style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &painter, &like);
      return;
    }
  }
}

}  // namespace vlt::ui::qt
