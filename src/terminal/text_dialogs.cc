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
#include "terminal/print_dialog.h"
#include "terminal/screen.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

constexpr int kInterrupt = 3, kEnter = 13, kEscapeKey = 27, kBack = 8,
              kAllBack = 21;     // Ctrl+U
constexpr int kSpecial = 0x100;  // keys that are no characters: this and their code
// Of the left mouse button, where a program or a control has asked for the mouse.
constexpr int kClick = -2;
constexpr std::string_view kClickBytes("\0\xFF\1", 3);
constexpr int kBeside = 2;  // a menu was left by a click elsewhere

// "&Save" is shown as "Save"; the letter that chooses it stands at `letter`.
struct Caption {
  explicit Caption(std::string_view text) {
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '&' && i + 1 < text.size() && text[++i] != '&')
        letter = static_cast<int>(shown.size());
      shown += text[i];
    }
  }
  bool IsMeant(int key) const {
    return letter >= 0 && key < kSpecial &&
           MapByte(static_cast<char>(key), kUpperCase) ==
               MapByte(shown[static_cast<size_t>(letter)], kUpperCase);
  }
  int width() const { return static_cast<int>(shown.size()); }

  std::string shown;
  int letter = -1;
};

// A text window over those of the programs, for as long as it lives.
class Popup {
 public:
  Popup(Screen& screen, Rectangle inside, std::string_view title)
      : Popup(screen, PlaceAround(screen, inside)) {
    window_.title = title;
    window_.DrawFrame();
    window_.SetArea({1, 1, window_.place.width - 2, window_.place.height - 2});
  }
  Popup(Screen& screen, Rectangle place)
      : screen_(screen),
        window_(0, place, screen.window().attributes.With(kReverse, false).With(kDim, false)) {
    screen.Cover(window_);
  }
  ~Popup() { screen_.Uncover(window_); }
  Popup(const Popup&) = delete;

  // From the corner inside the frame; negative or too large beside it.
  Point PlaceOf(const MouseState& mouse) const {
    return {mouse.column - window_.place.column - window_.area().column,
            mouse.line - window_.place.line - window_.area().line};
  }
  int width() const { return window_.area().width; }
  int height() const { return window_.area().height; }

  enum Look { kPlain, kMarked, kPale };
  void Write(int column, int line, std::string_view text, Look look = kPlain, int underlined = -1) {
    if (column < 0 || column >= width() || line >= height()) return;
    const Attributes usual = window_.attributes;
    window_.attributes = usual.With(look == kMarked ? kReverse : kDim, look != kPlain);
    window_.MoveTo(column, line);
    window_.Put(text);
    if (underlined >= 0 && column + underlined < width()) {
      window_.attributes = window_.attributes.With(kUnderline);
      window_.MoveTo(column + underlined, line);
      window_.Put(text.substr(static_cast<size_t>(underlined), 1));
    }
    window_.attributes = usual;
    // The cursor stays on what is marked, for those who hear or feel it.
    if (look == kMarked) marked_ = {column, line};
    window_.MoveTo(marked_.x, marked_.y);
  }
  void WriteLine(int line, std::string text, Look look = kPlain, int underlined = -1) {
    text.resize(static_cast<size_t>(width()), ' ');
    Write(0, line, text, look, underlined);
  }

 private:
  static Rectangle PlaceAround(const Screen& screen, Rectangle inside) {
    const int width = std::clamp(inside.width, 1, screen.columns() - 2) + 2;
    const int height = std::clamp(inside.height, 1, screen.lines() - 2) + 2;
    return {std::clamp(inside.column - 1, 0, screen.columns() - width),
            std::clamp(inside.line - 1, 0, screen.lines() - height), width, height};
  }

  Screen& screen_;
  TextWindow window_;
  Point marked_;
};

bool IsLine(const ui::MenuItem& item) {
  return item.text.empty() && item.items.empty();
}
bool CanBeChosen(const ui::MenuItem& item) {
  return item.enabled && !IsLine(item);
}

// The next one in that direction that can be chosen, around the ends.
size_t Step(const ui::Menu& menu, size_t from, int by) {
  for (size_t tries = 0; tries < menu.size(); ++tries) {
    from = (from + menu.size() + static_cast<size_t>(by + 1) - 1) % menu.size();
    if (CanBeChosen(menu[from])) break;
  }
  return from;
}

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

