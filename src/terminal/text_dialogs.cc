/*
 * Draws modal popups on the text terminal, each with a loop of its own: draw, read one key, act on
 * it, until an answer is returned. Ask, AskPrinter and AskFile each create an Opened before the
 * Popup and take their input from ReadKey, which turns ring bytes into a Key. Control events that
 * arrive meanwhile gather in reported_ and go back to the ring when the Opened is destroyed.
 * Questions that grant rights call AwaitQuiet between the first drawing and the first key that
 * counts.
 */
#include "terminal/text_dialogs.h"

#include <algorithm>
#include <utility>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "terminal/file_dialog.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/popup.h"
#include "terminal/print_dialog.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

// Words share a line while they fit with one space between them: at width 10, words of 4 and 6
// characters need 11 and become two lines. Empty text gives one empty line. The width must be
// above zero, or the loop that cuts long words would never end.
std::vector<std::string> Wrapped(std::string_view text, size_t width) {
  std::vector<std::string> lines(1);
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(" \n"), text.size());
    std::string_view word = text.substr(0, end);
    if (!lines.back().empty() && lines.back().size() + 1 + word.size() > width)
      lines.emplace_back();
    if (!lines.back().empty()) lines.back() += ' ';
    for (; word.size() > width; word.remove_prefix(width)) {
      lines.back() += word.substr(0, width);
      lines.emplace_back();
    }
    lines.back() += word;
    if (end < text.size() && text[end] == '\n') lines.emplace_back();
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

}  // namespace

// An ordinary byte stands for itself; a zero byte introduces a sequence with a kind and a code.
// Code -1 marks input that matches no key, so that it is not mistaken for 0, at which the dialogs
// close.
TextDialogs::Key TextDialogs::ReadKey(int milliseconds) {
  const bool before = std::exchange(isWaiting, true);  // a method for an event may ask too
  // The wait is rounded up to units of 10 ms, so that 1 ms becomes 1 unit instead of 0, and 25 ms
  // becomes 3.
  const std::optional<uint8_t> first =
      terminal_.ReadKey(milliseconds < 0 ? -1 : (milliseconds + 9) / 10);
  isWaiting = before;
  if (!first) return {};
  if (*first != 0)
    return {*first, *first >= ' ', false, *first >= ' ' ? *first : 0, {static_cast<char>(*first)}};
  const uint8_t kind = terminal_.ReadKey().value_or(0), code = terminal_.ReadKey().value_or(0);
  // This kind has a fourth byte, which must be read here, or it would be taken for the next key.
  // The whole sequence is saved for the program, and the dialog sees only code -1.
  if (kind == 0x80) {
    const uint8_t last = terminal_.ReadKey().value_or(0);
    reported_ += {'\0', static_cast<char>(kind), static_cast<char>(code), static_cast<char>(last)};
  }
  const std::string bytes = {'\0', static_cast<char>(kind), static_cast<char>(code)};
  if (kind == kAltKey) return {.code = -1, .letter = code, .bytes = bytes};
  const bool isClick = kind == 0xFF && (code & (kLeftButton | kReleased)) == kLeftButton;
  return isClick        ? Key{kClick}
         : kind >= 0x80 ? Key{-1}
                        : Key{kSpecial + code, false, (kind & kShift) != 0, 0, bytes};
}

bool TextDialogs::Key::IsTypedOn() const {
  return !bytes.empty() && code != kEnter && code != kEscapeKey && code != kInterrupt;
}

bool TextDialogs::AwaitQuiet() {
  // Each key read, Enter and Escape included, starts the full wait again, so that somebody still
  // typing does not answer the question by accident.
  int key;
  do key = ReadKey(ui::kQuietBeforeRights).code;
  while (key != 0 && key != kInterrupt);
  return key == 0;
}

TextDialogs::Opened::Opened(TextDialogs& d) : dialogs(d) {
  d.terminal_.ring().PassOverRest();
  if (const auto& addition = d.terminal_.addition()) d.reported_ += addition->TakeWaitingKey();
}

TextDialogs::Opened::~Opened() {
  // The exchange empties reported_, so that the next dialog does not put the same bytes back a
  // second time.
  dialogs.terminal_.ring().PutBack(std::exchange(dialogs.reported_, {}));
}

// --- Boxes ---

