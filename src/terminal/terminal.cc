/*
 * Builds terminals and carries a program's output to the display. The opening functions fill a
 * Parts with a screen, a view and, for a tty, its console and keys; the constructor then adds the
 * input and the dialogs. Written bytes pass through the mnemonic stream to Parts, which changes
 * the screen, tells the view about text and cursor moves, and passes output on to a copy if there
 * is one. Parts::Show brings the view up to date, but does nothing while the terminal is suspended
 * or hung up. Suspend must come before Resume, and nothing revives a terminal after HangUp.
 */
#include "terminal/terminal.h"

#include <algorithm>

#include "base/error.h"
#include "base/text.h"
#include "drawing/mnemonic_data.h"
#include "drawing/window_mnemonics.h"
#include "platform/clock.h"
#include "platform/process.h"
#include "terminal/keyboard_input.h"
#include "terminal/line_dialogs.h"
#include "terminal/script.h"
#include "terminal/stream_view.h"
#include "terminal/terminal_parts.h"
#include "terminal/text_dialogs.h"
#include "terminal/text_forms.h"
#include "terminal/tty_keys.h"
#include "terminal/tty_view.h"

namespace vlt {
namespace {

constexpr uint32_t kBlackOnWhite = 0x70000;
constexpr int kShowInterval = 50;  // milliseconds

// Initial modes of the tty. Pasted text is marked, to distinguish its line ends from typed Enter keys. Arrow
// keys are set to their normal mode, because another program may have changed it. Alt sends ESC before the
// character, because xterm would produce accented letters otherwise. The previous setting of that mode is
// restored at the end.
constexpr std::string_view kGreeting = "\x1b[?2004h\x1b[?1l\x1b[?1036s\x1b[?1036h";
// Besides undoing the greeting, this resets what may have changed in between: colours, a hidden
// cursor, the cursor's shape and mouse reports.
constexpr std::string_view kFarewell =
    "\x1b[0m\x1b[?25h\x1b[0 q\x1b[?1000l\x1b[?1006l\x1b[?2004l\x1b[?1036r";

// COLORTERM takes precedence over TERM. If neither is set or recognized, 16 colours are assumed.
ColourDepth DepthOfTty() {
  std::string colours = EnvironmentValue("COLORTERM").value_or("");
  std::string name = EnvironmentValue("TERM").value_or("");
  if (colours == "truecolor" || colours == "24bit") return ColourDepth::kTrue;
  return name.find("256color") != name.npos ? ColourDepth::k256 : ColourDepth::k16;
}

// GNU screen is the only one that doesn't. Tmux may use the same terminal name.
bool ErasesInColour() {
  const std::string name = EnvironmentValue("TERM").value_or("");
  return !name.starts_with("screen") || EnvironmentValue("TMUX").has_value();
}

}  // namespace

// The attributes given to the screen also decide what Screen::isInWindow returns, so a
// black-on-white terminal counts as a desktop window whatever its kind. In both cases the view
// draws the frames.
Terminal::Parts::Parts(Kind k, WaitPoint& w, int columns, int lines, bool blackOnWhite)
    : kind(k),
      wait(w),
      screen(columns, lines,
             k == Kind::kWindow || blackOnWhite ? Attributes{kBlackOnWhite} : Attributes{}),
      mnemonics(screen, *this) {
  screen.hasOwnFrames = k != Kind::kWindow && !blackOnWhite;
  // In a script, all bytes are data, except keys that a program defines.
  if (kind != Kind::kStream) keys = KeyDefinitions::Usual();
}

// A text terminal must arrive with ttyView, ttyKeys and console already set, because ConnectTty
// uses the first two at once. The other kinds get no forms here, so forms() is null until
// SetForms.
Terminal::Terminal(std::unique_ptr<Parts> parts) : parts_(std::move(parts)) {
  if (kind() == Kind::kText) {
    ConnectTty();
    return;
  }
  if (parts_->isDumb)
    dialogs_ = std::make_unique<LineDialogs>(*this);
  else
    dialogs_ = std::make_unique<Dialogs>();
  if (kind() == Kind::kStream)
    parts_->input = std::make_unique<Script>(*parts_);
  else
    parts_->input = std::make_unique<KeyboardInput>(*parts_);
}

// Connects the view, the keys, the input, the dialogs and the forms through callbacks. They hold
// plain pointers, taken before the unique_ptr is moved; moving it leaves the object itself in
// place, so the pointers stay valid.
void Terminal::ConnectTty() {
  auto typist = std::make_unique<KeyboardInput>(*parts_);
  parts_->ttyView->whereLooked = [t = typist.get()] { return t->WhereLooked(); };
  parts_->ttyKeys->onTyped = [view = parts_->ttyView, t = typist.get()] {
    view->KeyPressed();
    t->KeyPressed();
  };
  parts_->input = std::move(typist);
  auto dialogs = std::make_unique<TextDialogs>(*this);
  parts_->openMenu = [menus = dialogs.get()](char letter) { return menus->OpenMenuOf(letter); };
  dialogs_ = std::move(dialogs);
  auto forms = std::make_unique<TextForms>(parts_->screen, parts_->ring);
  // The clipboard callbacks look up dialogs_ at each call, so dialogs installed later by
  // SetDialogs serve the forms too.
  forms->readClipboard = [this] { return dialogs_->Clipboard(); };
  forms->writeClipboard = [this](std::string_view text) { dialogs_->SetClipboard(text); };
  forms->bell = [this] { view().Bell(); };
  forms->looks = [this]() -> std::string_view {
    const auto& find = parts_->mnemonics.findDefinition;
    const MnemonicDefinition* own = find ? find(MnemonicCode("*T")) : nullptr;
    return own ? std::string_view(own->text) : "";
  };
  parts_->forms = forms.get();
  forms_ = std::move(forms);
}

Terminal::~Terminal() {
  HangUp();
}

// Runs only once, so the destructor may follow an explicit call. Listening stops first, so that no
// input arrives during the last display. isHungUp is set only after that, because Show returns at
// once when it is set. A suspended tty is skipped, since Suspend has already left it.
void Terminal::HangUp() {
  Parts& p = *parts_;
  if (p.isHungUp) return;
  if (p.ttyKeys) p.ttyKeys->StopListening();
  p.view->StopListening();
  try {
    p.Show();
    if (p.ttyView && !p.suspended) p.LeaveTty();
  } catch (const ValueError&) {
    // The last Flush has already reported a full disk.
  }
  p.isHungUp = true;
  p.ring.Clear();
  // Together with the empty ring, this lets a waiting read return the end of input.
  p.ring.ended = true;
  p.view->HangUp();
  if (p.console) p.console->HangUp();
}

void Terminal::SetDialogs(std::unique_ptr<Dialogs> dialogs) {
  dialogs_ = std::move(dialogs);
}

std::unique_ptr<Terminal> Terminal::OpenStandard(WaitPoint& wait) {
  if (!Console::IsThere()) {
    auto parts =
        std::make_unique<Parts>(Kind::kStream, wait, Screen::kLeastColumns, Screen::kLeastLines);
    parts->isDumb = Console::IsDumb();
    parts->view = std::make_unique<StreamView>([p = parts.get()](std::string_view bytes) {
      // The view belongs to the same Parts that p points to, so p is valid whenever the view calls
      // this.
      p->wait.SaveFirst();  // long output is written during the run
      p->streams.Write(bytes);
    });
    return std::unique_ptr<Terminal>(new Terminal(std::move(parts)));
  }
  auto console = std::make_unique<Console>(kGreeting, kFarewell);
  console->TakeRepaintReason();
  ConsoleSize picture = PictureSize(console->Size());
  std::unique_ptr<Terminal> terminal = OpenText(wait, std::move(console), picture, DepthOfTty());
  // The decoder may rely on this only because kGreeting has switched the arrow keys to normal
  // mode. OpenAt sends no such greeting here and leaves the setting alone.
  terminal->parts_->ttyKeys->decoder.hasNormalArrows = true;
  terminal->parts_->ttyView->erasesInColour = ErasesInColour();
  return terminal;
}

std::unique_ptr<Terminal> Terminal::OpenAt(WaitPoint& wait, std::unique_ptr<TerminalLine> line,
                                           int columns, int lines) {
  return OpenText(wait, std::move(line), {columns, lines}, ColourDepth::k16);
}

// The screen gets the size in `picture`, but the view gets the size of the line itself, and the
// two may differ.
std::unique_ptr<Terminal> Terminal::OpenText(WaitPoint& wait, std::unique_ptr<TerminalLine> line,
                                             ConsoleSize picture, ColourDepth depth) {
  auto parts = std::make_unique<Parts>(Kind::kText, wait, picture.columns, picture.rows);
  const ConsoleSize tty = line->Size();
  // The callback looks up the console when it is called, and the console is set only further down.
  // The view must therefore not write anything before that.
  auto view = std::make_unique<TtyView>(
      [p = parts.get()](std::string_view bytes) { p->console->Write(bytes); }, tty.columns,
      tty.rows, depth);
  // The keys keep working with this object after `line` is moved into parts->console, because only
  // the ownership moves.
  parts->ttyKeys = std::make_unique<TtyKeys>(wait, *line, parts->ring);
  KeyDecoder& decoder = parts->ttyKeys->decoder;
  decoder.cellAt = [v = view.get()](Point place) { return v->CellAt(place); };
  decoder.onRefused = [v = view.get()] { v->Bell(); };
  parts->ttyView = view.get();
  parts->view = std::move(view);
  parts->console = std::move(line);
  parts->screen.beforeTakeOver = [p = parts.get()] { p->Show(); };
  // Listening starts last, when the decoder's callbacks and the console are in place.
  parts->ttyKeys->Listen();
  return std::unique_ptr<Terminal>(new Terminal(std::move(parts)));
}

std::unique_ptr<Terminal> Terminal::OpenWith(Kind kind, WaitPoint& wait, int columns, int lines,
                                             std::unique_ptr<View> view, bool blackOnWhite) {
  auto parts = std::make_unique<Parts>(kind, wait, columns, lines, blackOnWhite);
  parts->view = std::move(view);
  parts->copy = parts->view->copy();
  return std::unique_ptr<Terminal>(new Terminal(std::move(parts)));
}

std::unique_ptr<Terminal> Terminal::OpenHidden(WaitPoint& wait, bool awaitsEvents) {
  auto terminal = OpenWith(Kind::kHidden, wait, Screen::kLeastColumns, Screen::kLeastLines,
                           std::make_unique<NullView>());
  terminal->parts_->endsWithRing = !awaitsEvents;
  return terminal;
}

// --- Printing ---

void Terminal::Parts::Print(std::string_view characters) {
  // A line is being typed while program code prints, so the input must first make room for the
  // output.
  if (reading > 0) input->MakeRoom();
  view->Printed(characters);
  isUnread = true;
  // The cursor is to the right of the picture, where only a view of plain lines can follow. The
  // characters are counted but not put on the screen: after 3 characters, a value of 20 becomes
  // 23.
  if (beyond) {
    beyond += static_cast<int>(characters.size());
    return;
  }
  screen.Print(characters);
  if (copy) copy->Print(characters);
}

// Tells a view of plain lines how an action has moved the cursor.
template <typename Action>
void Terminal::Parts::Follow(Action action, bool leavesLine) {
  // The action may close this window, so afterwards the pointer is only compared, never followed.
  // A different window counts as leaving the line even if its cursor has the same position.
  const TextWindow* window = &screen.window();
  int column = window->column(), line = window->line();
  action();
  const TextWindow& now = screen.window();
  const bool isAway = leavesLine || &now != window || now.line() != line;
  if (!isAway && now.column() == column) return;
  // The view counts from the real column, including the part beyond the picture. With the cursor
  // at 79 and 20 beyond, a move to column 10 is reported as from 99 to 10.
  const int from = column + std::exchange(beyond, 0);
  isAway ? view->MovedAway(now.column()) : view->MovedAlong(from, now.column());
}

void Terminal::Parts::Mnemonic(uint16_t code) {
  // A line feed bypasses Follow, because the view must end its line even where the cursor's
  // position doesn't show it.
  if (code == MnemonicCode("LF")) {
    if (reading > 0) input->MakeRoom();
    view->EndedLine();
    beyond = 0;
    screen.LineFeed();
    if (copy) copy->Mnemonic(code);
    return;
  }
  bool clears = code == MnemonicCode("CS") || code == MnemonicCode("FF");
  if (clears) isUnread = false;
  // Clearing counts as leaving the line even if the cursor was at the top left already and doesn't
  // move.
  Follow([&] { mnemonics.Run(code); }, clears);
  if (copy) copy->Mnemonic(code);
}

void Terminal::Parts::MoveTo(int column, int line) {
  constexpr int kWidestPage = 255;
  const TextWindow& window = screen.window();
  const int last = window.lastColumn();
  const bool isPage = kind == Kind::kStream && last + 1 == screen.columns();
  // Plain output may be wider than the picture. In a window of 80 columns, a move to column 100 of
  // the same line leaves the screen's cursor at 79 and sets `beyond` to 21. Column 256 or another
  // line goes to the screen as usual.
  if (isPage && line == window.line() && column > last && column <= kWidestPage) {
    const int from = window.column() + beyond;
    screen.MoveTo(last, line);
    beyond = column - last;
    return view->MovedAlong(from, column);
  }
  Follow([&] { screen.MoveTo(column, line); });
  if (copy) copy->MoveTo(column, line);
}

void Terminal::Parts::MoveToColumn(int column) {
  MoveTo(column, screen.window().line());
}

void Terminal::Parts::WindowMnemonic(uint8_t kind, std::string_view data) {
  const bool hides = kind == window_mnemonic::kShowTerminal && MnemonicData(data).Word() < 0;
  // The view is asked before anything changes, so a refusal leaves the screen and the copy as they
  // were.
  if (hides && view->mayHide && !view->mayHide(data)) return;
  std::string opening;
  Follow([&] { mnemonics.RunWindow(kind, data, opening); });
  if (copy) copy->WindowMnemonic(kind, data);
  // Written last, when the screen and the copy have both handled the mnemonic. A separate stream
  // keeps the state of the terminal's own one intact.
  if (!opening.empty()) MnemonicStream().Write(opening, *this);
}

// Adapts the view to what has happened to the tty and returns true if there was anything. A mere
// change of size needs only the new size; after other reasons, the view and the mouse must be set
// up again too. Without a console there is never a reason.
bool Terminal::Parts::TakeRepaintReason() {
  const RepaintReason wish = console ? console->TakeRepaintReason() : RepaintReason::kNone;
  if (wish == RepaintReason::kNone) return false;
  if (wish != RepaintReason::kResized) {
    ttyView->WasGivenBack();
    ttyKeys->AskForMouseAgain();
  }
  if (wish == RepaintReason::kResumed) ttyView->GoOnBelow();
  const ConsoleSize size = console->Size();
  ttyView->Resized(size.columns, size.rows);
  return true;
}

void Terminal::Parts::Show(bool meanwhile) {
  if (suspended || isHungUp) return;
  wait.SaveFirst();
  TakeRepaintReason();
  // Controls draw their changes into the screen first, otherwise the view would display their old
  // state.
  if (addition) addition->ShowChanges();
  if (meanwhile)
    view->ShowMeanwhile(screen);
  else
    view->Show(screen);
  if (console) console->ShowsPicture(!ttyView->flowing());
  shown = Ticks();
}

void Terminal::Parts::LeaveTty() {
  ttyView->Leave(screen);
  console->ShowsPicture(false);
}

void Terminal::Write(std::string_view bytes) {
  MnemonicStream& stream = parts_->stream;
  // 'RM' also resets an incomplete sequence, which would swallow it otherwise.
  if (stream.IsInside() && bytes.starts_with("\x1bRM")) stream.Reset();
  stream.Write(bytes, *parts_);
  // The view removes the scrolled lines when it displays them. Showing them here limits how many
  // pile up while a program prints without a pause.
  if (parts_->screen.scrolled.size() > 1000) parts_->Show(true);
}

void Terminal::DropUnfinished() {
  parts_->stream.Reset();
}

void Terminal::Mnemonic(uint16_t code) {
  bool header = code == MnemonicCode("mn") || code == MnemonicCode("mx");
  // Drops an incomplete sequence, which would otherwise take the following bytes as its own.
  parts_->stream.Reset();
  if (!header) return parts_->Mnemonic(code);
  // The program prints the rest of the window mnemonic next.
  const char start[] = {27, 'm', static_cast<char>(code)};
  Write({start, sizeof start});
}

void Terminal::BeginLine() {
  if (IsReading()) parts_->input->MakeRoom();
  // The column alone isn't enough: Script::EndLine sets it to 0 after input that wasn't echoed,
  // although the prompt still stands on the output line. The view knows about that.
  if (column() > 0 || parts_->view->IsWithinLine()) Mnemonic(MnemonicCode("LF"));
}

void Terminal::MoveTo(int column, int line) {
  parts_->stream.Reset();
  parts_->MoveTo(column, line);
}
void Terminal::MoveToColumn(int column) {
  parts_->stream.Reset();
  parts_->MoveToColumn(column);
}

void Terminal::SetLook(Attributes look) {
  parts_->screen.window().attributes = look;
  if (parts_->copy) parts_->copy->SetLook(look);
}

void TerminalCopy::SetLook(Attributes look) {
  const auto colour = [](int number) {
    // Two bytes, the high one first: 300 becomes 1 and 44.
    return std::string{static_cast<char>(number >> 8), static_cast<char>(number)};
  };
  WindowMnemonic(window_mnemonic::kAttributes, std::string(1, static_cast<char>(look.word)));
  WindowMnemonic(window_mnemonic::kTextColour, colour(look.foreground()));
  WindowMnemonic(window_mnemonic::kColourBehind, colour(look.background()));
}

void Terminal::DropWindows() {
  Screen& screen = parts_->screen;
  // The numbers are collected first, because dropping a window changes the list. Inserting at the
  // front closes the top window first: 3 below 7 gives 7, 3. Dropping by mnemonic keeps the view
  // and the copy in step.
  std::vector<int> numbers;
  for (const auto& window : screen.windows())
    if (!screen.IsBase(*window)) numbers.insert(numbers.begin(), window->number);
  for (int number : numbers)
    parts_->WindowMnemonic(window_mnemonic::kDrop, std::string(1, static_cast<char>(number)));
}

void Terminal::Flush() {
  parts_->Show();
}

void Terminal::FlushIfDue() {
  bool held = (parts_->mnemonics.terminalSwitches & kHoldUpdates) != 0;
  // Show sets `shown`, so any display, also one by a read, restarts the interval of 50 ms.
  if (!held && Ticks() - parts_->shown >= kShowInterval) parts_->Show(true);
}

// The output is displayed even if the result is false. From the moment `suspended` is set, Show
// does nothing, so the other program's output isn't disturbed; LeaveTty works directly on the view
// and is unaffected.
bool Terminal::Suspend() {
  parts_->Show();
  if (!parts_->console || parts_->suspended || parts_->isHungUp) return false;
  parts_->ttyKeys->StopListening();
  parts_->suspended = true;
  parts_->LeaveTty();
  parts_->console->Suspend();
  return true;
}

void Terminal::Resume() {
  if (!parts_->suspended || parts_->isHungUp) return;
  parts_->suspended = false;
  parts_->console->Resume();
  // A pending reason is dropped, because the size is read and the view restarted right below.
  // Listening resumes last, when the tty is ready again.
  parts_->console->TakeRepaintReason();
  parts_->ttyKeys->MouseIsOff();
  const ConsoleSize size = parts_->console->Size();
  parts_->ttyView->SetTtySize(size.columns, size.rows);
  parts_->ttyView->Restart();
  parts_->ttyKeys->Listen();
}

// --- What it is ---

Terminal::Kind Terminal::kind() const {
  return parts_->kind;
}
bool Terminal::SendsSignals() const {
  // Without a console there is no tty setting to ask, so the answer is true.
  return !parts_->console || parts_->console->SendsSignals();
}
bool Terminal::IsAttended() const {
  // A dumb terminal has the kind of a script, but a user sits at it, so it counts as attended.
  return (parts_->kind != Kind::kStream && parts_->kind != Kind::kHidden) || parts_->isDumb;
}
bool Terminal::IsGone() const {
  return parts_->IsGone();
}
int Terminal::column() const {
  return parts_->screen.window().column();
}
int Terminal::line() const {
  return parts_->screen.window().line();
}
int Terminal::columns() const {
  // The width of the current window, which may be smaller than the picture's in Screen::columns.
  return parts_->screen.window().area().width;
}
int Terminal::lines() const {
  return parts_->screen.window().area().height;
}
void Terminal::SetForms(std::unique_ptr<Forms> forms) {
  forms_ = std::move(forms);
}
std::unique_ptr<TerminalAddition>& Terminal::addition() {
  return parts_->addition;
}
View& Terminal::view() {
  return *parts_->view;
}
Screen& Terminal::screen() {
  return parts_->screen;
}
Mnemonics& Terminal::mnemonics() {
  return parts_->mnemonics;
}
KeyDefinitions& Terminal::keys() {
  return parts_->keys;
}
InputRing& Terminal::ring() {
  return parts_->ring;
}
const MouseState& Terminal::mouse() const {
  return parts_->ring.mouse;
}

}  // namespace vlt
