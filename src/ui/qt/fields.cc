// Fields in which people type: one line or several, as far as a rule lets them.
#include <QAction>
#include <QApplication>
#include <QClipboard>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPlainTextEdit>
#include <QStyleOption>

#include "ui/qt/controls.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

// Keys with which people edit; all others are the program's.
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

// The text with its marked part, for either kind of widget.
FieldText Read(const QLineEdit& edit) {
  const int from = edit.hasSelectedText() ? edit.selectionStart() : edit.cursorPosition();
  return {FromQt(edit.text()), from, from + static_cast<int>(edit.selectedText().size())};
}
FieldText Read(const QPlainTextEdit& edit) {
  const QTextCursor cursor = edit.textCursor();
  return {FromQt(edit.toPlainText()), cursor.selectionStart(), cursor.selectionEnd()};
}
void Write(QLineEdit& edit, const FieldText& text) {
  if (FromQt(edit.text()) != text.text) edit.setText(ToQt(text.text));
  edit.setSelection(text.from, text.to - text.from);
  if (text.from == text.to) edit.setCursorPosition(text.to);
}
void Write(QPlainTextEdit& edit, const FieldText& text) {
  if (FromQt(edit.toPlainText()) != text.text) edit.setPlainText(ToQt(text.text));
  QTextCursor cursor = edit.textCursor();
  cursor.setPosition(text.from);
  cursor.setPosition(text.to, QTextCursor::KeepAnchor);
  edit.setTextCursor(cursor);
}

// Typed and pasted text goes through the rule, whichever way it comes.
template <typename Edit>
class RuledEdit : public Edit {
 public:
  using Edit::Edit;
  const TypingRule* rule = nullptr;

 protected:
  bool focusNextPrevChild(bool) override { return false; }

  void keyPressEvent(QKeyEvent* event) override {
    const bool control = event->modifiers() & Qt::ControlModifier;
    if (rule && control && event->key() == Qt::Key_V) {
      Take(QApplication::clipboard()->text());
    } else if (rule && !control && !event->text().isEmpty() && event->text()[0].isPrint()) {
      Take(event->text());
    } else {
      Edit::keyPressEvent(event);
    }
  }
  void inputMethodEvent(QInputMethodEvent* event) override {
    if (!rule || event->commitString().isEmpty()) return Edit::inputMethodEvent(event);
    Take(event->commitString());
  }

 private:
  void Take(const QString& typed) {
    FieldText text = Read(*this);
    bool lost = false;
    const bool fits = !this->isReadOnly() && rule->Type(text, FromQt(typed, &lost)) && !lost;
    if (fits) {
      Write(*this, text);
    } else {
      QApplication::beep();
    }
  }
};

// One line as high as a character of the terminal. The desktop's own frame would leave the letters no
// room, so this one is a line around them, shared by fields below one another.
class LineEdit : public RuledEdit<QLineEdit> {
 public:
  explicit LineEdit(QWidget* parent) : RuledEdit(parent) { setFrame(false); }
  bool isFramed = true;

 protected:
  void paintEvent(QPaintEvent* event) override {
    RuledEdit::paintEvent(event);
    if (!isFramed) return;
    QPainter painter(this);
    painter.setPen(palette().color(hasFocus() ? QPalette::Highlight : QPalette::Mid));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
  }
};
using TextEdit = RuledEdit<QPlainTextEdit>;

class QtField : public QtControl<FieldView, QWidget> {
 public:
  QtField(Notes& notes, QWidget* parent, Box place)
      : QtControl(notes, Edits), lines_(notes, id_, EditsLines) {
    line_ = new LineEdit(parent);
    Show(line_, place);
    line_->setTextMargins(0, 0, 0, 0);
    Listen(*line_);
  }

  void Place(Box place) override {  // the frame lies outside the characters
    QtControl::Place({place.x - 1, place.y - 1, place.width + 2, place.height + 2});
  }
  void SetLook(const FieldLook& look) override {
    if (look.severalLines != (several_ != nullptr)) Exchange(look.severalLines);
    if (several_) {
      several_->setReadOnly(look.readOnly);
      several_->setFrameShape(look.framed ? QFrame::StyledPanel : QFrame::NoFrame);
      several_->setLineWrapMode(look.wraps ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
      several_->setPlaceholderText(ToQt(look.hint));
      return;
    }
    line_->setReadOnly(look.readOnly);
    line_->isFramed = look.framed;
    line_->setEchoMode(look.secret ? QLineEdit::Password : QLineEdit::Normal);
    line_->setAlignment(look.align < 0 ? Qt::AlignLeft
                        : look.align   ? Qt::AlignRight
                                       : Qt::AlignHCenter);
    line_->setPlaceholderText(ToQt(look.hint));
    for (QAction* action : line_->actions()) delete action;
    if (!look.arrow) return;
    QAction* drop = line_->addAction(Arrow(), QLineEdit::TrailingPosition);
    QObject::connect(drop, &QAction::triggered, [this] { Note({.kind = Event::kArrow}); });
  }
  void SetRule(const TypingRule* rule) override {
    rule_ = rule;
    if (several_) several_->rule = rule;
    if (line_) line_->rule = rule;
  }
  FieldText Text() const override { return several_ ? Read(*several_) : Read(*line_); }
  void SetText(const FieldText& text) override {
    isSetting_ = true;
    several_ ? Write(*several_, text) : Write(*line_, text);
    isSetting_ = false;
  }

 private:
  template <typename Edit>
  void Listen(Edit& edit) {
    QObject::connect(&edit, &Edit::textChanged, [this] {
      if (!isSetting_) Note({.kind = Event::kEdited});
    });
  }

  QIcon Arrow() const {
    QPixmap picture(16, 16);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    QStyleOption option;
    option.initFrom(line_);
    option.rect = picture.rect();
    line_->style()->drawPrimitive(QStyle::PE_IndicatorArrowDown, &option, &painter, line_);
    return picture;
  }

  // One line and several are different widgets.
  void Exchange(bool severalLines) {
    QWidget* old = widget_;
    const QRect place = old->geometry().adjusted(1, 1, -1, -1);
    const FieldText text = Text();
    line_ = nullptr;
    several_ = nullptr;
    QWidget* next;
    if (severalLines) {
      next = several_ = new TextEdit(old->parentWidget());
      several_->document()->setDocumentMargin(0);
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
    Show(next, {place.x(), place.y(), place.width(), place.height()});
    if (severalLines) {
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
  bool isSetting_ = false;
};

}  // namespace

std::unique_ptr<FieldView> QtMaker::NewField(Box place) {
  return std::make_unique<QtField>(notes_, parent_, place);
}

}  // namespace vlt::ui::qt