namespace {

// The text of a message box. If it is longer than the screen, arrow keys scroll it.
class BoxText {
 public:
  // Keeps references, so the lines and the popup must outlive it. Of the four rows taken off, one
  // is above the text and three are below it: the hint, the buttons and the edge.
  BoxText(const std::vector<std::string>& lines, Popup& popup)
      : lines_(lines), popup_(popup), rows_(std::max(popup.height() - 4, 1)) {}

  void Show() const {
    const int count = std::min(rows_, static_cast<int>(lines_.size()));
    for (int row = 0; row < count; ++row)
      popup_.WriteLine(row + 1, "  " + lines_[static_cast<size_t>(top_ + row)]);
    if (Beyond() > 0) popup_.Write(2, rows_ + 1, "Up, Down: more", Popup::kPale);
  }
  void Take(int key) {
    const int by = key == kSpecial + kKeyUp         ? -1
                   : key == kSpecial + kKeyDown     ? 1
                   : key == kSpecial + kKeyPageUp   ? -rows_
                   : key == kSpecial + kKeyPageDown ? rows_
                                                    : 0;
    // Other keys move by 0, so Ask may pass on whatever it reads. With 30 lines and 20 rows, top_
    // stays within 0 to 10, which keeps the index in Show valid.
    top_ = std::clamp(top_ + by, 0, Beyond());
  }

 private:
  int Beyond() const { return std::max(static_cast<int>(lines_.size()) - rows_, 0); }

  const std::vector<std::string>& lines_;
  Popup& popup_;
  const int rows_;
  int top_ = 0;
};

// The buttons below the text, side by side.
class ButtonRow {
 public:
  ButtonRow(const std::vector<std::string>& texts, int preferred) {
    for (const std::string& text : texts) {
      captions_.emplace_back(text);
      width_ += captions_.back().width() + kAround + kApart;
    }
    at_ = std::clamp(preferred, 1, Count()) - 1;
  }

  int width() const { return width_; }
  int marked() const { return at_ + 1; }  // from 1, like answers
  // Count() is added because % keeps the sign of a negative number: with three buttons, a step
  // left from the first gives (0 + 3 - 1) % 3 = 2, the last.
  void Move(int by) { at_ = (at_ + Count() + by) % Count(); }

  void Show(Popup& popup) const {
    int column = (popup.width() - width_) / 2;
    for (int i = 0; i < Count(); ++i) {
      const Caption& caption = captions_[static_cast<size_t>(i)];
      popup.Write(column, popup.height() - 2, "[ " + caption.shown + " ]",
                  i == at_ ? Popup::kMarked : Popup::kPlain,
                  caption.letter < 0 ? -1 : caption.letter + 2);
      column += caption.width() + kAround + kApart;
    }
  }

  // Returns the button for a click; 0: none.
  int At(const Popup& popup, Point place) const {
    // Must follow the same layout as Show. In a popup 40 wide, captions of 2 and 6 columns make a
    // row of 18 from column 11: the first button covers 11 to 16, the second 19 to 28, and a click
    // in the gap gives 0.
    int left = (popup.width() - width_) / 2;
    for (int i = 0; i < Count() && place.y == popup.height() - 2; ++i) {
      const int right = left + captions_[static_cast<size_t>(i)].width() + kAround;
      if (place.x >= left && place.x < right) return i + 1;
      left = right + kApart;
    }
    return 0;
  }
  int Meant(int letter) const {
    const char capital = MapByte(static_cast<char>(letter), kUpperCase);
    const auto found = std::ranges::find_if(captions_, [&](const Caption& caption) {
      return caption.letter < 0 ? capital == MapByte(caption.shown[0], kUpperCase)
                                : caption.IsMeant(letter);
    });
    return found == captions_.end() ? 0 : static_cast<int>(found - captions_.begin()) + 1;
  }

 private:
  static constexpr int kAround = 4, kApart = 2;  // columns
  int Count() const { return static_cast<int>(captions_.size()); }

  std::vector<Caption> captions_;
  // Starts below zero to cancel the gap added after the last button: captions of 2 and 6 columns
  // give -2 + 8 + 12 = 18.
  int width_ = -kApart;
  int at_ = 0;
};

}  // namespace

