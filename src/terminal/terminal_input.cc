#include "terminal/terminal_input.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "platform/signals.h"
#include "terminal/line_editor.h"
#include "terminal/text_forms.h"
#include "terminal/tty_keys.h"

namespace vlt {
namespace {

constexpr int kBrief = 20, kRecently = 1000;  // milliseconds

class Reading {
 public:
  explicit Reading(int& count) : count_(count) { ++count_; }
  ~Reading() { --count_; }

 private:
  int& count_;
};

int Least(int seen, int all) {
  return seen > 0 ? std::min(seen, all) : all;
}

}  // namespace

// --- Common functions of KeyboardInput and Script ---

LineEditor Terminal::Input::StartLine(const LineRequest& request) const {
  static const Arithmetic usual;
  LineEditor editor(request, request.arithmetic ? *request.arithmetic : usual);
  editor.capitals = (parts_.screen.window().modes & kUpperInput) != 0;
  return editor;
}

bool Terminal::Input::TakeAhead(LineEditor& editor, LineInput& input) {
  std::deque<TypedAhead>& ahead = parts_.ahead;
  while (!ahead.empty()) {
    const TypedAhead next = std::move(ahead.front());
    ahead.pop_front();
    if (next.code == kEditOffer || next.code == kEditLine) {
      editor.Offer(next.text);
      if (next.cursor) editor.SetCursor(static_cast<size_t>(*next.cursor));
      continue;
    }
    if (next.code != kEditGoOn) {
      if (!editor.TakeLine(next.text)) input.end = LineInput::End::kRefused;
      input.control = next.code;
      return true;
    }
    for (char c : next.text) editor.Type(c);
  }
  return false;
}

// --- Which keys are for the program, and which for controls ---

const KeyDefinition* Terminal::Parts::Find(std::string_view key) const {
  const KeyDefinition* ofWindow = screen.window().keys.Find(key);
  return ofWindow ? ofWindow : keys.Find(key);
}

bool Terminal::Parts::IsPrograms(std::string_view key) const {
  const KeyDefinition* definition = Find(key);
  return definition && definition->EndsInput() && !IsMouseEvent(key);
}

// The control with the focus gets all keys that the program hasn't defined. For defined keys, changed values
// are reported to the program first.
bool Terminal::Parts::IsForControls(std::string_view key, bool isPrograms) {
  return ring.Before([&] {
    return isPrograms ? addition && addition->TellFirst(key) : forms && forms->TakeKey(key);
  });
}

// Mouse reports contain positions on the tty, so the picture must take the whole tty.
void Terminal::Parts::AskForMouse() {
  if (!ttyKeys) return;
  const bool isWanted = keys.MouseWanted() || screen.window().keys.MouseWanted() ||
                        (forms && forms->HasControls(screen.window()));
  if (isWanted) screen.TakeOver();
  ttyKeys->AskForMouse(isWanted);
}

bool Terminal::Parts::TakeAltLetter() {
  // An open message box gets the key.
  if (ring.IsWithinEvent() || !screen.covers().empty()) return false;
  const std::optional<char> letter = AltLetterOf(ring.Waiting());
  if (!letter) return false;
  const std::string key = ring.TakeEvent();
  if (openMenu && openMenu(*letter)) return true;
  if (ring.Before([&] { return addition && addition->TakeSpareKey(key); })) return true;
  // Alt+B and Alt+F move by words, as in shells.
  const int word = *letter == 'b' ? kKeyLeft : *letter == 'f' ? kKeyRight : 0;
  ring.PutBack(word ? SpecialKey(kCtrl, word) : key);
  return false;
}

void Terminal::Parts::ForgetKeys() {
  if (addition) addition->InputCleared();
  if (ttyKeys) ttyKeys->Forget();
  view->ForgetKeys();
  ring.Clear();
}

void Terminal::Parts::ClearInput() {
  ForgetKeys();
  std::erase_if(ahead, [](const TypedAhead& line) { return !line.stays; });
}

// Ignored while a text is being printed: its content may come from anywhere, and must not type commands (by
// the numbers of its windows) or answer the next question.
void Terminal::Parts::AnswerInput(std::string_view bytes) {
  if (!stream.IsWriting()) ahead.push_back({std::string(bytes)});
}

// --- The terminal's side ---

bool Terminal::IsReading() const {
  return parts_->reading > 0;
}

bool Terminal::IsTypedAt(int column, int line) const {
  return parts_->input->IsTypedAt({column, line});
}

bool Terminal::IsInUse() const {
  return IsReading() || parts_->view->IsAsked();
}

LineInput Terminal::ReadLine(const LineRequest& request) {
  Reading reading(parts_->reading);
  return parts_->input->ReadLine(request);
}

void Terminal::EndInput() {
  parts_->input->EndLine();
}

std::optional<uint8_t> Terminal::ReadKey(int timeLimit) {
  Parts& p = *parts_;
  Reading reading(p.reading);
  const int64_t end = Ticks() + int64_t{10} * timeLimit;
  std::optional<uint8_t> key = p.input->ReadKey(timeLimit);
  // At the end of the input, waits for the rest of the time. A program that works whenever no key was pressed
  // would otherwise do so without pause.
  for (int64_t left; !key && !SignalPending() && (left = end - Ticks()) > 0;) {
    const auto done = [&] {
      p.Show();
      return SignalPending() || HasInput();
    };
    if (p.wait.Until(done, static_cast<int>(left), Awaited::kUsers) && HasInput())
      key = p.input->ReadKey(0);
  }
  return key;
}

void Terminal::PutEvent(int value) {
  parts_->input->PutEvent(value);
}

void Terminal::PutEventFirst(int value) {
  parts_->input->PutEventFirst(value);
}

bool Terminal::DropEvent(int value) {
  return parts_->input->DropEvent(value);
}

bool Terminal::HasInput() const {
  return !parts_->ring.IsEmpty() || parts_->input->HasMore();
}

void Terminal::AttendInput(bool on) {
  parts_->input->Attend(on);
}

int Terminal::ColumnsInView(int columns) const {
  return Least(parts_->Room().columns, columns);
}
int Terminal::linesInView() const {
  return Least(parts_->Room().rows, lines());
}

void Terminal::AwaitReader() {
  if (kind() == Kind::kWindow && parts_->isUnread && parts_->view->IsVisible()) ReadKey();
}

void Terminal::AwaitKey(const std::function<bool()>& done, bool isAwaited) {
  Parts& p = *parts_;
  std::optional<Reading> reading;
  if (isAwaited) reading.emplace(p.reading);
  if (isAwaited) p.AwaitForeground();
  p.AskForMouse();
  const auto isDone = [&] {
    if (isAwaited) p.AwaitForeground();
    p.Show();
    if (isAwaited) p.input->TypeThere();
    return done() || (!p.ring.IsEmpty() && !p.isHeldBack) || (isAwaited && p.ring.ended);
  };
  if (isAwaited) {
    p.isHeldBack = false;
    p.wait.Until(isDone, WaitPoint::kForever, Awaited::kUsers);
    return;
  }
  // Displays only the result of requests in quick succession.
  FlushIfDue();
  const auto isNext = [&] { return done() || (!p.ring.IsEmpty() && !p.isHeldBack); };
  if (p.wait.Until(isNext, kBrief, Awaited::kTime)) return;
  // A program there that only polls its fields sends the next request soon.
  if (!p.wait.Until(isDone, kRecently, Awaited::kTime)) p.wait.Until(isDone);
}

std::string Terminal::TakeKey(Wanted wanted) {
  Parts& p = *parts_;
  while (!p.ring.IsEmpty()) {
    p.isUnread = false;
    const bool isAlt = AltLetterOf(p.ring.Waiting()).has_value();
    if (isAlt && wanted == Wanted::kNow && p.TakeAltLetter()) continue;
    std::string key = p.ring.TakeEvent();
    const bool isDefined = p.Find(key), isPrograms = p.IsPrograms(key);
    const bool isForms = p.forms && p.forms->HasControls(p.screen.window());
    const bool mayMove = isAlt || (!isDefined && p.addition && !ControlEventOf(key));
    const bool isAwaited =
        wanted == Wanted::kNow || (wanted == Wanted::kAlong && !isForms && !mayMove);
    if (!isAwaited && !isPrograms) {
      p.ring.PutBack(key);
      p.isHeldBack = true;
      return {};
    }
    if (p.IsForControls(key, isPrograms)) continue;
    if (const std::optional<std::string_view> pasted = PastedTextOf(key))
      return p.ring.FirstLineOf(*pasted);
    if (!isDefined && p.ring.Before([&] { return p.addition && p.addition->TakeSpareKey(key); }))
      continue;
    return key;
  }
  return {};
}

bool Terminal::TakeInterrupt(bool isAsked) {
  const bool isKey = IsInterruptKey();
  ClearInterrupt();
  return !(isKey && isAsked && parts_->input->CopiesInForm());
}

void Terminal::TakeTyped() {
  if (parts_->console && !parts_->console->IsGone()) parts_->ttyKeys->ReadInput();
}

void Terminal::TypeAhead(TypedAhead line, bool first) {
  if (first)
    parts_->ahead.push_front(std::move(line));
  else
    parts_->ahead.push_back(std::move(line));
}

void Terminal::Interrupt() {
  parts_->ForgetKeys();
  RequestInterrupt();
}

bool Terminal::HasTypedAhead() const {
  return !parts_->ahead.empty();
}

int64_t Terminal::TypedAheadSize() const {
  size_t size = 0;
  for (const TypedAhead& line : parts_->ahead) size += sizeof line + line.text.size();
  return static_cast<int64_t>(size);
}

}  // namespace vlt