TextDialogs::Key TextDialogs::ReadKey(int milliseconds) {
  const bool before = std::exchange(isWaiting, true);  // an event's method may ask as well
  const std::optional<uint8_t> first =
      terminal_.ReadKey(milliseconds < 0 ? -1 : (milliseconds + 9) / 10);
  isWaiting = before;
  if (!first) return {};
  if (*first != 0) return {*first, *first >= ' '};
  const uint8_t kind = terminal_.ReadKey().value_or(0), code = terminal_.ReadKey().value_or(0);
  if (kind == 0x80) {
    const uint8_t last = terminal_.ReadKey().value_or(0);
    reported_ += {'\0', static_cast<char>(kind), static_cast<char>(code), static_cast<char>(last)};
  }
  const bool isClick = kind == 0xFF && (code & (kLeftButton | kReleased)) == kLeftButton;
  return isClick                           ? Key{kClick}
         : kind >= 0x80 || kind == kAltKey ? Key{-1}
                                           : Key{kSpecial + code, false, (kind & kShift) != 0};
}

bool TextDialogs::AwaitQuiet() {
  int key;
  do key = ReadKey(ui::kQuietBeforeRights).code;
  while (key != 0 && key != kInterrupt);
  return key == 0;
}

TextDialogs::Opened::Opened(TextDialogs& d) : dialogs(d) {
  if (const auto& addition = d.terminal_.addition()) d.reported_ += addition->TakeWaitingKey();
}

TextDialogs::Opened::~Opened() {
  dialogs.terminal_.ring().PutBack(std::exchange(dialogs.reported_, {}));
}

// --- Menus ---

int TextDialogs::Choose(const ui::Menu& menu, const Point* cell) {
  const TextWindow& w = terminal_.screen().window();
  int ignored = 0;
  const int column = cell ? cell->x : w.column(), line = cell ? cell->y : w.line() + 1;
  const Opened opened{*this};
  return ChooseIn(menu, w.place.column + w.area().column + column,
                  w.place.line + w.area().line + line, ignored);
}

// `leftBy` tells that somebody went on to the left (-1) or right (1) of the whole menu, or kBeside.
int TextDialogs::ChooseIn(const ui::Menu& menu, int column, int line, int& leftBy) {
  leftBy = 0;
  if (std::none_of(menu.begin(), menu.end(), CanBeChosen)) return 0;
  int width = 0;
  for (const ui::MenuItem& item : menu) width = std::max(width, Caption(item.text).width() + 4);
  Popup popup(terminal_.screen(), {column + 1, line + 1, width, static_cast<int>(menu.size())}, "");
  size_t at = Step(menu, menu.size() - 1, 1), top = 0;
  for (;;) {
    const auto height = static_cast<size_t>(popup.height());
    top = std::clamp(top, at >= height ? at - height + 1 : 0, at);
    for (size_t row = 0; row < height && top + row < menu.size(); ++row) {
      const ui::MenuItem& item = menu[top + row];
      const Caption caption(item.text);
      std::string text = (item.checked ? "* " : "  ") + caption.shown;
      text.resize(static_cast<size_t>(popup.width()) - 2, ' ');
      text += item.items.empty() ? "  " : "> ";
      if (IsLine(item)) text.assign(static_cast<size_t>(popup.width()), '-');
      popup.WriteLine(static_cast<int>(row), text,
                      top + row == at     ? Popup::kMarked
                      : CanBeChosen(item) ? Popup::kPlain
                                          : Popup::kPale,
                      caption.letter < 0 ? -1 : caption.letter + 2);
    }
    const Key key = ReadKey(-1);
    bool chosen = key.code == kEnter;
    if (key.code == kClick) {
      const auto [x, y] = popup.PlaceOf(terminal_.mouse());
      const size_t clicked = top + static_cast<size_t>(std::max(y, 0));
      if (x < 0 || x >= popup.width() || y < 0 || y >= popup.height()) {
        leftBy = kBeside;
        return 0;
      }
      chosen = clicked < menu.size() && CanBeChosen(menu[clicked]);
      if (chosen) at = clicked;
    }
    switch (key.code) {
      case 0:
      case kEscapeKey:
      case kInterrupt:
        return 0;
      case kSpecial + kKeyUp:
        at = Step(menu, at, -1);
        break;
      case kSpecial + kKeyDown:
        at = Step(menu, at, 1);
        break;
      case kSpecial + kKeyHome:
        at = Step(menu, menu.size() - 1, 1);
        break;
      case kSpecial + kKeyEnd:
        at = Step(menu, 0, -1);
        break;
      case kSpecial + kKeyLeft:
        leftBy = -1;
        return 0;
      case kSpecial + kKeyRight:
        if (menu[at].items.empty()) {
          leftBy = 1;
          return 0;
        }
        chosen = true;
        break;
      default:
        break;
    }
    for (size_t i = 0; key.isCharacter && i < menu.size(); ++i) {
      if (!CanBeChosen(menu[i]) || !Caption(menu[i].text).IsMeant(key.code)) continue;
      at = i;
      chosen = true;
      break;
    }
    if (!chosen) continue;
    if (menu[at].items.empty()) return menu[at].code;
    int beyond = 0;
    const int code =
        ChooseIn(menu[at].items, column + width, line + static_cast<int>(at - top), beyond);
    if (code != 0) return code;
    if (beyond == kBeside) terminal_.ring().PutBack(kClickBytes);  // it may be meant for this one
    if (beyond == 1) {
      leftBy = 1;
      return 0;
    }
  }
}

