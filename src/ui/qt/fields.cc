// Text fields of one or several lines. A TypingRule decides which input they accept.
#include <QApplication>
#include <QClipboard>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPainter>
#include <QPlainTextDocumentLayout>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QStyleOption>
#include <QTextBlock>
#include <climits>
#include <cmath>

#include "ui/qt/access.h"
#include "ui/qt/controls.h"
#include "ui/qt/on_cells.h"
#include "ui/qt/parts.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

// Returns true for keys that edit. All others go to the program.
bool Edits(const QKeyEvent& event) {
  const bool control = event.modifiers() & Qt::ControlModifier;
  switch (event.key()) {
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_Home:
    case Qt::Key_End:
    case Qt::Key_Backspace:
    case Qt::Key_Delete:
      return true;
    case Qt::Key_A:
    case Qt::Key_C:
    case Qt::Key_V:
    case Qt::Key_X:
    case Qt::Key_Z:
    case Qt::Key_Y:
      if (control) return true;
      break;
    default:
      break;
  }
  const bool alt = event.modifiers() & Qt::AltModifier;
  return !control && !alt && !event.text().isEmpty() && event.text()[0].isPrint();
}

bool EditsLines(const QKeyEvent& event) {
  switch (event.key()) {
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
    case Qt::Key_Return:
    case Qt::Key_Enter:
      return true;
    default:
      return Edits(event);
  }
}

