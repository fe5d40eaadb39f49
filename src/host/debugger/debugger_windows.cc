/*
 * Shows the debugger's trace, watches and breakpoints in list windows and turns their keys and
 * menus into calls of the debugger. The debugger owns the state: a menu or key changes it there,
 * and its onChange comes back to Changed, which opens a window or marks it as stale. A timer then
 * calls Show, which fills stale windows with new lines and menus. Work that destroys a window or
 * opens a system dialog from a menu goes through Later, so that it doesn't run inside a handler of
 * that window. One input form at most exists at a time, and it belongs to the tool in asking_.
 */
#include "host/debugger/debugger_windows.h"

#include <algorithm>
#include <cstdio>

#include "base/text.h"
#include "channels/trace.h"
#include "core/command_mode.h"
#include "core/ports.h"
#include "drawing/font_text.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/wait.h"
#include "platform/whole_file.h"
#include "terminal/dialogs.h"
#include "terminal/terminal.h"

namespace vlt {

using State = ui::ViewState;

DebuggerWindows::DebuggerWindows(Interpreter& in, Debugger& debugger, Terminal& terminal,
                                 WindowView& view, ui::System& system)
    : in_(in), debugger_(debugger), terminal_(terminal), view_(view), system_(system) {
  debugger_.onChange = [this](Tool tool) { Changed(tool); };
  debugger_.onCopy = [this](std::string_view text) { system_.SetClipboard(text); };
}

// The callbacks hold this object, so they go first. Close here removes only the windows and saves
// their places; the debugger still counts its tools as open.
DebuggerWindows::~DebuggerWindows() {
  debugger_.onChange = nullptr;
  debugger_.onCopy = nullptr;
  for (size_t i = 0; i < windows_.size(); ++i) Close(static_cast<Tool>(i));
  if (timer_) in_.host->StopTimer(timer_);
}

std::vector<MenuAction> DebuggerWindows::Menu() {
  static constexpr std::pair<const char*, Tool> kItems[] = {
      {"Program &Trace window", Debugger::kTrace},
      {"&Watch values", Debugger::kWatch},
      {"Set &Breakpoints", Debugger::kBreak},
      {"&Command mode window", Debugger::kCommand}};
  std::vector<MenuAction> menu;
  for (const auto& [text, tool] : kItems) {
    // The prompt of a program on another machine appears among the program's output.
    if (tool == Debugger::kCommand && in_.debugging->isElsewhere) continue;
    // Whether the action opens or closes is decided when it runs, while the check mark shows the
    // state at the time the menu was built.
    menu.push_back(
        {.text = text,
         .run = [this,
                 t = tool] { debugger_.Of(t).isOpen ? debugger_.Close(t) : debugger_.Open(t); },
         .checked = debugger_.Of(tool).isOpen});
  }
  return menu;
}

// --- The windows ---

// Returns the last position of the window; the first time, a place beside the main window, below
// the other tools.
Box DebuggerWindows::PlaceFor(Tool tool) {
  constexpr int kElsewhere = 32768, kEdge = 8, kTitle = 30;
  constexpr int kWidth = 560, kLeastWidth = 300, kHeight = 230;
  Box kept;
  const bool isKept = std::sscanf(debugger_.Setting(tool, "Window").c_str(), "%d,%d,%d,%d", &kept.x,
                                  &kept.y, &kept.width, &kept.height) == 4;
  // Text with fewer than four numbers, a width of 32768 and sizes of zero or less are ignored, and
  // the window gets a computed place.
  if (isKept && kept.width != kElsewhere && kept.width > 0 && kept.height > 0) return kept;
  // The menu bars grow with the font.
  const int apart = kHeight + kTitle + static_cast<int>(2 * system_.desktop().menuFont.height);
  // The main window may move while it appears, so all tools use the position that it had for the
  // first one.
  const int y = beside_.y + tool * apart;
  // From the second call on, beside_ is set and only the row differs. With a menu font 16 high,
  // apart is 230 + 30 + 32 = 292, so the watches start 292 below the trace and the breakpoints 584
  // below it.
  if (!beside_.IsEmpty())
    return MovedInside({beside_.x, y, beside_.width, kHeight},
                       ScreenOf(beside_, system_.desktop()));
  const Box main = view_.frame().place(), screen = ScreenOf(main, system_.desktop());
  const int right = screen.IsEmpty() ? main.right() : screen.right();
  // Negative if the main window reaches over the edge. On a screen from 0 to 1920, a main window
  // from 100 to 1100 leaves 812 on the right and 84 on the left, so the tools go to the right.
  const int roomRight = right - main.right() - kEdge, roomLeft = main.x - screen.x - 2 * kEdge;
  // In that example the width is 560, the upper limit, and x becomes 1108. With a main window from
  // 900 to 1900 the left side wins, 884 to 12, and x is 900 - 16 - 560 = 324.
  const int width = std::clamp(std::max(roomRight, roomLeft), kLeastWidth, kWidth);
  const int x = roomRight >= roomLeft ? main.right() + kEdge : main.x - 2 * kEdge - width;
  // All tools fit below the first one if the screen is high enough.
  constexpr int kLists = 3;
  // On a screen 1080 high with 292 for each tool, the first one starts at 204 or higher, even if
  // the main window starts at 300.
  const int lowest = screen.IsEmpty() ? main.y : screen.bottom() - kLists * apart;
  beside_ =
      MovedInside({std::max(x, 0), std::max(std::min(main.y, lowest), 0), width, kHeight}, screen);
  // beside_ is filled now, so this call takes the branch for later tools and doesn't come here
  // again.
  return PlaceFor(tool);
}

void DebuggerWindows::Open(Tool tool) {
  constexpr int kInterval = 50;  // milliseconds
  Window& window = windows_[tool];
  const Debugger::State& state = debugger_.Of(tool);
  ui::FrameLook look{
      .title = state.title, .place = PlaceFor(tool), .onTop = state.onTop, .takesFocus = false};
  window.list = std::make_unique<ListWindow>(system_, look, nullptr);
  // Show restores the scroll position once the window has its first lines; until then there is
  // nothing to scroll.
  window.isNew = true;
  // Remembers how the frame was created. Changed and Renew compare it with the debugger's state to
  // see whether the window must be made anew.
  window.isOnTop = state.onTop;
  ListWindow& list = *window.list;
  // Goes through the debugger, so that its state and tracing follow. The window itself is removed
  // later, by way of Changed.
  list.onClose = [this, tool] { debugger_.Close(tool); };
  list.onKey = [this, tool](const ui::Event& key) { return TakeKey(tool, key); };
  if (const auto wish = ParseFontText(state.font))
    list.SetFont(MakeFont(*wish, {}, system_.desktop().fixedFont));
  list.frame().Change({.shown = State::kOn});
  // One timer serves all windows. It isn't stopped when the last one closes, but only in the
  // destructor.
  if (timer_ == 0) timer_ = in_.host->StartTimer(kInterval, [this] { Show(); });
}

// Saves the place and scroll position before the window goes, since PlaceFor and GoBack read them
// when it opens again. Does nothing for a tool without a window.
void DebuggerWindows::Close(Tool tool) {
  Window& window = windows_[tool];
  if (!window.list) return;
  const Box place = window.list->frame().place();
  // Large enough for the longest case: four numbers of 11 characters, three commas and the final
  // zero take 48.
  char text[60];
  std::snprintf(text, sizeof text, "%d,%d,%d,%d", place.x, place.y, place.width, place.height);
  debugger_.SaveSetting(tool, "Window", text);
  const ListWindow::Place seen = window.list->place();
  std::snprintf(text, sizeof text, "%d,%d,%d", seen.first, seen.selected, seen.isAtEnd);
  debugger_.SaveSetting(tool, "Scroll", text);
  // The form was created with this window's frame, so it must go before the list does.
  if (asking_ == tool) form_.reset();
  window.list.reset();
}

void DebuggerWindows::GoBack(Tool tool) {
  ListWindow::Place seen;
  // sscanf needs an int for the flag. If nothing has been saved it stays 1, and a list opened for
  // the first time follows its end.
  int isAtEnd = 1;
  std::sscanf(debugger_.Setting(tool, "Scroll").c_str(), "%d,%d,%d", &seen.first, &seen.selected,
              &isAtEnd);
  seen.isAtEnd = isAtEnd != 0;
  windows_[tool].list->GoTo(seen);
}

// Only marks the window; the lines are fetched in Show. Many trace lines between two ticks of the
// timer thus cost a single update.
void DebuggerWindows::Changed(Tool tool) {
  if (tool == Debugger::kCommand) {
    if (onCommandWindow) onCommandWindow();
    return;
  }
  windows_[tool].isStale = true;
  const bool isOpen = debugger_.Of(tool).isOpen;
  if (isOpen && !windows_[tool].list) Open(tool);
  // The call may come from the window's own close button or menu, which must finish before the
  // window is destroyed.
  if (!isOpen && windows_[tool].list) Later([this, tool] { Close(tool); });
  if (windows_[tool].list && windows_[tool].isOnTop != debugger_.Of(tool).onTop)
    Later([this, tool] { Renew(tool); });
}

void DebuggerWindows::Renew(Tool tool) {
  // Checked again because time has passed since Changed: the window may be closed, the setting
  // switched back, or an earlier Renew may have done the work.
  if (!windows_[tool].list || windows_[tool].isOnTop == debugger_.Of(tool).onTop) return;
  Close(tool);
  // The list is gone, so this opens a new window with the new setting, provided that the tool is
  // still open in the debugger.
  Changed(tool);
}

void DebuggerWindows::Show() {
  for (size_t i = 0; i < windows_.size(); ++i) {
    const Tool tool = static_cast<Tool>(i);
    Window& window = windows_[i];
    // The mark is cleared only for a window that exists. It's cleared before the work, so a change
    // during the update brings another one.
    if (!window.list || !std::exchange(window.isStale, false)) continue;
    if (!debugger_.Of(tool).isOpen) {
      Close(tool);
      continue;
    }
    window.list->SetMenu(MenuOf(tool));
    if (tool == Debugger::kTrace) {
      const std::deque<std::string>& traced = debugger_.traced();
      // Reads the debugger's own deque instead of copying up to 32768 lines. The deque can shrink
      // before the window is next drawn, so a row past the end gives an empty line.
      window.list->ShowLines(
          [&traced](size_t at) -> const std::string& {
            static const std::string none;
            return at < traced.size() ? traced[at] : none;
          },
          traced.size());
    } else {
      // These lines are made anew on each call, so a copy must live here for as long as the window
      // reads from it.
      lines_[i] = debugger_.LinesOf(tool);
      window.list->ShowLines(
          [&lines = lines_[i]](size_t at) -> const std::string& { return lines[at]; },
          lines_[i].size());
    }
    // Must follow ShowLines, and precede the selection of a breakpoint below, which would
    // otherwise be replaced by the saved row.
    if (std::exchange(window.isNew, false)) GoBack(tool);
    if (tool == Debugger::kBreak && debugger_.breakpoints.lastHit >= 0)
      window.list->Select(debugger_.breakpoints.lastHit);
  }
  // Clearing the mark makes this happen once for each new hit. It raises every open window, not
  // just the breakpoints, and leaves isOnTop alone, so Renew doesn't take it for a changed
  // setting.
  if (std::exchange(debugger_.breakpoints.isNewHit, false))
    for (Window& window : windows_)
      if (window.list) window.list->frame().Change({.onTop = State::kOn});
  // A finished form is removed here rather than in its own callbacks, which would destroy it while
  // it's still running.
  if (form_ && form_->isDone) form_.reset();
}

bool DebuggerWindows::HandleEvent(const ui::Event& event) {
  // The form gets the event first. Once something has taken it, the remaining windows aren't
  // asked.
  bool isOurs = form_ && form_->HandleEvent(event);
  for (Window& window : windows_)
    isOurs = isOurs || (window.list && window.list->HandleEvent(event));
  // Shows the result of a key or click at once, without waiting for the timer.
  if (isOurs) Show();
  return isOurs;
}

// Returns true if the key was used. Delete does nothing special in the trace, whose lines can only
// be cleared together.
bool DebuggerWindows::TakeKey(Tool tool, const ui::Event& key) {
  const bool control = key.modifiers & ui::kControl;
  if (key.code == ui::kKeyDelete && tool != Debugger::kTrace) return Delete(tool), true;
  if (key.code == ui::kKeyInsert && tool == Debugger::kWatch) return AddWatch(), true;
  if (key.code == ui::kKeyInsert && tool == Debugger::kBreak) return AddBreakpoint(), true;
  if (tool == Debugger::kTrace && control && key.code == 'F') return Find(), true;
  if (tool == Debugger::kTrace && key.code == ui::kKeyF1 + 2) return FindNext(), true;
  if (control && key.code == 'C') {
    const ListWindow& list = *windows_[tool].list;
    // Copies just the selected line; Copy in the menu takes the whole list. Without a selection
    // the clipboard stays as it is, but the key still counts as used.
    if (list.selected >= 0) system_.SetClipboard(list.Text(list.selected, 0));
    return true;
  }
  return false;
}

// --- Their menus ---

MenuAction DebuggerWindows::Switch(Tool tool, const char* text, const char* key, bool& value) {
  // The action keeps a reference to value, so value must outlive the menu; the callers pass
  // members of the debugger. The check mark is a copy, which is why the window is marked as stale:
  // Show then builds the menu again.
  return {.text = text,
          .run =
              [this, tool, key, &value] {
                value = !value;
                debugger_.SaveSetting(tool, key, value ? "1" : "0");
                if (tool == Debugger::kTrace) debugger_.ApplyTrace();
                windows_[tool].isStale = true;
              },
          .checked = value};
}

MenuAction DebuggerWindows::TraceOption(const char* text, int option) {
  // The action sets the opposite of the state seen here. That stays right because SetTraceOption
  // calls Changed, and the menu is rebuilt with the new state.
  const bool isOn = debugger_.traceOptions() & option;
  return {.text = text,
          .run = [this, option, isOn] { debugger_.SetTraceOption(option, !isOn); },
          .checked = isOn};
}

std::vector<MenuAction> DebuggerWindows::TraceOptions() {
  constexpr int kPropertyReads = 0x1, kPropertyWrites = 0x8;
  static constexpr std::pair<const char*, int> kSizes[] = {{"&1K Entries", 1},
                                                           {"&2K Entries", 2},
                                                           {"&8K Entries", 8},
                                                           {"1&6K Entries", 16},
                                                           {"&32K Entries", 32}};
  std::vector<MenuAction> menu;
  // These entries appear only if DebugPlus is set in the main settings; the ones after them are in
  // every trace menu.
  if (debugger_.offersTraceOptions()) {
    menu = {TraceOption("Show Property &GET", kPropertyReads),
            TraceOption("Show Property &SET", kPropertyWrites),
            TraceOption("Trace file &Opens", kTraceOpens),
            TraceOption("File open Fail&ures", kTraceFailedOpens),
            TraceOption("File &IO operation trace", kTraceRecords),
            TraceOption("DebugPlus with &Backtrace", kTraceCallers),
            {}};
  }
  menu.push_back(Switch(Debugger::kTrace, "Log all &Errors", "LogErrors", debugger_.logsErrors));
  menu.push_back(Switch(Debugger::kTrace, "Suppress &Program trace", "SuppressProgramTrace",
                        debugger_.suppressesProgram));
  MenuAction sizes{.text = "Trace List Si&ze"};
  // The entry 2 stands for 2048 lines, which is also the size without a setting. A size such as
  // 3000 from the settings file leaves all entries unchecked.
  for (const auto& [text, thousands] : kSizes)
    sizes.items.push_back(
        {.text = text,
         .run = [this, lines = thousands * 1024] { debugger_.SetTraceSize(lines); },
         .checked = debugger_.traceSize() == thousands * 1024});
  menu.push_back(std::move(sizes));
  return menu;
}

std::vector<MenuAction> DebuggerWindows::WatchOptions() {
  static constexpr std::pair<const char*, int> kParts[] = {
      {"&No data break", 0}, {"&50 byte data break", 50}, {"&100 byte data break", 100}};
  std::vector<MenuAction> menu;
  for (const auto& [text, size] : kParts)
    menu.push_back({.text = text,
                    .run =
                        [this, s = size] {
                          debugger_.watches.partSize = s;
                          // Marks the window as stale, so that Show fetches the watch lines again
                          // with the new size.
                          debugger_.Changed(Debugger::kWatch);
                        },
                    .checked = debugger_.watches.partSize == size});
  return menu;
}

std::vector<MenuAction> DebuggerWindows::EditMenu(Tool tool) {
  const bool isTrace = tool == Debugger::kTrace, isWatch = tool == Debugger::kWatch;
  // Takes the lines from the debugger when it's chosen, so the text can be newer than what the
  // window shows.
  std::vector<MenuAction> menu = {{"&Copy", [this, tool] {
                                     std::string all;
                                     for (const std::string& line : debugger_.LinesOf(tool))
                                       all += line + "\r\n";
                                     system_.SetClipboard(all);
                                   }}};
  if (isTrace) menu.push_back({"&Find", [this] { Find(); }, "Ctrl+F"});
  // Save, Load and the font wait for a dialog, so they run through Later. Find and the Add entries
  // only create a form and can run at once.
  menu.push_back({"&Save to file", [this, tool] { Later([this, tool] { Save(tool); }); }});
  if (!isTrace)
    menu.push_back({"&Load from file", [this, tool] { Later([this, tool] { Load(tool); }); }});
  menu.push_back({isTrace   ? "C&lear trace list"
                  : isWatch ? "C&lear all Watches"
                            : "C&lear all breaks",
                  [this, tool] { debugger_.Clear(tool); }});
  if (isTrace) return menu;
  menu.push_back({isWatch ? "&Add new watch" : "&Add new break",
                  [this, isWatch] { isWatch ? AddWatch() : AddBreakpoint(); }, "Insert"});
  menu.push_back({isWatch ? "&Delete current watch" : "&Delete current break",
                  [this, tool] { Delete(tool); }, "Delete"});
  return menu;
}

std::vector<MenuAction> DebuggerWindows::MenuOf(Tool tool) {
  // A reference into the debugger's own array, so the actions below see and change the current
  // state even if the menu is older.
  Debugger::State& state = debugger_.Of(tool);
  std::vector<MenuAction> options;
  if (tool == Debugger::kTrace) options = TraceOptions();
  if (tool == Debugger::kWatch) options = WatchOptions();
  if (!options.empty()) options.push_back({});
  options.push_back({.text = "&Always on Top",
                     .run = [this, tool, &state] { debugger_.SetOnTop(tool, !state.onTop); },
                     .checked = state.onTop});
  options.push_back(Switch(tool, tool == Debugger::kWatch ? "Auto-&Load" : "Auto-&Start",
                           "Automatic", state.automatic));
  options.push_back({"&Font", [this, tool] { Later([this, tool] { ChooseFont(tool); }); }});
  options.push_back({"E&xit", [this, tool] { debugger_.Close(tool); }});
  return {{.text = "&Options", .items = std::move(options)},
          {.text = "&Edit", .items = EditMenu(tool)}};
}

// --- Actions of the menus ---

// Runs the action after the current events: it may open a dialog and wait for the answer.
void DebuggerWindows::Later(std::function<void()> action) {
  in_.host->waitPoint().After(0, std::move(action));
}

void DebuggerWindows::Ask(
    Tool tool, const char* title, const std::vector<InputForm::Field>& fields,
    std::function<std::optional<InputForm::Fault>(const InputForm::Texts&)> check,
    std::function<void(const InputForm::Texts&)> done) {
  // Remembered so that Close can remove the form together with this tool's window, which must
  // exist here. A new form replaces one that is still open.
  asking_ = tool;
  // check returns the fault to show, with the field and position where it has them, or nothing if
  // the texts can go to done.
  form_ = std::make_unique<InputForm>(system_, windows_[tool].list->frame(), title, fields,
                                      std::move(check), std::move(done));
}

void DebuggerWindows::AddWatch() {
  Ask(
      Debugger::kWatch, "Add watch", {{"Expression", ""}},
      [this](const InputForm::Texts& texts) -> std::optional<InputForm::Fault> {
        if (texts[0].empty()) return InputForm::Fault{.text = "Nothing to add"};
        // The expression is tested before it's added; the position it returns marks the place of
        // the fault in field 0.
        if (const auto place = TypedExpression::Fault(in_, texts[0]))
          return InputForm::Fault{0, *place, "This is not valid from the marked position on"};
        return std::nullopt;
      },
      [this](const InputForm::Texts& texts) {
        debugger_.watches.Add(texts[0]);
        debugger_.Changed(Debugger::kWatch);
      });
}

void DebuggerWindows::ChooseProgram() {
  const std::string name = terminal_.dialogs().AskFile({.title = "Program"});
  // The form may have been closed while the file dialog was open, so it's tested only now. An
  // empty name means that nothing was chosen.
  if (form_ && !name.empty()) form_->SetText(0, name);
}

void DebuggerWindows::AddBreakpoint() {
  // Indexes into the texts, so the order must match the list of fields given to Ask.
  enum { kProgram, kStatement, kTest, kChange };
  const auto definitionOf = [](const InputForm::Texts& texts) {
    // Builds the same kind of text that Load reads from a file: program MENU, statement 100 and
    // test A=1 give "Program=MENU,Statement=100,Test=A=1". If both conditions are filled in, the
    // test is used and the change is left out.
    const std::string place = "Program=" + texts[kProgram] + ",Statement=" + texts[kStatement];
    if (!texts[kTest].empty()) return place + ",Test=" + texts[kTest];
    return texts[kChange].empty() ? place : place + ",Change=" + texts[kChange];
  };
  Ask(
      Debugger::kBreak, "Add breakpoint",
      {{"Program", in_.level->program->name},
       {"Statement", ""},
       {"When true", ""},
       {"When changed", ""}},
      [this, definitionOf](const InputForm::Texts& texts) -> std::optional<InputForm::Fault> {
        // A program name alone isn't enough, and that field is filled in from the start. One of
        // the other three must have text.
        if (texts[kStatement].empty() && texts[kTest].empty() && texts[kChange].empty())
          return InputForm::Fault{kStatement, 0, "Nothing to add"};
        if (!debugger_.breakpoints.Finds(texts[kProgram], texts[kStatement]))
          return InputForm::Fault{kStatement, 0, "Invalid statement reference"};
        for (const size_t field : {kTest, kChange})
          if (const auto place =
                  texts[field].empty() ? std::nullopt : TypedExpression::Fault(in_, texts[field]))
            return InputForm::Fault{field, *place, "This is not valid from the marked position on"};
        // Tested last and on the finished text, because the parts are separated by commas and may
        // be valid one by one but not together.
        if (!Breakpoints::MakesSense(definitionOf(texts)))
          return InputForm::Fault{.text = "This is too long, or a name contains a comma"};
        return std::nullopt;
      },
      [this, definitionOf](const InputForm::Texts& texts) {
        debugger_.breakpoints.Add(definitionOf(texts));
        debugger_.Changed(Debugger::kBreak);
      });
  // Ask has just created form_, so it can be used here. The file dialog is put off until the
  // form's own handler has returned.
  form_->AddBrowse([this] { Later([this] { ChooseProgram(); }); });
}

void DebuggerWindows::Delete(Tool tool) {
  // A program may have shortened the list since it was displayed.
  const int row = windows_[tool].list->selected;
  // Covers a list without a selection, -1, and a row that no longer exists.
  if (row < 0 || static_cast<size_t>(row) >= debugger_.LinesOf(tool).size()) return;
  if (tool == Debugger::kBreak) {
    // LinesOf gives one line for each breakpoint, so the row is its index. Rows of watches must
    // first be turned into the number of a watch; for a negative number nothing is removed.
    debugger_.breakpoints.Remove(static_cast<size_t>(row));
  } else if (const int watch = debugger_.watches.OwnerOf(static_cast<size_t>(row)); watch >= 0) {
    debugger_.watches.Remove(static_cast<size_t>(watch));
  }
  debugger_.Changed(tool);
}

void DebuggerWindows::Find() {
  Ask(
      Debugger::kTrace, "Find", {{"Text", wanted_}},
      [this](const InputForm::Texts& texts) -> std::optional<InputForm::Fault> {
        // Kept even if the text isn't found: it fills the field the next time, and FindNext uses
        // it without asking again.
        wanted_ = texts[0];
        const auto& traced = debugger_.traced();
        const bool isThere = std::ranges::any_of(
            traced, [&](const std::string& line) { return line.find(wanted_) != line.npos; });
        // An empty text would be found in any line, so it's refused separately. The comparison
        // distinguishes upper and lower case.
        if (isThere && !wanted_.empty()) return std::nullopt;
        return InputForm::Fault{.text = "Can't find string: " + wanted_};
      },
      [this](const InputForm::Texts&) { FindNext(); });
}

// Searches from the line after the selected one, and continues at the beginning.
void DebuggerWindows::FindNext() {
  ListWindow& list = *windows_[Debugger::kTrace].list;
  const auto& traced = debugger_.traced();
  const size_t count = traced.size(), from = static_cast<size_t>(list.selected + 1);
  for (size_t i = 0; i < count && !wanted_.empty(); ++i) {
    const size_t at = (from + i) % count;
    if (traced[at].find(wanted_) != std::string::npos) return list.Select(static_cast<int>(at));
  }
}

void DebuggerWindows::ChooseFont(Tool tool) {
  const Font usual = system_.desktop().fixedFont;
  const std::string chosen = terminal_.dialogs().AskFont({.font = usual});
  if (chosen.empty()) return;
  // Stored in the state as well as in the settings, because Open reads it from the state when the
  // window is made again.
  debugger_.Of(tool).font = chosen;
  debugger_.SaveSetting(tool, "Font", chosen);
  const auto wish = ParseFontText(chosen);
  // The window may have been closed while the dialog was open. Text that can't be parsed leaves
  // the current font in place.
  if (wish && windows_[tool].list) windows_[tool].list->SetFont(MakeFont(*wish, {}, usual));
}

void DebuggerWindows::Save(Tool tool) {
  ui::FileQuestion question{.kind = ui::FileQuestion::kSave, .title = "Save to file"};
  question.name = debugger_.Setting(tool, "SaveFile");
  question.filters = {"Debug Files (*.DBG)"};
  // The question below, whether to append, takes the place of the dialog's own.
  question.asksBeforeOverwriting = false;
  const std::string name = terminal_.dialogs().AskFile(question);
  if (name.empty()) return;
  // Asked only if the file exists. Just the first button appends; with any other answer the old
  // contents are replaced.
  const bool appends = FindFile(name) && terminal_.dialogs()
                                                 .Ask({.icon = ui::Question::kQuestionMark,
                                                       .title = "Save to file",
                                                       .text = "Append to existing contents?",
                                                       .buttons = {"&Yes", "&No"},
                                                       .atEscape = 2})
                                                 .button == 1;
  std::string lines;
  if (tool == Debugger::kWatch) {
    // Watches are saved as they were entered, not as the displayed lines with their values, so
    // that Load can add them again.
    for (size_t i = 0; i < debugger_.watches.Count(); ++i) lines += debugger_.watches.At(i) + "\n";
  } else {
    for (const std::string& line : debugger_.LinesOf(tool)) lines += line + "\n";
  }
  try {
    appends ? AppendToFile(name, lines) : WriteWholeFile(name, lines);
    // Reached only if the file was written. Load suggests the same name, as it reads the same
    // setting.
    debugger_.SaveSetting(tool, "SaveFile", name);
  } catch (const OsError& error) {
    Tell(name + ": " + OsErrorText(error.number));
  }
}

void DebuggerWindows::Tell(std::string text) {
  terminal_.dialogs().Ask({.icon = ui::Question::kWarning,
                           .title = "Debugging Environment",
                           .text = std::move(text),
                           .buttons = {"OK"}});
}

void DebuggerWindows::Load(Tool tool) {
  ui::FileQuestion question{.title = "Load from file"};
  question.name = debugger_.Setting(tool, "SaveFile");
  question.filters = {"Debug Files (*.DBG)"};
  const std::string name = terminal_.dialogs().AskFile(question);
  if (name.empty()) return;
  std::string text, refused;
  try {
    text = ReadWholeFile(name);
  } catch (const OsError& error) {
    // Nothing has been added at this point, so a file that can't be read leaves the list as it
    // was.
    return Tell(name + ": " + OsErrorText(error.number));
  }
  // Adds to the present list without clearing it. TakePart shortens rest by one line each time,
  // which ends the loop, and removing '\r' lets files with either kind of line end work.
  for (std::string_view rest = text; !rest.empty();) {
    const std::string_view line = TrimRight(TakePart(rest, "\n"), '\r');
    if (line.empty()) continue;
    if (tool == Debugger::kWatch) debugger_.watches.Add(line);
    // A refused definition doesn't stop the others: it's collected, and one message at the end
    // names them all.
    if (tool == Debugger::kBreak && !debugger_.breakpoints.Add(line))
      refused.append("\n\t").append(line);
  }
  debugger_.Changed(tool);
  if (!refused.empty())
    Tell("The following invalid breakpoint definition is being removed\n" + refused);
}

}  // namespace vlt