bool TextDialogs::HasMenu(char letter) const {
  return std::any_of(bar_.begin(), bar_.end(), [letter](const ui::MenuItem& menu) {
    return CanBeChosen(menu) && Caption(menu.text).IsMeant(letter);
  });
}

// The bar stands on the top line while it is open.
void TextDialogs::OpenMenuBar(char letter) {
  const ui::Menu bar = bar_;  // an event's method may give it other menus
  if (std::none_of(bar.begin(), bar.end(), CanBeChosen)) return;
  Screen& screen = terminal_.screen();
  size_t at = Step(bar, bar.size() - 1, 1);
  int code = 0;
  {
    const Opened opened{*this};
    Popup line(screen, {0, 0, screen.columns(), 1});
    bool isOpen = HasMenu(letter);
    while (isOpen && !(CanBeChosen(bar[at]) && Caption(bar[at].text).IsMeant(letter)))
      at = Step(bar, at, 1);
    for (bool goesOn = true; goesOn;) {
      line.WriteLine(0, "");
      int column = 1, openAt = 0;
      std::vector<int> ends;  // of each menu's name
      for (size_t i = 0; i < bar.size(); ++i) {
        const Caption caption(bar[i].text);
        if (i == at) openAt = column - 1;
        line.Write(column, 0, " " + caption.shown + " ", i == at ? Popup::kMarked : Popup::kPlain);
        column += caption.width() + 3;
        ends.push_back(column - 1);
      }
      int by = 0;
      if (isOpen && !bar[at].items.empty()) {
        code = ChooseIn(bar[at].items, openAt, 1, by);
        if (by == 0) break;
        isOpen = by != kBeside;
        if (isOpen) at = Step(bar, at, by);
        if (!isOpen) terminal_.ring().PutBack(kClickBytes);  // perhaps on the bar
        continue;
      }
      const Key key = ReadKey(-1);
      if (key.code == kSpecial + kKeyLeft) at = Step(bar, at, -1);
      if (key.code == kSpecial + kKeyRight) at = Step(bar, at, 1);
      for (size_t i = 0; key.isCharacter && i < bar.size(); ++i)
        if (CanBeChosen(bar[i]) && Caption(bar[i].text).IsMeant(key.code)) at = i, isOpen = true;
      if (key.code == kClick) {
        const auto [x, y] = line.PlaceOf(terminal_.mouse());
        const auto clicked = static_cast<size_t>(std::ranges::upper_bound(ends, x) - ends.begin());
        isOpen = goesOn = y == 0 && clicked < bar.size() && CanBeChosen(bar[clicked]);
        if (isOpen) at = clicked;
      }
      if (key.code == kEnter || key.code == kSpecial + kKeyDown) isOpen = true;
      if (isOpen && bar[at].items.empty()) code = bar[at].code, goesOn = false;
      if (key.code == 0 || key.code == kEscapeKey || key.code == kInterrupt) goesOn = false;
    }
  }
  if (code != 0 && onChosen) onChosen(code);
}