bool IsEnter(const QKeyEvent& event) {
  return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

// In a table cell, the other keys move to other cells.
bool EditsCell(const QKeyEvent& event) {
  return Edits(event) || (IsEnter(event) && event.modifiers() & Qt::ControlModifier);
}

// Returns the text with its selection, for either kind of widget.
FieldText Read(const QLineEdit& edit) {
  const int from = edit.hasSelectedText() ? edit.selectionStart() : edit.cursorPosition();
  return {FromQt(edit.text()), from, from + static_cast<int>(edit.selectedText().size())};
}
FieldText Read(const QPlainTextEdit& edit) {
  const QTextCursor cursor = edit.textCursor();
  return {FromQt(edit.toPlainText()), cursor.selectionStart(), cursor.selectionEnd()};
}
void Mark(QLineEdit& edit, int from, int to) {
  edit.setSelection(from, to - from);
  if (from == to) edit.setCursorPosition(to);
}
void Mark(QPlainTextEdit& edit, int from, int to) {
  QTextCursor cursor = edit.textCursor();
  cursor.setPosition(from);
  cursor.setPosition(to, QTextCursor::KeepAnchor);
  edit.setTextCursor(cursor);
}
void Write(QLineEdit& edit, const FieldText& text) {
  if (FromQt(edit.text()) != text.text) edit.setText(ToQt(text.text));
  Mark(edit, text.from, text.to);
}
void Write(QPlainTextEdit& edit, const FieldText& text) {
  if (FromQt(edit.toPlainText()) != text.text) edit.setPlainText(ToQt(text.text));
  Mark(edit, text.from, text.to);
}
void Insert(QLineEdit& edit, const QString& text) {
  edit.insert(text);
}
void Insert(QPlainTextEdit& edit, const QString& text) {
  edit.insertPlainText(text);
}

// Makes the following change a separate undo step: Qt begins a new one after a cursor movement.
void BeginStep(QLineEdit& edit) {
  const FieldText text = Read(edit);
  edit.home(false);
  edit.end(false);
  Mark(edit, text.from, text.to);
}
void BeginStep(QPlainTextEdit&) {}

// Changes the text as a step that can be undone. Only the differing part is replaced.
template <typename Edit>
void Change(Edit& edit, const FieldText& to) {
  const std::string before = Read(edit).text, &after = to.text;
  const size_t most = std::min(before.size(), after.size());
  size_t same = 0, end = 0;
  while (same < most && before[same] == after[same]) ++same;
  while (end < most - same && before[before.size() - 1 - end] == after[after.size() - 1 - end])
    ++end;
  if (before != after) {
    Mark(edit, static_cast<int>(same), static_cast<int>(before.size() - end));
    Insert(edit, ToQt(std::string_view(after).substr(same, after.size() - end - same)));
  }
  Mark(edit, to.from, to.to);
}

// Passes all typed and pasted text through the rule.
template <typename Edit>
class RuledEdit : public Edit {
 public:
  using Edit::Edit;
  const TypingRule* rule = nullptr;
  std::function<void()> onEdited;

 protected:
  bool focusNextPrevChild(bool) override { return false; }

  void keyPressEvent(QKeyEvent* event) override {
    const bool control = event->modifiers() & Qt::ControlModifier;
    if (rule && control && event->key() == Qt::Key_V) {
      Paste(QApplication::clipboard()->text());
    } else if (rule && control && IsEnter(*event)) {
      Take("\n");
    } else if (rule && !control && !event->text().isEmpty() && event->text()[0].isPrint()) {
      Type(event->text());
    } else if (rule && !this->isReadOnly() && (Erases(*event) || Undoes(*event))) {
      event->accept();
    } else {
      Edit::keyPressEvent(event);
    }
  }
  void inputMethodEvent(QInputMethodEvent* event) override {
    if (!rule || event->commitString().isEmpty()) return Edit::inputMethodEvent(event);
    QInputMethodEvent end;  // ends the preview of the input method
    Edit::inputMethodEvent(&end);
    Type(event->commitString());
  }

  // Pastes from the clipboard, by the middle button, or dropped text.
  void Paste(const QString& text) {
    BeginStep(*this);
    Take(FromQt(text));
    BeginStep(*this);
  }

 private:
  // Returns false if the widget handles the key itself.
  bool Erases(const QKeyEvent& event) {
    const bool back = event.key() == Qt::Key_Backspace;
    const bool one = back ? !(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier))
                          : event.matches(QKeySequence::Delete);
    if (!one) return false;
    FieldText text = Read(*this);
    if (back && rule->TakeBack(text)) return true;
    const TypingRule::Erasing done = rule->Erase(text, back);
    if (done == TypingRule::kRefused) QApplication::beep();
    if (done == TypingRule::kErased) Put(text);
    return done != TypingRule::kAsUsual;
  }
  bool Undoes(const QKeyEvent& event) {
    const bool again = event.matches(QKeySequence::Redo);
    FieldText text = Read(*this);
    if (!(again || event.matches(QKeySequence::Undo)) || !rule->Undo(text, again)) return false;
    Put(text);
    return true;
  }
  // onEdited is called even if the displayed text stays the same, because its meaning may have changed.
  void Put(const FieldText& text) {
    const bool looksTheSame = Read(*this).text == text.text;
    Change(*this, text);
    if (looksTheSame) onEdited();
  }

  void Type(const QString& letter) {
    bool lost = false;
    const std::string typed = FromQt(letter, &lost);
    lost ? QApplication::beep() : Take(typed);
  }
  void Take(std::string_view typed) {
    FieldText text = Read(*this);
    if (!this->isReadOnly() && rule->Type(text, typed))
      Put(text);
    else
      QApplication::beep();
  }
};

// Single-line field, as high as a character of the terminal. The desktop's frame would leave no room for the
// text, so the frame is a thin line.
class LineEdit : public RuledEdit<QLineEdit>, public HasAccess, public CellAligned {
 public:
  explicit LineEdit(QWidget* parent) : RuledEdit(parent) {
    OfferAccess();
    setFrame(false);
  }
  // Null: the usual interface of a line edit.
  QAccessibleInterface* NewAccess() override;
  bool isFramed = true;
  std::function<void()> onArrow;  // opens the drop-down list

  void SetArrow(std::function<void()> pressed) {
    onArrow = std::move(pressed);
    Fit();
  }

  QString idle;  // displayed instead of the text while the field has no focus
  std::vector<int> idlePlaces;

