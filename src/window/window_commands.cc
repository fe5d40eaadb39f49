/*
 * Handles the events that the terminal window answers itself, and returns false for those that go
 * on to the program. Keyboard marking gets each event first, then closing, resizing and the
 * command keys have their turn. Pasted text, size changes and the wish to close reach the program
 * through the terminal's input ring. Menus and questions that start from an event go through
 * Later; ChooseFont can ask directly, because it runs from a menu that was already postponed.
 */
#include "window/window_commands.h"

#include <cmath>

#include "drawing/font_text.h"
#include "platform/clock.h"
#include "platform/signals.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"

namespace vlt {

bool WindowCommands::HandleEvent(const ui::Event& event) {
  if (keyboardMark_.HandleEvent(event)) return true;
  switch (event.kind) {
    case ui::Event::kCloseWished:
      Close();
      return true;
    case ui::Event::kResized:
      // Without a window in the result, there is no program window whose size needs to be
      // reported.
      if (TextWindow* window = view_.Resized(terminal_.screen(), event))
        TellSize(*window, event.code);
      return true;
    case ui::Event::kRecoloured:
    case ui::Event::kRescaled:
      view_.Repaint();
      return true;
    case ui::Event::kKey:
      return TakeKey(event);
    case ui::Event::kText:
      // Typing removes the selection, but the text itself still goes to the program.
      view_.mark.Set({});
      return false;
    default:
      return false;
  }
}

bool WindowCommands::TakeKey(const ui::Event& event) {
  if (event.code == ui::kKeyMenu) {
    const TextWindow& window = terminal_.screen().window();
    const Rectangle& place = window.place;
    Point cell{window.area().column + window.column(), window.area().line + window.line() + 1};
    // The button at the end of the menu bar sends the same key, with the frame as source.
    if (view_.HasFrame(event.source))
      cell = window.standsAlone ? Point{place.width, 0}
                                : Point{terminal_.screen().columns() - place.column, -place.line};
    OpenMenu(cell);
    return true;
  }
  const bool shift = event.modifiers & ui::kShift, control = event.modifiers & ui::kControl;
  // The commands from here to Ctrl+0 return at once and so leave the selection as it is.
  if (control && shift && event.code == 'C') return Copy(), true;
  if (control && shift && event.code == 'V') return Paste(system_.Clipboard()), true;
  if (control && (event.code == '+' || event.code == '=')) return Zoom(1), true;
  if (control && event.code == '-') return Zoom(-1), true;
  if (control && event.code == '0') return Zoom(0), true;
  // Ctrl+C copies only while something is selected; otherwise it goes to the program like other
  // keys. This must be determined before the selection is cleared below.
  const bool copies = control && event.code == 'C' && !view_.mark.IsEmpty();
  // Copy reads the selection, so it has to run before the next line removes it.
  if (copies) Copy();
  view_.mark.Set({});
  return copies;
}

void WindowCommands::Copy() {
  const std::string text = view_.mark.Text(terminal_.screen());
  // An empty text leaves the clipboard's contents as they were.
  if (!text.empty()) system_.SetClipboard(text);
}

// Converts pasted text to typed input. Every line end becomes Enter. A tab would move to another field, so it
// becomes a space. Zero bytes are removed, since they begin the code of a special key.
static std::string AsTyped(std::string_view text) {
  std::string typed;
  for (size_t i = 0; i < text.size(); ++i) {
    // The line feed of a CR LF pair is dropped, because its CR was already taken as Enter. A
    // single line feed becomes CR, so both kinds of line end give one Enter.
    const bool isPair = text[i] == '\n' && i > 0 && text[i - 1] == '\r';
    if (!isPair && text[i] != '\0')
      typed += text[i] == '\n' ? '\r' : text[i] == '\t' ? ' ' : text[i];
  }
  return typed;
}

void WindowCommands::Paste(std::string text) {
  constexpr size_t kMost = 32000;
  ui::Question note{.buttons = {"OK"}};
  // The limit applies to the text before its conversion; exactly 32000 bytes are still pasted.
  if (text.size() > kMost) {
    note.icon = ui::Question::kWarning;
    note.text = "Clipboard data too long";
  } else if (text.empty()) {
    note.icon = ui::Question::kInformation;
    note.title = "NOTE";
    note.text = "Nothing Pasted";
  } else {
    return terminal_.ring().Put(AsTyped(text));
  }
  // The note is captured by value, since Paste has returned by the time the question is asked.
  Later([this, note] { terminal_.dialogs().Ask(note); });
}

// --- Sizes ---

// Sends an event for each change to windows with the option "s". Resizable windows also get one event for the
// first size that the program hasn't read yet.
void WindowCommands::TellSize(TextWindow& window, int state) {
  constexpr int kUnread = -1105, kMinimised = -1106, kRestored = -1107, kMaximised = -1108;
  const ShownWindow shown = view_.Measure(window);
  // A report that changes neither size nor state ends here, so the program gets no repeated
  // events.
  if (shown.room == window.shownSize && state == window.shownState) return;
  window.shownSize = shown.room;
  window.shownState = state;
  // The exchange sets the flag, so further changes add no second event of this kind while it stays
  // set. Windows that aren't resizable leave the flag alone.
  if (window.IsResizable() && !std::exchange(window.hasUnreadSize, true))
    terminal_.ring().PutControlEvent(kUnread);
  if (window.HasLetter('s'))
    terminal_.ring().PutControlEvent(state == ui::kMinimised   ? kMinimised
                                     : state == ui::kMaximised ? kMaximised
                                                               : kRestored);
}

// Zoom and ChooseFont both end here, so the font on display is also the one kept in the settings.
void WindowCommands::SetFont(const Font& font) {
  view_.SetLettering(font, view_.lettering().boldForeground);
  settings_.KeepFont(font, system_.desktop());
}

void WindowCommands::Zoom(int steps) {
  constexpr double kStep = 1.15, kLeast = 6;
  Font font = view_.lettering().font;
  const double before = font.height;
  // A step multiplies the height by 1.15 and rounds it: from 12, one step up gives 14 and one step
  // down gives 10.
  font.height =
      steps == 0 ? system_.desktop().fixedFont.height : std::round(before * std::pow(kStep, steps));
  if (font.height == before && steps != 0) font.height += steps;
  // A height beyond the limits is refused rather than adjusted: at 6, a step down would give 5, so
  // the font stays at 6.
  const bool fits =
      font.height >= kLeast && font.height <= kLargestLetters && font.height != before;
  if (fits && !settings_.locksFont) SetFont(font);
}

void WindowCommands::ChooseFont() {
  const Font before = view_.lettering().font;
  const std::optional<FontRequest> wish =
      ParseFontText(terminal_.dialogs().AskFont({.font = before}));
  if (!wish) return;  // also if the user has cancelled
  Font font = MakeFont(*wish, {}, before);
  // Bold and italic from the dialog are dropped; bold letters are controlled separately by
  // boldForeground.
  font.bold = font.italic = false;
  SetFont(font);
}

// --- The menu ---

std::vector<MenuAction> WindowCommands::Menu() {
  // The menu is built anew at each opening, so its enabled and checked items match the current
  // state.
  const bool isMarked = !view_.mark.IsEmpty();
  std::vector<MenuAction> menu;
  menu.push_back({"&Interrupt", [this] { terminal_.Interrupt(); }, "Ctrl+Break"});
  menu.push_back({.text = "&Edit",
                  .items = {{"&Copy", [this] { Copy(); }, "Ctrl+Shift+C", isMarked},
                            {"Mar&k/Copy", [this] { keyboardMark_.Begin(); }},
                            {"&Paste", [this] { Paste(system_.Clipboard()); }, "Ctrl+Shift+V"}}});
  if (!settings_.locksFont) {
    // The action below captures a copy of this lettering, so it switches from the state that the
    // menu displayed.
    const Lettering& now = view_.lettering();
    menu.push_back({"&Font", [this] { ChooseFont(); }});
    menu.push_back({.text = "&Bold Foreground",
                    .run =
                        [this, now] {
                          view_.SetLettering(now.font, !now.boldForeground);
                          settings_.KeepBold(!now.boldForeground);
                        },
                    .enabled = settings_.hasBold,
                    .checked = now.boldForeground});
  }
  if (terminal_.screen().window().HasLetter('?'))
    menu.push_back({"&What's this?", [this] { system_.AwaitHelp(); }});
  // An action without text is a separator, needed only if user items follow.
  if (!settings_.userItems.empty()) menu.push_back({});
  for (const auto& [text, value] : settings_.userItems)
    menu.push_back({text, [this, v = value] { terminal_.ring().PutControlEvent(v); }});
  if (view_.menuAdditions)
    for (MenuAction& action : view_.menuAdditions()) menu.push_back(std::move(action));
  return menu;
}

void WindowCommands::OpenMenu(std::optional<Point> cell) {
  Later([this, cell] {
    // This list must live until the action has run, because the menu holds only numbers and
    // FindAction returns a pointer into the list.
    const std::vector<MenuAction> actions = Menu();
    int number = 0;
    const ui::Menu menu = MenuOf(actions, number);
    int chosen = terminal_.dialogs().Choose(menu, cell ? &*cell : nullptr);
    // The code 0 means that nothing was chosen. FindAction counts `chosen` down, so its value is
    // used up afterwards.
    const MenuAction* action = chosen ? FindAction(actions, chosen) : nullptr;
    // An item may have no function, as with Edit, which only holds a submenu.
    if (action && action->run) action->run();
    terminal_.Flush();
  });
}

// --- Closing ---

// The program gets an event and decides what to do. If the user closes the window again within the timeout,
// offers to terminate the program, because it may not react.
void WindowCommands::Close() {
  constexpr int kPatience = 5000;  // milliseconds
  const int64_t now = Ticks();
  // After a first attempt at 10000, one at 14000 leads to the question, while one at 16000 counts
  // as a first attempt again. A negative closeWished_ means that no attempt is pending.
  if (closeWished_ < 0 || now - closeWished_ > kPatience) {
    closeWished_ = now;
    if (terminal_.addition()) terminal_.addition()->FinishEntry();
    return terminal_.ring().PutControlEvent(view_.closedValue ? view_.closedValue()
                                                              : kWindowClosed);
  }
  // Forgetting the attempt makes the next one send an event again instead of asking a second time.
  closeWished_ = -1;
  Later([this] { AskWhetherToEnd(); });
}

void WindowCommands::AskWhetherToEnd() {
  ui::Question question{.icon = ui::Question::kQuestionMark, .title = view_.title()};
  question.text = "Application still active.\n\nDo you wish to terminate it?";
  question.buttons = {"&Yes", "&No"};
  // Buttons count from 1, so both the preferred button and Escape mean No, and only Yes ends the
  // program.
  question.preferred = question.atEscape = 2;
  if (terminal_.dialogs().Ask(question).button == 1) RequestEnd();
}

}  // namespace vlt
