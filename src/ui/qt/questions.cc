#include "ui/qt/questions.h"

#include <QElapsedTimer>
#include <QFileDialog>
#include <QFontDialog>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QTreeView>
#include <QWindow>
#include <algorithm>

#include "ui/qt/fonts.h"
#include "ui/qt/keyboard.h"
#include "ui/qt/text.h"
#include "ui/qt/widgets/widget_maker.h"

namespace vlt::ui::qt {

// Qt breaks lines at blanks alone, and cuts what is then wider than its widest box. Lines of a program and paths go on
// below, behind a sign where there is one.
static QString WithoutWideWords(const QMessageBox& box, const QString& text) {
  constexpr int kWidestBox = 1000, kSmallScreen = 1024, kBesideOfBox = 480, kBesideOfText = 120;
  const int screen = box.screen()->availableGeometry().width();
  const int widest = screen <= kSmallScreen ? screen : std::min(screen - kBesideOfBox, kWidestBox);
  const QFontMetrics letters = box.fontMetrics();
  QString broken, word;
  for (const QChar letter : text) {
    if (letter.isSpace()) {
      broken += word + letter;
      word.clear();
      continue;
    }
    word += letter;
    if (letters.horizontalAdvance(word) <= widest - kBesideOfText) continue;
    qsizetype end = word.size() - 1;
    while (end > word.size() / 2 && word[end - 1].isLetterOrNumber()) --end;
    if (end <= word.size() / 2) end = word.size() - 1;
    broken += word.left(end) + '\n';
    word.remove(0, end);
  }
  return broken + word;
}

// Of a long text the box shows the beginning, else its buttons are beyond the display. The rest is a click away.
static void SetText(QMessageBox& box, const QString& text) {
  constexpr int kMostLines = 30, kMostLetters = 2000;
  const QString begin = text.section('\n', 0, kMostLines - 1).left(kMostLetters);
  const bool isWhole = begin.size() == text.size();
  box.setText(WithoutWideWords(box, isWhole ? text : begin + " ..."));
  if (!isWhole) box.setDetailedText(text);
}

// Qt shows for a tenth of a second which button a letter has pressed, and takes further keys meanwhile.
class PromptBox : public QMessageBox {
 public:
  using QMessageBox::QMessageBox;

 protected:
  void keyPressEvent(QKeyEvent* event) override {
    for (QAbstractButton* button : buttons()) {
      const QKeySequence letter = QKeySequence::mnemonic(button->text());
      if (!letter.isEmpty() && letter[0].key() == event->key()) return button->click();
    }
    QMessageBox::keyPressEvent(event);
  }
};

// Keeps keys away from a dialog while somebody types on who has not seen it yet.
class KeysAfterQuiet : public QObject {
 public:
  explicit KeysAfterQuiet(QDialog* dialog) : QObject(dialog), dialog_(*dialog) {
    quiet_.start();
    qApp->installEventFilter(this);
  }
  bool eventFilter(QObject* object, QEvent* event) override {
    const QEvent::Type type = event->type();
    const bool isPress = type == QEvent::KeyPress || type == QEvent::ShortcutOverride;
    if (!isPress && type != QEvent::KeyRelease && type != QEvent::Shortcut) return false;
    if (object != dialog_.windowHandle() && !IsInside(object)) return false;
    isOver_ |= quiet_.hasExpired(kQuietBeforeRights);
    if (isOver_) return false;
    if (isPress) quiet_.restart();
    return true;
  }

 private:
  bool IsInside(const QObject* object) const {
    while (object && object != &dialog_) object = object->parent();
    return object != nullptr;
  }