  // Displays the text after the typed part pale.
  void ShowTypedEnd() {
    const int size = static_cast<int>(text().size()),
              end = rule ? rule->TypedEnd(Read(*this)) : size;
    if (end >= size && !isPartlyPale_) return;
    isPartlyPale_ = end < size;
    QTextCharFormat pale;
    pale.setForeground(palette().brush(QPalette::PlaceholderText));
    QInputMethodEvent look(
        "", {{QInputMethodEvent::TextFormat, end - cursorPosition(), size - end, pale}});
    RuledEdit::inputMethodEvent(&look);
  }

  // In a table cell, which draws the frame; the text must be at the same place as in the cell.
  bool isInCell = false;

  void Fit() override {
    if (isInCell) {
      setGeometry(cells().adjusted(-1, -1, 1, -1));
      return setTextMargins(1, 0, 0, 0);
    }
    const int left = RoomBeside(false), right = RoomBeside(true);
    // The lines of a window have room between them, so that frames of fields one below the other don't touch.
    const int room = cells().height() - fontMetrics().height();
    const int inset = room > 2 ? 1 : room == 2 ? 0 : -1;
    setGeometry(cells().adjusted(-left, inset, right, -inset));
    constexpr int kCaret = 1;
    setTextMargins(left - kOwnMargin, 0, onArrow ? ArrowWidth() : right - kOwnMargin - kCaret, 0);
  }

 protected:
  void changeEvent(QEvent* event) override {
    RuledEdit::changeEvent(event);
    if (event->type() == QEvent::FontChange && !cells().isEmpty()) Fit();
  }
  void focusInEvent(QFocusEvent* event) override {
    isClickedAtRest_ = event->reason() == Qt::MouseFocusReason && HasRoomForIdle();
    RuledEdit::focusInEvent(event);
  }
  void mousePressEvent(QMouseEvent* event) override {
    // In a read-only field, the whole line opens the list.
    const bool onButton = isReadOnly() || event->position().x() >= width() - ArrowWidth();
    if (onArrow && onButton) return onArrow();
    if (!isClickedAtRest_) return RuledEdit::mousePressEvent(event);
    pressedAt_ = PlaceInIdle(event->position().x());
    setCursorPosition(pressedAt_);
  }
  void mouseMoveEvent(QMouseEvent* event) override {
    if (!isClickedAtRest_) return RuledEdit::mouseMoveEvent(event);
    setSelection(pressedAt_, PlaceInIdle(event->position().x()) - pressedAt_);
  }
  void mouseReleaseEvent(QMouseEvent* event) override {
    isClickedAtRest_ = false;
    if (!rule || event->button() != Qt::MiddleButton) return RuledEdit::mouseReleaseEvent(event);
    deselect();
    Paste(QApplication::clipboard()->text(QClipboard::Selection));
  }
  void dropEvent(QDropEvent* event) override {
    if (!rule) return RuledEdit::dropEvent(event);
    setCursorPosition(cursorPositionAt(event->position().toPoint()));
    Paste(event->mimeData()->text());
    event->acceptProposedAction();
  }
  void paintEvent(QPaintEvent* event) override {
    const bool isIdle = !hasFocus() && HasRoomForIdle();
    if (!isIdle) RuledEdit::paintEvent(event);
    QPainter painter(this);
    if (isIdle) {
      painter.fillRect(rect(), palette().brush(QPalette::Base));
      painter.setPen(palette().color(QPalette::Text));
      painter.drawText(Room(), IdleAlignment(), idle);
    }
    if (onArrow) {
      QStyleOption arrow;
      arrow.initFrom(this);
      arrow.rect = QRect(width() - ArrowWidth(), 0, ArrowWidth(), height()).adjusted(3, 2, -3, -2);
      style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &arrow, &painter, this);
    }
    if (!isFramed) return;
    DrawEdge(painter, rect(),
             hasFocus() ? palette().color(QPalette::Highlight) : EdgeColour(palette()));
  }

 private:
  QRect Room() const {
    const QMargins margins = textMargins();
    return rect().adjusted(margins.left() + kOwnMargin, 0, -margins.right() - kOwnMargin, 0);
  }
  int IdleAlignment() const {
    return static_cast<int>(alignment() & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter;
  }
  bool HasRoomForIdle() const {
    return !idle.isEmpty() && fontMetrics().horizontalAdvance(idle) <= Room().width();
  }
  // Returns the cursor position in the real text for a place in the idle text.
  int PlaceInIdle(double x) const {
    const QFontMetrics& font = fontMetrics();
    x -= font.boundingRect(Room(), IdleAlignment(), idle).left();
    int at = 0;
    const auto end = [&](int letters) { return font.horizontalAdvance(idle, letters); };
    while (at < idle.size() && 2 * x > end(at) + end(at + 1)) ++at;
    return idlePlaces[static_cast<size_t>(at)];
  }

  int ArrowWidth() const {
    constexpr int kLeast = 16;
    return std::max(kLeast, fontMetrics().height() * 3 / 4);
  }

  static constexpr int kOwnMargin = 2;  // QLineEdit's internal margin
  // The field got the focus by a click on the idle text. Until the button is released, the idle text stays
  // visible and positions refer to it.
  bool isClickedAtRest_ = false;
  int pressedAt_ = 0;
  bool isPartlyPale_ = false;
};

