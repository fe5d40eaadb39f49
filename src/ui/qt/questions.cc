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

// Breaks long words, such as paths and program lines, after a punctuation character if possible. Qt breaks
// lines only at spaces, and cuts lines that are wider than its widest message box.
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

// Displays only the beginning of a long text. Otherwise the buttons would be off the screen. The details
// button shows the whole text.
static void SetText(QMessageBox& box, const QString& text) {
  constexpr int kMostLines = 30, kMostLetters = 2000;
  const QString begin = text.section('\n', 0, kMostLines - 1).left(kMostLetters);
  const bool isWhole = begin.size() == text.size();
  box.setText(WithoutWideWords(box, isWhole ? text : begin + " ..."));
  if (!isWhole) box.setDetailedText(text);
}

// Clicks the button for an access key at once. Qt would show the pressed button for a tenth of a second and
// accept further keys in the meantime.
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

// Withholds keys from a dialog until the user has stopped typing, because they may not have seen it yet.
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
  SetText(*box, ToQt(question.text));  // may add a details button, after the others
  return box;
}

// Accepts names of files that don't exist. The caller checks them: Qt would show a message box that blocks
// everything else.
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
  // The confirmation would block everything else.
  dialog->setOption(QFileDialog::DontConfirmOverwrite);
  dialog->setFileMode(question.kind == FileQuestion::kFolder        ? QFileDialog::Directory
                      : question.kind == FileQuestion::kOpenSeveral ? QFileDialog::ExistingFiles
                                                                    : QFileDialog::AnyFile);
  QStringList filters;
  for (const std::string& filter : question.filters) filters << ToQt(filter);
  dialog->setOption(QFileDialog::HideNameFilterDetails);  // the program's descriptions are enough
  if (!filters.isEmpty()) dialog->setNameFilters(filters);
  dialog->setDefaultSuffix(ToQt(question.extension));
  if (!question.name.empty()) dialog->selectFile(PathToQt(question.name));
  // The columns for size and date are as wide as their contents, and the name gets the rest. The column for
  // the file type is hidden, since the extension shows it. The desktop's own dialog has no such list.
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
  dialog->setCurrentFont(ToQt(question.font));  // after setOption, which would reset the font
  return dialog;
}

static QDialog* MakeDialog(const PrinterQuestion& question, QWidget* owner) {
  WidgetMaker* maker = LoadWidgetMaker();
  return maker ? maker->MakePrinterDialog(ToQt(question.settings), owner) : nullptr;
}

// Returns the result of the dialog: file names, one per line, or a font as "face,height".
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
  const Id id = queue_.NewId();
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
  // The dialog is destroyed with the window that owns it.
  QObject::connect(dialog, &QObject::destroyed, [=, this] { Answer(id, atEscape, {}); });
  keyboard_.Ask(*dialog, !givesRights);
  return id;
}

void Questions::Answer(Id dialog, int code, std::string text) {
  queue_.Add({.kind = Event::kAnswered, .source = dialog, .code = code, .text = std::move(text)});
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