  QDialog& dialog_;
  QElapsedTimer quiet_;
  bool isOver_ = false;
};

static QDialog* MakeDialog(const Question& question, QWidget* owner) {
  static constexpr QMessageBox::Icon kIcons[] = {QMessageBox::NoIcon, QMessageBox::Information,
                                                 QMessageBox::Warning, QMessageBox::Critical,
                                                 QMessageBox::Question};
  const QString title =
      question.title.empty() && owner ? owner->window()->windowTitle() : ToQt(question.title);
  auto* box = new PromptBox(kIcons[question.icon], title, {}, QMessageBox::NoButton, owner);
  if (question.onTop) box->setWindowFlag(Qt::WindowStaysOnTopHint);
  box->setTextFormat(Qt::PlainText);
  box->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
  int number = 0;
  for (const std::string& caption : question.buttons) {
    QPushButton* button = box->addButton(ToQt(caption), QMessageBox::ActionRole);
    if (++number == question.preferred) box->setDefaultButton(button);
    if (number == question.atEscape) box->setEscapeButton(button);
  }
  SetText(*box, ToQt(question.text));  // which may add a button of its own, behind the others
  return box;
}

// Whether a name is there is up to whoever asks: Qt would say so in a box that stops everything else.
class FileChooser : public QFileDialog {
 public:
  using QFileDialog::QFileDialog;
  void accept() override {
    const QStringList chosen = selectedFiles();
    const bool isThere =
        std::ranges::all_of(chosen, [](auto& name) { return QFile::exists(name); });
    isThere ? QFileDialog::accept() : QDialog::accept();
  }
};

static QDialog* MakeDialog(const FileQuestion& question, QWidget* owner) {
  auto* dialog = new FileChooser(owner, ToQt(question.title), PathToQt(question.folder));
  if (question.kind == FileQuestion::kSave) dialog->setAcceptMode(QFileDialog::AcceptSave);
  dialog->setOption(QFileDialog::DontConfirmOverwrite);  // that would stop everything else
  dialog->setFileMode(question.kind == FileQuestion::kFolder        ? QFileDialog::Directory
                      : question.kind == FileQuestion::kOpenSeveral ? QFileDialog::ExistingFiles
                                                                    : QFileDialog::AnyFile);
  QStringList filters;
  for (const std::string& filter : question.filters) filters << ToQt(filter);
  dialog->setOption(QFileDialog::HideNameFilterDetails);  // programs say in words what they offer
  if (!filters.isEmpty()) dialog->setNameFilters(filters);
  dialog->setDefaultSuffix(ToQt(question.extension));
  if (!question.name.empty()) dialog->selectFile(PathToQt(question.name));
  // Sizes and dates are read whole, and names get the rest, for which the kinds of files make room: their endings tell
  // as much. The desktop's own dialog has no such list.
  if (auto* files = dialog->findChild<QTreeView*>("treeView")) {
    files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    files->setColumnHidden(2, true);
  }
  return dialog;
}

static QDialog* MakeDialog(const FontQuestion& question, QWidget* owner) {
  auto* dialog = new QFontDialog(owner);
  dialog->setOption(QFontDialog::MonospacedFonts);
  dialog->setCurrentFont(ToQt(question.font));  // behind the option, which is forgotten otherwise
  return dialog;
}

static QDialog* MakeDialog(const PrinterQuestion& question, QWidget* owner) {
  WidgetMaker* maker = LoadWidgetMaker();
  return maker ? maker->MakePrinterDialog(ToQt(question.settings), owner) : nullptr;
}

// What was chosen: lines of names, or a font as "face,height".
static std::string Chosen(QDialog* dialog) {
  if (auto* files = qobject_cast<QFileDialog*>(dialog)) {
    std::string names;
    for (const QString& name : files->selectedFiles())
      names.append(names.empty() ? "" : "\n").append(PathFromQt(name));
    return names;
  }
  if (dialog->inherits("QPrintDialog")) return FromQt(LoadWidgetMaker()->ChosenIn(*dialog));
  if (auto* fonts = qobject_cast<QFontDialog*>(dialog)) {
    Font font = FromQt(fonts->selectedFont());
    return font.face + ",-" + std::to_string(static_cast<int>(font.height)) +
           (font.bold || font.italic ? "," : "") + (font.bold ? "B" : "") +
           (font.italic ? "I" : "");
  }
  return {};
}

Questions::~Questions() {
  while (!open_.empty()) Close(open_.begin()->first);
}

Id Questions::Ask(const AnyQuestion& question, QWidget* owner) {
  const Id id = notes_.NewId();
  const auto* message = std::get_if<Question>(&question);
  const auto* files = std::get_if<FileQuestion>(&question);
  const int atEscape = message ? message->atEscape : 0;
  const bool givesRights = (message && message->givesRights) || (files && files->givesRights);
  QDialog* dialog = std::visit([&](const auto& q) { return MakeDialog(q, owner); }, question);
  if (!dialog) return Answer(id, atEscape, {}), id;
  if (givesRights) new KeysAfterQuiet(dialog);
  open_[id] = dialog;
  dialog->setProperty(kViewId, id);
  QObject::connect(dialog, &QDialog::finished, [=, this](int result) {
    keyboard_.Answered(*dialog);
    if (auto* box = qobject_cast<QMessageBox*>(dialog)) {
      int code = static_cast<int>(box->buttons().indexOf(box->clickedButton())) + 1;
      return Answer(id, code > 0 ? code : atEscape, {});
    }
    Answer(id, result == QDialog::Accepted, result == QDialog::Accepted ? Chosen(dialog) : "");
  });
  // It goes with the window over which it stands.
  QObject::connect(dialog, &QObject::destroyed, [=, this] { Answer(id, atEscape, {}); });
  keyboard_.Ask(*dialog, !givesRights);
  return id;
}

void Questions::Answer(Id dialog, int code, std::string text) {
  notes_.Add({.kind = Event::kAnswered, .source = dialog, .code = code, .text = std::move(text)});
}

bool Questions::Close(Id dialog) {
  auto found = open_.find(dialog);
  if (found == open_.end()) return false;
  if (QDialog* closed = found->second) {
    keyboard_.Answered(*closed);
    closed->disconnect();
    Keyboard::Linger(*closed);
  }
  open_.erase(found);
  return true;
}

}  // namespace vlt::ui::qt