// Text layout with the line spacing of the text window.
class SpacedLines : public QPlainTextDocumentLayout {
 public:
  using QPlainTextDocumentLayout::QPlainTextDocumentLayout;
  int lineHeight = 0;  // 0: as high as the font

  QRectF blockBoundingRect(const QTextBlock& block) const override {
    QRectF place = QPlainTextDocumentLayout::blockBoundingRect(block);
    if (!lineHeight || !block.isValid() || !block.isVisible()) return place;
    const QTextLayout& text = *block.layout();
    for (int i = 0; i < text.lineCount(); ++i) {
      QTextLine line = text.lineAt(i);
      line.setPosition({line.x(), i * lineHeight + std::ceil((lineHeight - line.height()) / 2)});
    }
    place.setHeight(text.lineCount() * lineHeight);
    return place;
  }
};

class TextEdit : public RuledEdit<QPlainTextEdit>, public CellAligned {
 public:
  explicit TextEdit(QWidget* parent) : RuledEdit(parent) {
    auto* text = new QTextDocument(this);
    lines_ = new SpacedLines(text);
    text->setDocumentLayout(lines_);
    text->setDocumentMargin(0);
    text->setDefaultFont(font());
    setDocument(text);
  }

  bool isInCell = false;  // in a table cell, which draws the frame

  void SetLineHeight(int points) {
    if (std::exchange(lines_->lineHeight, points) != points) lines_->requestUpdate();
  }
  void Fit() override {
    constexpr int kInCell = 2;
    if (isInCell) {
      setGeometry(cells().adjusted(-1, -1, 1, 1));
      return setViewportMargins(kInCell, 0, 0, 0);
    }
    setGeometry(WithFrame());
    setViewportMargins(std::max(RoomBeside(false) - frameWidth(), 0), 0,
                       std::max(RoomBeside(true) - frameWidth(), 0), 0);
  }

 protected:
  // Moves mouse events to the middle of the line: between two lines, Qt finds neither of them.
  bool viewportEvent(QEvent* event) override {
    const auto type = event->type();
    const bool isMouse = type == QEvent::MouseButtonPress || type == QEvent::MouseMove ||
                         type == QEvent::MouseButtonRelease || type == QEvent::MouseButtonDblClick;
    if (!isMouse || !lines_->lineHeight) return RuledEdit::viewportEvent(event);
    const auto& mouse = static_cast<QMouseEvent&>(*event);
    const int height = lines_->lineHeight;
    QPointF at = mouse.position();
    at.setY(std::floor(at.y() / height) * height + height / 2);
    QMouseEvent inLine(type, at, mouse.scenePosition(), mouse.globalPosition(), mouse.button(),
                       mouse.buttons(), mouse.modifiers(), mouse.pointingDevice());
    const bool done = RuledEdit::viewportEvent(&inLine);
    event->setAccepted(inLine.isAccepted());
    return done;
  }
  void insertFromMimeData(const QMimeData* source) override {
    rule ? Paste(source->text()) : RuledEdit::insertFromMimeData(source);
  }
  bool event(QEvent* event) override {
    const bool done = RuledEdit::event(event);
    if (event->type() != QEvent::Paint || frameWidth() == 0) return done;
    QPainter painter(this);
    DrawEdge(painter, rect(),
             hasFocus() ? palette().color(QPalette::Highlight) : EdgeColour(palette()));
    return done;
  }