// --- Boxes ---

namespace {

// Of a text that is longer than the screen, arrows show the rest.
class BoxText {
 public:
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
    top_ = std::clamp(top_ + by, 0, Beyond());
  }

 private:
  int Beyond() const { return std::max(static_cast<int>(lines_.size()) - rows_, 0); }

  const std::vector<std::string>& lines_;
  Popup& popup_;
  const int rows_;
  int top_ = 0;
};

}  // namespace

Dialogs::Answer TextDialogs::Ask(const ui::Question& question, int milliseconds) {
  const Opened opened{*this};
  Screen& screen = terminal_.screen();
  std::vector<Caption> buttons;
  int buttonWidth = -2;
  for (const std::string& text : question.buttons) {
    buttons.emplace_back(text);
    buttonWidth += buttons.back().width() + 6;
  }
  const int columns = terminal_.ColumnsInView(screen.columns());
  const auto lines = Wrapped(question.text, static_cast<size_t>(std::max(columns - 12, 10)));
  int width = std::max(buttonWidth, static_cast<int>(question.title.size()) + 2);
  for (const std::string& line : lines) width = std::max(width, static_cast<int>(line.size()));
  width += 4;
  const int height = static_cast<int>(lines.size()) + 4;
  Popup popup(screen,
              {(screen.columns() - width) / 2, (screen.lines() - height) / 2, width, height},
              question.title);
  BoxText text(lines, popup);
  const int count = static_cast<int>(buttons.size());
  int at = std::clamp(question.preferred, 1, count) - 1;
  const int64_t end = Ticks() + milliseconds;
  for (bool isNew = question.givesRights;;) {
    text.Show();
    int column = (popup.width() - buttonWidth) / 2;
    for (int i = 0; i < count; ++i) {
      const Caption& caption = buttons[static_cast<size_t>(i)];
      popup.Write(column, popup.height() - 2, "[ " + caption.shown + " ]",
                  i == at ? Popup::kMarked : Popup::kPlain,
                  caption.letter < 0 ? -1 : caption.letter + 2);
      column += caption.width() + 6;
    }
    if (std::exchange(isNew, false) && !AwaitQuiet()) return {question.atEscape};
    const int left = milliseconds < 0 ? -1 : static_cast<int>(std::max<int64_t>(end - Ticks(), 0));
    const Key key = ReadKey(left);
    if (key.code == 0) {
      return {question.atEscape, milliseconds >= 0 && Ticks() >= end};
    }
    if (key.code == kClick) {
      const auto [x, y] = popup.PlaceOf(terminal_.mouse());
      int left = (popup.width() - buttonWidth) / 2;
      for (int i = 0; i < count; ++i) {
        const int right = left + buttons[static_cast<size_t>(i)].width() + 4;
        if (y == popup.height() - 2 && x >= left && x < right) return {i + 1};
        left = right + 2;
      }
    }
    if (key.code == kEnter || (key.code == ' ' && !question.givesRights)) return {at + 1};
    if (key.code == kEscapeKey || key.code == kInterrupt) return {question.atEscape};
    text.Take(key.code);
    const bool back =
        key.code == kSpecial + kKeyLeft || (key.code == kSpecial + kKeyTab && key.shift);
    if (back) at = (at + count - 1) % count;
    if (key.code == kSpecial + kKeyRight || key.code == kKeyTab) at = (at + 1) % count;
    for (int i = 0; key.isCharacter && !question.givesRights && i < count; ++i) {
      const Caption& caption = buttons[static_cast<size_t>(i)];
      const bool isFirst = caption.letter < 0 && MapByte(static_cast<char>(key.code), kUpperCase) ==
                                                     MapByte(caption.shown[0], kUpperCase);
      if (isFirst || caption.IsMeant(key.code)) return {i + 1};
    }
  }
}

// --- Printers ---

std::string TextDialogs::AskPrinter(const ui::PrinterQuestion& question) {
  const Opened opened{*this};
  constexpr int kLabels = 15;
  constexpr std::string_view kHint = "Enter prints, Esc does not";
  Screen& screen = terminal_.screen();
  PrintDialog dialog(question.printers, question.settings);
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

// As people read it: letters without a byte are single characters on the screen.
std::string Shown(std::string_view name) {
  return FromUtf8(NameToNative(name));
}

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
