// How a terminal reads: lines and single keys, from people and from scripts.
#include <algorithm>
#include <utility>

#include "base/encoding.h"
#include "base/number.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/signals.h"
#include "terminal/input_field.h"
#include "terminal/line_editor.h"
#include "terminal/terminal_parts.h"
#include "terminal/text_forms.h"
#include "terminal/tty_view.h"

namespace vlt {
namespace {

constexpr char kEndKey = 4;  // Ctrl+D ends an empty prompt, as in every shell
constexpr size_t kMuchTypedAhead = size_t{1} << 20;
constexpr int kRest = 50, kBrief = 20, kRecently = 1000;  // milliseconds

int Milliseconds(int hundredths) {
  return hundredths < 0 ? WaitPoint::kForever : hundredths * 10;
}

bool IsMouse(std::string_view keys) {
  return keys.size() > 1 && keys[0] == '\0' && (keys[1] == '\xFF' || keys[1] == '\xFE');
}

}  // namespace

// --- Waiting for keys ---

void Terminal::Parts::Listen() {
  if (watch == 0) watch = wait.OnReadable(console->Input(), [this] { TakeKeys(); });
}

void Terminal::Parts::StopListening() {
  if (watch != 0) wait.Forget(std::exchange(watch, 0));
  for (int* timer : {&escapeTimer, &restTimer})
    if (*timer != 0) wait.Forget(std::exchange(*timer, 0));
}

// Whoever sends faster than any program reads has to wait.
void Terminal::Parts::RestFromInput() {
  StopListening();
  restTimer = wait.After(kRest, [this] {
    restTimer = 0;
    ring.Waiting().size() > kMuchTypedAhead ? RestFromInput() : Listen();
  });
}

void Terminal::Parts::TakeKeys() {
  if (escapeTimer != 0) wait.Forget(std::exchange(escapeTimer, 0));
  const std::string bytes = console->Read();
  if (!bytes.empty()) {
    ttyView->KeyPressed();
    copiesInRow = 0;
  }
  decoder.Decode(bytes);
  if (console->IsGone()) return StopListening();
  if (ring.Waiting().size() > kMuchTypedAhead) return RestFromInput();
  if (decoder.IsWaiting()) {
    escapeTimer = wait.After(KeyDecoder::kEscapeMilliseconds, [this] {
      escapeTimer = 0;
      decoder.GiveUp();
    });
  }
}

// A control or a box has what belongs to it around the cursor. While the program is busy, people follow what it prints;
// what an event prints meanwhile leaves them where they type.
Sight Terminal::Parts::WhereLooked() {
  if (!screen.covers().empty()) {
    const TextWindow& box = *screen.covers().back();
    Sight sight{{box.place.column + box.area().column + box.column(),
                 box.place.line + box.area().line + box.line()},
                box.place,
                true};
    for (const TextWindow* below : screen.covers()) sight.around = sight.around.With(below->place);
    return sight;
  }
  const Point printing = {screen.cursorColumn(), screen.cursorLine()};
  if (reading > 0) {
    const std::optional<Sight> control = forms ? forms->Focused() : std::nullopt;
    if (control) {
      lastLook = {*control, printing};
      return *control;
    }
    lastLook = {{printing}, printing};
    if (const std::optional<Point> cursor = typed ? typed->Cursor() : std::nullopt)
      return {*cursor};
  }
  // A program that works without printing draws nobody's eyes away from the form.
  return printing == lastLook.printing ? lastLook.control : Sight{printing};
}

// Without somebody who wants them, mouse reports would only keep people from marking text. They tell places of the tty,
// so the picture must have all of it.
void Terminal::Parts::AskForMouse() {
  bool wanted = keys.MouseWanted() || screen.window().keys.MouseWanted() ||
                (forms && forms->HasControls(screen.window()));
  if (!console || wanted == mouseAsked) return;
  if (wanted) screen.TakeOver();
  console->Write(wanted ? "\x1b[?1000h\x1b[?1006h" : "\x1b[?1006l\x1b[?1000l");
  mouseAsked = wanted;
}

Terminal::Parts::Waited Terminal::Parts::WaitForKey(int timeLimit,
                                                    const std::function<void()>& redraw) {
  isUnread = false;
  if (ring.isUntold) wait.Serve(0);
  if (!ring.IsEmpty()) return Waited::kKey;
  AskForMouse();
  Show();
  view->AwaitsKey();
  bool ended = false;
  auto done = [&] {
    if (redraw) redraw();
    Show();
    const bool isGone = console ? console->IsGone() : view->IsGone();
    ended = EndRequested() || isGone || (ring.ended && ring.IsEmpty());
    return (!ring.IsEmpty() && !ring.isUntold) || InterruptPending() || ended;
  };
  if (kind == Kind::kHidden && !awaitsEvents && timeLimit < 0 && !done()) return Waited::kEnd;
  const bool inTime = wait.Until(done, Milliseconds(timeLimit), Awaited::kPeople);
  shown = Ticks();  // what a program does at once is shown in one go when it waits again
  if (!inTime) return Waited::kTimeLimit;
  if (ended) return Waited::kEnd;
  if (!InterruptPending()) return Waited::kKey;
  const bool isKey = IsInterruptKey();
  ClearInterrupt();
  if (isKey) return Waited::kInterruptKey;
  ForgetKeys();  // what was typed before is not meant for whatever reads next
  return Waited::kInterrupt;
}

// --- Keys and what they mean ---

const KeyDefinition* Terminal::Parts::Find(std::string_view key) const {
  const KeyDefinition* ofWindow = screen.window().keys.Find(key);
  return ofWindow ? ofWindow : keys.Find(key);
}

bool Terminal::Parts::Continues(std::string_view begin) const {
  return screen.window().keys.Continues(begin) || keys.Continues(begin);
}

// A program may give an editing code a value of its own, for every key that has the code.
int Terminal::Parts::ValueOf(const KeyDefinition& definition) const {
  const KeyDefinition* other = screen.window().keys.FindCode(definition.value);
  if (!other) other = keys.FindCode(definition.value);
  return other ? other->value : definition.value;
}

// Reads one key, or as many as the longest definition that they make up.
Terminal::Parts::Waited Terminal::Parts::ReadSequence(int timeLimit, std::string& taken,
                                                      const std::function<void()>& redraw) {
  Waited waited = WaitForKey(timeLimit, redraw);
  if (waited != Waited::kKey) return waited;
  taken = ring.TakeEvent();
  std::string longer = taken;
  size_t found = Find(taken) ? taken.size() : 0;
  while (Continues(longer)) {
    // A key that means something alone waits only a moment for others.
    int patience = found ? KeyDecoder::kEscapeMilliseconds / 10 : timeLimit;
    if (WaitForKey(patience) != Waited::kKey) break;
    longer += ring.TakeEvent();
    if (Find(longer)) found = longer.size();
  }
  size_t length = std::max(found, taken.size());
  ring.PutBack(std::string_view(longer).substr(length));
  taken = longer.substr(0, length);
  return Waited::kKey;
}

// What Ctrl+C is for the control with the focus, unless the program has defined that key. There is no Ctrl+Break here:
// who presses it again and again wants to interrupt.
bool Terminal::Parts::CopiesInForm() {
  constexpr int kInsists = 5;
  const std::string key(1, kInterruptKey);
  if (Find(key) || !forms || !forms->TakeKey(key)) return false;
  if (++copiesInRow < kInsists) return true;
  copiesInRow = 0;
  return false;
}

void Terminal::Parts::ForgetKeys() {
  if (addition) addition->InputCleared();
  if (console) TakeKeys();
  decoder.GiveUp();
  view->ForgetKeys();
  ring.Clear();
}

void Terminal::Parts::ClearInput() {
  ForgetKeys();
  std::erase_if(ahead, [](const TypedAhead& line) { return !line.stays; });
}

// Whoever has made a text may have numbered windows like the letters of a command, to be typed in his name.
void Terminal::Parts::AnswerInput(std::string_view bytes) {
  const auto isNoKey = [](char c) { return static_cast<uint8_t>(c) < '\r'; };
  if (isPrintingText && !std::ranges::all_of(bytes, isNoKey)) return;
  ahead.push_back({std::string(bytes)});
}

LineEditor Terminal::Parts::StartLine(const LineRequest& request) const {
  static const Arithmetic usual;
  LineEditor editor(request, request.arithmetic ? *request.arithmetic : usual);
  editor.capitals = (screen.window().modes & kUpperInput) != 0;
  return editor;
}

// --- A line typed by a person ---

// Takes what waits as if it were typed. True when that ended the line.
bool Terminal::Parts::TakeAhead(LineEditor& editor, LineInput& input) {
  while (!ahead.empty()) {
    TypedAhead next = std::move(ahead.front());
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

// The control with the focus has what the program has not defined for itself, and is told of all else.
bool Terminal::Parts::IsForControls(std::string_view key, bool isPrograms) {
  return ring.Before([&] {
    return isPrograms ? addition && addition->TellFirst(key) : forms && forms->TakeKey(key);
  });
}

LineInput Terminal::Parts::ReadTyped(const LineRequest& request) {
  if (request.commandPrompt && screen.IsBaseAlone()) {
    Show();
    ConsoleSize size = Room();
    if (size.columns > 0 && size.rows > 0) {
      size = PictureSize(size);
      screen.Resize(size.columns, size.rows);
    }
  }
  LineEditor editor = StartLine(request);
  editor.insertMode = insertMode;
  if (request.cursor) editor.SetCursor(static_cast<size_t>(std::max(0, *request.cursor)));

  InputField field(screen, editor.MostShown(), copy);
  bool echo = !(mnemonics.outputSwitches & kEchoOff);
  LineInput input;
  input.column = field.column();
  input.line = field.line();
  auto finish = [&](LineInput::End end) {
    std::string final = editor.Final();
    if (echo) field.Draw(final, final.size());
    insertMode = editor.insertMode;
    input.cursor = static_cast<int>(editor.cursor());
    input.end = end;
    // Enter does not leave what the mask refuses; whatever else ends the line drops it.
    input.changed = editor.IsChanged() && editor.IsComplete();
    if (input.changed || !editor.IsChanged()) input.text = editor.Text();
    return std::move(input);
  };

  if (TakeAhead(editor, input)) return finish(input.end);
  // What was typed ahead is meant for the window that asks now, although nobody has seen it yet.
  if (addition) addition->ShowChanges();
  struct Typing {
    const InputField*& typed;
    const InputField* before;
    ~Typing() { typed = before; }
  } typing{typed, std::exchange(typed, &field)};
  const auto redraw = [&] {
    if (echo && !field.HasCursor()) field.Draw(editor.Shown(), editor.cursor());
  };
  for (;;) {
    if (echo) field.Draw(editor.Shown(), editor.cursor());
    std::string key;
    Waited waited = ReadSequence(request.timeLimit, key, redraw);
    if (waited == Waited::kTimeLimit) return finish(LineInput::End::kTimeLimit);
    if (waited == Waited::kEnd) return finish(LineInput::End::kEndOfInput);
    if (waited == Waited::kInterrupt) return finish(LineInput::End::kInterrupted);
    if (waited == Waited::kInterruptKey) {
      if (CopiesInForm()) continue;
      ForgetKeys();
      key = kInterruptKey;
      if (!Find(key)) return finish(LineInput::End::kInterrupted);
    }

    if (request.commandPrompt && key[0] == kEndKey && editor.Text().empty())
      return finish(LineInput::End::kEndOfInput);
    if (const std::optional<std::string_view> pasted = PastedTextOf(key)) {
      if (!ring.Before([&] { return forms && forms->TakeKey(key); })) ring.PutBack(*pasted);
      continue;
    }
    const KeyDefinition* definition = Find(key);
    const bool isPrograms = definition && definition->EndsInput() && !IsMouse(key);
    if (IsForControls(key, isPrograms)) continue;
    if (const std::optional<int> event = ControlEventOf(key); event && !definition) {
      input.control = ValueOf({.value = *event});
      input.terminator = key;
      return finish(LineInput::End::kKey);
    }
    if (!definition) {
      if (ring.Before([&] { return addition && addition->TakeSpareKey(key); })) continue;
      bool character = key.size() == 1 && static_cast<uint8_t>(key[0]) >= ' ' && key[0] != '\x7F';
      if (!(character && editor.TypeByHand(key[0])) && !IsMouse(key)) view->Bell();
      continue;
    }
    int value = ValueOf(*definition);
    bool recalls = request.commandPrompt && (value == kEditUp || value == kEditDown);
    if (!recalls && IsEditCode(value)) {
      if (!editor.Edit(value)) view->Bell();
      continue;
    }
    if (value == 0 && !editor.IsComplete()) {
      view->Bell();
      continue;
    }
    input.control = value;
    input.terminator = key;
    return finish(LineInput::End::kKey);
  }
}

// --- A line of a script ---

void Terminal::Parts::TakeScript() {
  std::string more = streams.Read();
  scriptEnded = more.empty();
  script.erase(0, std::exchange(scriptAt, 0));
  script += more;
}

void Terminal::Parts::WatchScript() {
  if (!attendsScript || scriptWatch || scriptEnded || scriptAt < script.size()) return;
  scriptWatch = wait.OnReadable(StandardStreams::kInput, [this] {
    wait.Forget(std::exchange(scriptWatch, 0));
    TakeScript();
    if (!scriptEnded && ring.onInput) ring.onInput();
  });
}

// For a program of another machine: its next line, as somebody would type it there.
void Terminal::Parts::TypeScript() {
  const size_t end = script.find('\n', scriptAt);
  if (end == script.npos && !scriptEnded) {
    if (scriptWatch) return;
    scriptWatch = wait.OnReadable(StandardStreams::kInput, [this] {
      wait.Forget(std::exchange(scriptWatch, 0));
      TakeScript();
    });
    return;
  }
  const std::string_view line = std::string_view(script).substr(scriptAt, end - scriptAt);
  ring.ended = scriptAt == script.size();
  scriptAt = std::min(script.size(), end) + (end != script.npos);
  if (!ring.ended) ring.Put(FromUtf8(TrimRight(line, '\r')) + '\r');
}

// Reads more of standard input; false at its end, or when the time is up.
bool Terminal::Parts::FillScript(int timeLimit, Waited& waited) {
  waited = Waited::kEnd;
  if (scriptEnded) return false;
  if (scriptWatch) wait.Forget(std::exchange(scriptWatch, 0));  // it would take the same input
  bool ready = false;
  int number = wait.OnReadable(StandardStreams::kInput, [&ready] { ready = true; });
  const auto done = [&] {
    Show();  // what events have printed
    return ready || SignalWaits();
  };
  bool inTime = wait.Until(done, Milliseconds(timeLimit));
  wait.Forget(number);
  if (!inTime) waited = Waited::kTimeLimit;
  if (InterruptPending()) waited = Waited::kInterrupt;
  if (!ready) return false;
  TakeScript();
  return !scriptEnded;
}

// The first key in the line that the program has given a value; its place, or the line's length.
size_t Terminal::Parts::FindDefinedKey(std::string_view line, const KeyDefinition*& found) const {
  found = nullptr;
  if (keys.all().empty() && screen.window().keys.all().empty()) return line.size();
  for (size_t at = 0; at < line.size(); ++at)
    for (size_t length = KeyDefinitions::kLongestKey; length > 0; --length)
      if ((found = Find(line.substr(at, length)))) return at;
  return line.size();
}

LineInput Terminal::Parts::ReadScript(const LineRequest& request) {
  LineInput input;
  input.column = screen.window().column();
  input.line = screen.window().line();
  LineEditor editor = StartLine(request);
  bool ended = TakeAhead(editor, input);
  if (!ended) {
    Show();
    size_t end;
    while ((end = script.find('\n', scriptAt)) == script.npos) {
      Waited waited;
      if (FillScript(request.timeLimit, waited)) continue;
      if (waited == Waited::kTimeLimit) input.end = LineInput::End::kTimeLimit;
      if (waited == Waited::kInterrupt) input.end = LineInput::End::kInterrupted;
      if (waited == Waited::kEnd && scriptAt == script.size())
        input.end = LineInput::End::kEndOfInput;
      if (input.end != LineInput::End::kKey) return input;
      end = script.size();
      break;
    }
    std::string_view line = std::string_view(script).substr(scriptAt, end - scriptAt);
    const KeyDefinition* key;
    size_t length = FindDefinedKey(line, key);
    scriptAt = key ? scriptAt + length + key->key.size() : std::min(script.size(), end + 1);
    if (key) {
      input.control = key->value;
      input.terminator = key->key;
    }
    line = line.substr(0, length);
    if (line.ends_with('\r')) line.remove_suffix(1);
    std::string text = FromUtf8(line);
    // A plain line needs no editor, and scripts are long.
    if (request.limit == 0 && request.mask.empty() && editor.Text().empty()) {
      input.changed = !text.empty();
      input.text = editor.capitals ? MapBytes(text, kUpperCase) : std::move(text);
      return input;
    }
    if (!editor.TakeLine(text)) input.end = LineInput::End::kRefused;
  }
  input.changed = editor.IsChanged();
  input.text = editor.Text();
  return input;
}

// --- The terminal's side ---

namespace {

class Reading {
 public:
  explicit Reading(int& count) : count_(count) { ++count_; }
  ~Reading() { --count_; }

 private:
  int& count_;
};

}  // namespace

bool Terminal::IsReading() const {
  return parts_->reading > 0;
}

LineInput Terminal::ReadLine(const LineRequest& request) {
  Reading reading(parts_->reading);
  if (parts_->kind != Kind::kStream) {
    const auto promptReads = [&](bool on) {
      if (!request.commandPrompt) return;
      if (parts_->addition) parts_->addition->PromptReads(on);
      parts_->view->PromptReads(on);
    };
    promptReads(true);
    LineInput input = parts_->ReadTyped(request);
    promptReads(false);
    return input;
  }
  LineInput input = parts_->ReadScript(request);
  parts_->WatchScript();
  return input;
}

static int Least(int seen, int all) {
  return seen > 0 ? std::min(seen, all) : all;
}

int Terminal::ColumnsInView(int columns) const {
  return Least(parts_->Room().columns, columns);
}
int Terminal::linesInView() const {
  return Least(parts_->Room().rows, lines());
}

void Terminal::AwaitReader() {
  if (kind() == Kind::kWindow && parts_->isUnread) ReadKey();
}

bool Terminal::HasInput() const {
  return !parts_->ring.IsEmpty() || parts_->scriptAt < parts_->script.size();
}

void Terminal::AttendInput(bool on) {
  parts_->attendsScript = on && parts_->kind == Kind::kStream;
  parts_->WatchScript();
}

// A stream shows nothing of what it reads, so there is no line to end, nor does a view of plain lines
// hear of it.
void Terminal::EndInput() {
  if (parts_->kind == Kind::kStream) return;
  parts_->mnemonics.Run(MnemonicCode("LF"));
  if (parts_->copy) parts_->copy->EndInput();
}

std::optional<uint8_t> Terminal::ReadKey(int timeLimit) {
  Parts& p = *parts_;
  Reading reading(p.reading);
  if (p.kind != Kind::kStream) {
    switch (p.WaitForKey(timeLimit)) {
      case Parts::Waited::kKey:
        if (p.ring.IsWithinEvent()) return static_cast<uint8_t>(p.ring.Take());
        // A Tab that waits behind what a control has told moves on there, whoever reads.
        if (const std::string key = p.addition ? p.addition->TakeWaitingKey() : ""; !key.empty()) {
          if (p.ring.Before([&] { return p.addition->TakeSpareKey(key); }))
            return ReadKey(timeLimit);
          p.ring.PutBack(key);
        }
        p.ring.TypePasted();
        return static_cast<uint8_t>(p.ring.Take());
      case Parts::Waited::kInterruptKey:
        p.ForgetKeys();
        [[fallthrough]];
      case Parts::Waited::kInterrupt:
        return static_cast<uint8_t>(kInterruptKey);
      default:
        return std::nullopt;
    }
  }
  p.Show();
  Parts::Waited waited;
  while (p.scriptAt == p.script.size())
    if (!p.FillScript(timeLimit, waited)) return std::nullopt;
  std::string_view rest = std::string_view(p.script).substr(p.scriptAt);
  const std::string_view all = rest;
  NextUtf8(rest);
  const char c = FromUtf8(all.substr(0, all.size() - rest.size()))[0];
  p.scriptAt += all.size() - rest.size();
  return static_cast<uint8_t>(c == '\n' ? '\r' : c);
}

void Terminal::AwaitKey(const std::function<bool()>& done, bool isAwaited) {
  Parts& p = *parts_;
  std::optional<Reading> reading;
  if (isAwaited) reading.emplace(p.reading);
  p.AskForMouse();
  const auto isDone = [&] {
    p.Show();
    if (p.kind == Kind::kStream && isAwaited && p.ring.IsEmpty()) p.TypeScript();
    return done() || (!p.ring.IsEmpty() && !p.isHeldBack) || (isAwaited && p.ring.ended);
  };
  if (isAwaited) {
    p.isHeldBack = false;
    p.wait.Until(isDone, WaitPoint::kForever, Awaited::kPeople);
    return;
  }
  // Of requests that follow each other closely people see the result.
  FlushNowAndThen();
  const auto isNext = [&] { return done() || (!p.ring.IsEmpty() && !p.isHeldBack); };
  if (p.wait.Until(isNext, kBrief, Awaited::kTime)) return;
  // A program there that only looks at its fields has the next request soon.
  if (!p.wait.Until(isDone, kRecently, Awaited::kTime)) p.wait.Until(isDone);
}

std::string Terminal::TakeKey(bool isAsked) {
  Parts& p = *parts_;
  while (!p.ring.IsEmpty()) {
    p.isUnread = false;
    std::string key = p.ring.TakeEvent();
    const KeyDefinition* definition = p.Find(key);
    const bool isPrograms = definition && definition->EndsInput() && !IsMouse(key);
    const bool mayMove = !definition && p.addition && !ControlEventOf(key);
    if (!isAsked && !isPrograms &&
        (mayMove || (p.forms && p.forms->HasControls(p.screen.window())))) {
      p.ring.PutBack(key);
      p.isHeldBack = true;
      return {};
    }
    if (p.IsForControls(key, isPrograms)) continue;
    if (const std::optional<std::string_view> pasted = PastedTextOf(key)) {
      p.ring.PutBack(*pasted);
      continue;
    }
    if (!definition && p.ring.Before([&] { return p.addition && p.addition->TakeSpareKey(key); }))
      continue;
    return key;
  }
  return {};
}

bool Terminal::TakeInterrupt(bool isAsked) {
  const bool isKey = IsInterruptKey();
  ClearInterrupt();
  return !(isKey && isAsked && parts_->CopiesInForm());
}

void Terminal::TakeTyped() {
  if (parts_->console && !parts_->console->IsGone()) parts_->TakeKeys();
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

void Terminal::PutEvent(int value) {
  if (parts_->kind == Kind::kStream)
    TypeAhead({"", value});
  else
    parts_->ring.PutControlEvent(value);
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