 private:
  SpacedLines* lines_;  // owned by the document
};

// A read-only field with a drop-down list. Screen readers read its text like that of a field, and can't
// change it.
class ChoiceAccess : public QAccessibleWidget, public QAccessibleTextInterface {
 public:
  explicit ChoiceAccess(LineEdit* line) : QAccessibleWidget(line, QAccessible::ComboBox) {}
  QString text(QAccessible::Text kind) const override {
    return kind == QAccessible::Value ? Choice() : QAccessibleWidget::text(kind);
  }
  void* interface_cast(QAccessible::InterfaceType type) override {
    return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this)
                                              : QAccessibleWidget::interface_cast(type);
  }

  QString text(int from, int to) const override { return Choice().mid(from, to - from); }
  int characterCount() const override { return static_cast<int>(Choice().size()); }
  int cursorPosition() const override { return 0; }
  int selectionCount() const override { return 0; }
  void selection(int, int* from, int* to) const override { *from = *to = 0; }
  QRect characterRect(int) const override { return rect(); }
  int offsetAtPoint(const QPoint&) const override { return 0; }
  QString attributes(int, int* from, int* to) const override {
    *from = 0, *to = characterCount();
    return {};
  }
  void setCursorPosition(int) override {}
  void addSelection(int, int) override {}
  void removeSelection(int) override {}
  void setSelection(int, int, int) override {}
  void scrollToSubstring(int, int) override {}

 private:
  QString Choice() const { return static_cast<const LineEdit*>(widget())->text(); }
};

QAccessibleInterface* LineEdit::NewAccess() {
  return onArrow && isReadOnly() ? new ChoiceAccess(this) : nullptr;
}

Qt::Alignment AlignmentOf(const FieldLook& look) {
  return look.align < 0 ? Qt::AlignLeft : look.align ? Qt::AlignRight : Qt::AlignHCenter;
}

class QtField : public QtControl<FieldView, QWidget> {
 public:
  QtField(EventQueue& queue, QWidget* parent, Box place)
      : QtControl(queue, Edits), lines_(queue, id_, EditsLines) {
    line_ = new LineEdit(parent);
    Show(line_, place);
    Listen(*line_);
  }