Dialogs::Answer TextDialogs::Ask(const ui::Question& question, int milliseconds) {
  const Opened opened{*this};
  const Screen& screen = terminal_.screen();
  ButtonRow buttons(question.buttons, question.preferred);
  const int columns = terminal_.ColumnsInView(screen.columns());
  // With 80 columns the text wraps at 68, and a full line makes the popup 72 wide, borders and
  // margins included. Below 22 columns the minimum of 10 applies.
  const auto lines = Wrapped(question.text, static_cast<size_t>(std::max(columns - 12, 10)));
  int width = std::max(buttons.width(), static_cast<int>(question.title.size()) + 2);
  for (const std::string& line : lines) width = std::max(width, static_cast<int>(line.size()));
  width += 4;
  const int height = static_cast<int>(lines.size()) + 4;
  Popup popup(terminal_.screen(),
              {(screen.columns() - width) / 2, (screen.lines() - height) / 2, width, height},
              question.title);
  BoxText text(lines, popup);
  // Set once, while each round waits only for the time left; otherwise every key or event would
  // prolong the timeout.
  const int64_t end = Ticks() + milliseconds;
  for (bool isNew = question.givesRights;;) {
    text.Show();
    buttons.Show(popup);
    // The box is drawn before the pause, so that the user can read it while earlier keys are
    // discarded.
    if (std::exchange(isNew, false) && !AwaitQuiet()) return {question.atEscape};
    const int left = milliseconds < 0 ? -1 : static_cast<int>(std::max<int64_t>(end - Ticks(), 0));
    const Key key = ReadKey(left);
    if (key.code == 0) return {question.atEscape, milliseconds >= 0 && Ticks() >= end};
    if (key.code == kEscapeKey || key.code == kInterrupt) return {question.atEscape};
    // A zero letter turns off the space bar and the access letters, so rights are granted only by
    // Enter or a click on a button.
    const int letter = question.givesRights ? 0 : key.letter;
    if (key.code == kEnter || letter == ' ') return {buttons.marked()};
    const int meant = key.code == kClick ? buttons.At(popup, popup.PlaceOf(terminal_.mouse()))
                      : letter           ? buttons.Meant(letter)
                                         : 0;
    if (meant) return {meant};
    text.Take(key.code);
    const bool isBack =
        key.code == kSpecial + kKeyLeft || (key.code == kSpecial + kKeyTab && key.shift);
    if (isBack) buttons.Move(-1);
    if (key.code == kSpecial + kKeyRight || key.code == kKeyTab) buttons.Move(1);
  }
}

// --- Printers ---

std::string TextDialogs::AskPrinter(const ui::PrinterQuestion& question) {
  const Opened opened{*this};
  constexpr int kLabels = 15;
  constexpr std::string_view kHint = "Enter prints, Esc cancels";
  Screen& screen = terminal_.screen();
  PrintDialog dialog(question.printers, question.settings);
  // Read once, and it sizes the popup too: the lines in rows 1 to count, an empty row, the hint,
  // and the edge. PrintDialog must therefore keep its number of lines while the loop runs.
  const int count = static_cast<int>(dialog.lines().size());
  const int width = std::min(52, terminal_.ColumnsInView(screen.columns()) - 4), height = count + 4;
  Popup popup(screen,
              {(screen.columns() - width) / 2, (screen.lines() - height) / 2, width, height},
              question.title);
  for (;;) {
    for (int i = 0; i < count; ++i) {
      const PrintDialog::Line& line = dialog.lines()[static_cast<size_t>(i)];
      const bool isMarked = static_cast<size_t>(i) == dialog.at;
      std::string value = PrintDialog::Shown(line);
      if (isMarked) value = line.choices.empty() ? value + "_" : "< " + value + " >";
      popup.Write(1, i + 1, line.label);
      // The padding overwrites what a longer value left there in the round before. At width 52 a
      // value gets 36 columns and ends just before the edge.
      popup.Write(kLabels, i + 1,
                  PadRight(" " + value, static_cast<size_t>(popup.width() - kLabels - 1)),
                  isMarked ? Popup::kMarked : Popup::kPlain);
    }
    popup.Write(1, count + 2, kHint, Popup::kPale);
    const Key key = ReadKey(-1);
    switch (key.code) {
      case 0:
      case kEscapeKey:
      case kInterrupt:
        return "";
      case kEnter:
        return dialog.Settings();
      case kSpecial + kKeyUp:
        dialog.Go(-1);
        break;
      case kSpecial + kKeyDown:
      case kKeyTab:
        dialog.Go(1);
        break;
      case kSpecial + kKeyLeft:
        dialog.Change(-1);
        break;
      case kSpecial + kKeyRight:
        dialog.Change(1);
        break;
      case kBack:
        dialog.TakeBack();
        break;
      default:
        if (key.isCharacter) dialog.Type(static_cast<char>(key.code));
    }
  }
}