  void Place(Box place) override {  // the frame lies outside the characters
    place_ = place;
    CellAligned& field = line_ ? static_cast<CellAligned&>(*line_) : *several_;
    field.StandOn(ToQt(place));
    if (several_) ShowBar();
  }
  void SetLook(const FieldLook& look) override {
    if (look.severalLines != (several_ != nullptr)) Exchange(look.severalLines);
    if (several_) {
      lines_.usesKey = look.inCell ? EditsCell : EditsLines;
      several_->isInCell = look.inCell;
      several_->SetLineHeight(look.lineHeight);
      several_->setBackgroundRole(QPalette::Base);
      several_->setAutoFillBackground(true);
      several_->setReadOnly(look.readOnly);
      hasBar_ = look.hasBar;
      ShowBar();
      several_->setFrameShape(look.framed ? QFrame::StyledPanel : QFrame::NoFrame);
      several_->Fit();
      several_->setLineWrapMode(look.wraps ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
      several_->setHorizontalScrollBarPolicy(look.wraps ? Qt::ScrollBarAlwaysOff
                                                        : Qt::ScrollBarAsNeeded);
      several_->setPlaceholderText(ToQt(look.hint));
      QTextOption lines = several_->document()->defaultTextOption();
      lines.setAlignment(AlignmentOf(look));
      several_->document()->setDefaultTextOption(lines);
      return;
    }
    std::function<void()> drop;
    if (look.arrow) drop = [this] { Note({.kind = Event::kArrow}); };
    line_->isInCell = look.inCell;
    line_->SetArrow(drop);
    line_->setReadOnly(look.readOnly);
    line_->isFramed = look.framed && !look.inCell;
    line_->setEchoMode(look.secret ? QLineEdit::Password : QLineEdit::Normal);
    line_->setAlignment(AlignmentOf(look));
    line_->setPlaceholderText(ToQt(look.hint));
    // A list chooses the text, so the program gets all keys.
    events_.usesKey = look.arrow && look.readOnly ? [](const QKeyEvent&) { return false; } : Edits;
  }
  void SetRule(const TypingRule* rule) override {
    rule_ = rule;
    if (several_) several_->rule = rule;
    if (line_) line_->rule = rule;
  }
  FieldText Text() const override { return several_ ? Read(*several_) : Read(*line_); }
  void SetIdleText(std::string_view text, const std::vector<int>& places) override {
    if (!line_) return;
    line_->idle = ToQt(text);
    line_->idlePlaces = places;
    line_->update();
  }
  void SetText(const FieldText& text) override {
    constexpr int kUsual = 32767;  // QLineEdit cuts longer texts by default
    if (line_ && text.text.size() > kUsual) line_->setMaxLength(INT_MAX);
    isSetting_ = true;
    several_ ? Write(*several_, text) : Write(*line_, text);
    if (line_) line_->ShowTypedEnd();
    isSetting_ = false;
  }
  void ChangeText(const FieldText& text) override {
    isSetting_ = true;
    several_ ? vlt::ui::qt::Change(*several_, text) : vlt::ui::qt::Change(*line_, text);
    if (line_) line_->ShowTypedEnd();
    isSetting_ = false;
  }

 private:
  // In a field that is too narrow for a scroll bar, the text would fit without the bar and need it again, in
  // an endless loop.
  void ShowBar() {
    const bool fits = several_->width() > 2 * several_->verticalScrollBar()->sizeHint().width();
    several_->setVerticalScrollBarPolicy(hasBar_ && fits ? Qt::ScrollBarAsNeeded
                                                         : Qt::ScrollBarAlwaysOff);
  }

  template <typename Edit>
  void Listen(Edit& edit) {
    edit.onEdited = [this] {
      if (isSetting_) return;
      if (line_) line_->ShowTypedEnd();
      Note({.kind = Event::kEdited});
    };
    QObject::connect(&edit, &Edit::textChanged, edit.onEdited);
  }

  // Replaces the widget: one line and several lines are different classes.
  void Exchange(bool severalLines) {
    QWidget* old = widget_;
    const FieldText text = Text();
    line_ = nullptr;
    several_ = nullptr;
    QWidget* next;
    if (severalLines) {
      next = several_ = new TextEdit(old->parentWidget());
      several_->setTabChangesFocus(true);
      Listen(*several_);
    } else {
      next = line_ = new LineEdit(old->parentWidget());
      Listen(*line_);
    }
    next->setFont(old->font());
    next->setPalette(old->palette());
    const bool shown = !old->isHidden();
    delete old;
    Show(next, place_);
    if (severalLines) {
      several_->viewport()->installEventFilter(&events_);
      next->removeEventFilter(&events_);
      next->installEventFilter(&lines_);
    }
    next->setVisible(shown);
    SetRule(rule_);
    SetText(text);
  }

  ControlEvents lines_;
  LineEdit* line_ = nullptr;
  TextEdit* several_ = nullptr;
  const TypingRule* rule_ = nullptr;
  Box place_;
  bool isSetting_ = false, hasBar_ = true;
};

}  // namespace

std::unique_ptr<FieldView> QtMaker::NewField(Box place) {
  return std::make_unique<QtField>(queue_, parent_, place);
}

}  // namespace vlt::ui::qt