// --- Files ---

namespace {

// Returns the name for display: characters outside the encoding become single characters.
std::string Shown(std::string_view name) {
  return FromUtf8(NameToNative(name));
}

// The hint is written over the right end of the folder's row. Rows past the last entry are written
// blank, so that names from a longer list do not remain.
void ShowFiles(const FileDialog& dialog, Popup& popup, size_t top, size_t rows) {
  popup.WriteLine(0, Shown(dialog.folder()), Popup::kPale);
  const std::string hint = dialog.OtherFilter().empty()
                               ? " Left, Right: other folders"
                               : " Tab: " + std::string(dialog.OtherFilter());
  popup.Write(std::max(popup.width() - static_cast<int>(hint.size()), 0), 0, hint);
  for (size_t row = 0; row < rows; ++row) {
    const bool there = top + row < dialog.entries().size();
    std::string text = there ? " " + Shown(dialog.entries()[top + row].name) : "";
    if (there && dialog.entries()[top + row].isFolder) text += '/';
    popup.WriteLine(static_cast<int>(row) + 1, text,
                    there && top + row == dialog.at() ? Popup::kMarked : Popup::kPlain);
  }
  popup.WriteLine(popup.height() - 1, "Name: " + dialog.typed() + "_");
}

}  // namespace

std::string TextDialogs::AskFile(const ui::FileQuestion& question) {
  const Opened opened{*this};
  Screen& screen = terminal_.screen();
  const int width = std::min(60, terminal_.ColumnsInView(screen.columns()) - 4);
  const int height = std::clamp(terminal_.linesInView() - 4, 4, 18);
  Popup popup(screen,
              {(screen.columns() - width) / 2, (screen.lines() - height) / 2, width, height},
              question.title);
  FileDialog dialog(question);
  const int rows = popup.height() - 3;
  size_t top = 0;
  for (bool isNew = question.givesRights;;) {
    const auto visible = static_cast<size_t>(rows);
    // Moves the list just far enough to keep the marked entry in view. With 15 rows, marking entry
    // 20 raises top from 0 to 6, and going back to entry 5 lowers it to 5.
    top = std::clamp(top, dialog.at() >= visible ? dialog.at() - visible + 1 : 0, dialog.at());
    ShowFiles(dialog, popup, top, visible);
    if (std::exchange(isNew, false) && !AwaitQuiet()) return "";
    const Key key = ReadKey(-1);
    switch (key.code) {
      case 0:
      case kEscapeKey:
      case kInterrupt:
        return "";
      case kSpecial + kKeyUp:
        dialog.Go(-1);
        break;
      case kSpecial + kKeyDown:
        dialog.Go(1);
        break;
      case kSpecial + kKeyPageUp:
        dialog.Go(-rows);
        break;
      case kSpecial + kKeyPageDown:
        dialog.Go(rows);
        break;
      case kKeyTab:
        dialog.NextFilter();
        break;
      case kSpecial + kKeyLeft:
        dialog.GoUp();
        break;
      case kSpecial + kKeyRight:
        dialog.GoInto();
        break;
      case kBack:
        dialog.TakeBack();
        break;
      case kAllBack:
        dialog.TakeAllBack();
        break;
      case kEnter: {
        // The dialog stays open, with its state kept, if there is no path, if MayTake refuses it,
        // or if a folder is wanted and nothing is found there.
        const std::string path = dialog.Choose();
        const bool mustBeThere = question.kind == ui::FileQuestion::kFolder;
        if (!path.empty() && MayTake(question, path) && (!mustBeThere || FindFile(path)))
          return path;
        break;
      }
      default:
        if (key.isCharacter) dialog.Type(static_cast<char>(key.code));
    }
  }
}

}  // namespace vlt
