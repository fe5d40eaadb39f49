#include "terminal/keyboard_input.h"

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "platform/clock.h"
#include "platform/signals.h"
#include "terminal/input_field.h"
#include "terminal/key_decoder.h"
#include "terminal/line_editor.h"
#include "terminal/text_forms.h"

namespace vlt {
namespace {

constexpr char kEndKey = 4;  // Ctrl+D ends an empty prompt, as in shells

}  // namespace

// A line that ended by a timeout. If the program asks for the same input again, the user continues with the
// text typed so far.
struct Terminal::KeyboardInput::Begun {
  LineRequest request;
  LineEditor editor;
  Place place;

  // A newly offered text is used only if the user hasn't changed anything.
  bool IsFor(const LineRequest& r, const Place& here) const {
    return place == here && !r.commandPrompt && request.mask == r.mask &&
           request.isNumber == r.isNumber && request.arithmetic == r.arithmetic &&
           (editor.IsChanged() || request.text == r.text);
  }
};

// The line being typed, and its place on the screen.
class Terminal::KeyboardInput::TypedLine {
 public:
  TypedLine(Parts& parts, const LineRequest& r, LineEditor e, bool isShown)
      : request(r),
        editor(std::move(e)),
        field_(parts.screen, editor.MostShown(), parts.copy),
        isShown_(isShown) {
    input.column = field_.column();
    input.line = field_.line();
    if (isShown && !request.commandPrompt) old_ = FindOldValue(request, field_.Written());
  }

  void Draw() { Draw(editor.Shown(), editor.cursor()); }
  // Called after an event handler, which may have printed.
  void DrawAgain() {
    const bool wasAway = field_.ComeBack();
    if (wasAway) input.line = field_.line();
    if (wasAway || !field_.HasCursor()) Draw();
  }
  void MakeRoom() { field_.MakeRoom(); }
  std::optional<Point> Cursor() const { return field_.Cursor(); }
  bool Holds(Point cell) const { return isShown_ && field_.Holds(cell); }

  LineInput Finish(LineInput::End end) {
    const std::string final = editor.Final();
    if (end == LineInput::End::kKey)
      field_.Cover(old_.own);  // Enter alone has emptied the variable
    Draw(final, final.size());
    input.cursor = static_cast<int>(editor.cursor());
    input.end = end;
    // Enter doesn't end a line that the mask rejects. If another key or event ends it, the text is dropped.
    input.changed = editor.IsChanged() && editor.IsComplete();
    if (input.changed || !editor.IsChanged()) input.text = editor.Text();
    return std::move(input);
  }

  const LineRequest& request;
  LineEditor editor;
  LineInput input;

 private:
  // Text printed by the program stays visible until other text replaces it.
  void Draw(std::string_view text, size_t cursor) {
    if (!isShown_) return;
    if (editor.IsChanged() || !text.empty()) field_.Cover(std::max(editor.MaskSize(), old_.any));
    field_.Draw(text, cursor);
  }

  InputField field_;
  const bool isShown_;
  OldValue old_;
};

// --- Waiting for keys ---

Terminal::Input::Waited Terminal::KeyboardInput::WaitForKey(int timeLimit,
                                                            const std::function<void()>& redraw) {
  Waited waited;
  do waited = WaitForInput(timeLimit, redraw);
  while (waited == Waited::kKey && parts_.TakeAltLetter());
  return waited;
}

Terminal::Input::Waited Terminal::KeyboardInput::WaitForInput(int timeLimit,
                                                              const std::function<void()>& redraw) {
  Parts& p = parts_;
  p.isUnread = false;
  if (p.ring.IsUntold()) p.wait.Serve(0, Awaited::kUsers);
  if (!p.ring.IsEmpty()) return Waited::kKey;
  p.AwaitForeground();
  p.AskForMouse();
  p.Show();
  p.view->AwaitsKey();
  bool ended = false;
  const auto done = [&] {
    p.AwaitForeground();
    if (redraw) redraw();
    p.Show();
    ended = EndRequested() || p.IsGone() || (p.ring.ended && p.ring.IsEmpty());
    return (!p.ring.IsEmpty() && !p.ring.IsUntold()) || InterruptPending() || ended;
  };
  if (p.endsWithRing && timeLimit < 0 && !done()) return Waited::kEnd;
  const bool inTime = p.wait.Until(done, Milliseconds(timeLimit), Awaited::kUsers);
  // Delays the next update, so that the program's immediate reaction is displayed at once.
  p.shown = Ticks();
  if (!inTime) return Waited::kTimeLimit;
  if (ended) return Waited::kEnd;
  return InterruptPending() ? TakeInterrupt() : Waited::kKey;
}

Terminal::Input::Waited Terminal::KeyboardInput::TakeInterrupt() {
  const bool isKey = IsInterruptKey();
  // No key was waiting when the wait began. So those in the ring came with the interrupt or after it, and
  // are meant for the next reader.
  ClearInterrupt();
  return isKey ? Waited::kInterruptKey : Waited::kInterrupt;
}

// Returns the part of the screen that the user must see: a control or message box around the cursor, or the
// place of the output while the program is busy. Output of event handlers doesn't move it away from the line
// being typed.
ScrollTarget Terminal::KeyboardInput::WhereLooked() {
  const Screen& screen = parts_.screen;
  if (!screen.covers().empty()) {
    const TextWindow& box = *screen.covers().back();
    ScrollTarget sight{{box.place.column + box.area().column + box.column(),
                        box.place.line + box.area().line + box.line()},
                       box.place,
                       true};
    for (const TextWindow* below : screen.covers()) sight.around = sight.around.With(below->place);
    return sight;
  }
  const Point printing = {screen.cursorColumn(), screen.cursorLine()};
  if (parts_.reading > 0) {
    const std::optional<ScrollTarget> control =
        parts_.forms ? parts_.forms->Focused() : std::nullopt;
    if (control) {
      lastLook_ = {*control, printing};
      return *control;
    }
    lastLook_ = {{printing}, printing};
    if (const std::optional<Point> cursor = typed_ ? typed_->Cursor() : std::nullopt)
      return {*cursor};
  }
  // While a program works without printing, the form stays visible.
  return printing == lastLook_.printing ? lastLook_.control : ScrollTarget{printing};
}

// --- Keys and what they mean ---

bool Terminal::KeyboardInput::Continues(std::string_view begin) const {
  return parts_.screen.window().keys.Continues(begin) || parts_.keys.Continues(begin);
}

// Returns the value of a key. A program may replace an edit code by a value of its own, for all keys with
// that code.
int Terminal::KeyboardInput::ValueOf(const KeyDefinition& definition) const {
  const KeyDefinition* other = parts_.screen.window().keys.FindCode(definition.value);
  if (!other) other = parts_.keys.FindCode(definition.value);
  return other ? other->value : definition.value;
}

void Terminal::KeyboardInput::SplitAltLetter() {
  InputRing& ring = parts_.ring;
  const std::optional<char> letter = AltLetterOf(ring.Waiting());
  if (!letter || !parts_.screen.covers().empty()) return;
  ring.TakeEvent();
  ring.PutBack(std::string{kEscape, *letter});
}

// Reads one key, or as many as the longest matching definition contains.
Terminal::Input::Waited Terminal::KeyboardInput::ReadSequence(int timeLimit, std::string& taken,
                                                              const std::function<void()>& redraw) {
  InputRing& ring = parts_.ring;
  ring.PassOverRest();
  const Waited waited = WaitForKey(timeLimit, redraw);
  if (waited != Waited::kKey) return waited;
  // Without such definitions, the character would be added to the line.
  constexpr std::string_view kEscapeKey("\x1b");
  if (parts_.Find(kEscapeKey) || Continues(kEscapeKey)) SplitAltLetter();
  taken = ring.TakeEvent();
  std::string longer = taken;
  size_t found = parts_.Find(taken) ? taken.size() : 0;
  while (Continues(longer)) {
    // A key that has a definition of its own waits only briefly for others.
    const int patience = found ? KeyDecoder::kEscapeMilliseconds / 10 : timeLimit;
    if (WaitForKey(patience) != Waited::kKey) break;
    longer += ring.TakeEvent();
    if (parts_.Find(longer)) found = longer.size();
  }
  const size_t length = std::max(found, taken.size());
  ring.PutBack(std::string_view(longer).substr(length));
  taken = longer.substr(0, length);
  return Waited::kKey;
}

// Offers Ctrl+C to the control with the focus, unless the program has defined that key. Text terminals have
// no Ctrl+Break, so pressing Ctrl+C several times in a row interrupts the program.
bool Terminal::KeyboardInput::CopiesInForm() {
  constexpr int kInsists = 5;
  const std::string key(1, kInterruptKey);
  if (parts_.Find(key) || !parts_.forms || !parts_.forms->TakeKey(key)) return false;
  if (++copiesInRow_ < kInsists) return true;
  copiesInRow_ = 0;
  return false;
}

std::optional<uint8_t> Terminal::KeyboardInput::ReadKey(int timeLimit) {
  InputRing& ring = parts_.ring;
  switch (WaitForKey(timeLimit)) {
    case Waited::kKey:
      if (ring.IsWithinEvent()) return static_cast<uint8_t>(ring.TakeByte());
      // A Tab queued after the report of a control moves the focus, whatever the program reads.
      if (TerminalAddition* controls = parts_.addition.get()) {
        if (const std::string key = controls->TakeWaitingKey(); !key.empty()) {
          if (ring.Before([&] { return controls->TakeSpareKey(key); })) return ReadKey(timeLimit);
          ring.PutBack(key);
        }
      }
      SplitAltLetter();
      ring.TypePasted();
      return static_cast<uint8_t>(ring.TakeByte());
    case Waited::kInterruptKey:
    case Waited::kInterrupt:
      return static_cast<uint8_t>(kInterruptKey);
    default:
      return std::nullopt;
  }
}

// --- Lines ---

LineInput Terminal::KeyboardInput::ReadLine(const LineRequest& request) {
  if (!request.commandPrompt) return ReadTyped(request);
  const auto promptReads = [this](bool on) {
    if (parts_.addition) parts_.addition->PromptReads(on);
    parts_.view->PromptReads(on);
  };
  promptReads(true);
  FollowSize();
  LineInput input = ReadTyped(request);
  promptReads(false);
  return input;
}

// Programs keep the size with which they began. The prompt uses the available size.
void Terminal::KeyboardInput::FollowSize() {
  if (!parts_.screen.IsBaseAlone()) return;
  parts_.Show();
  const ConsoleSize room = parts_.Room();
  if (room.columns <= 0 || room.rows <= 0) return;
  const ConsoleSize size = PictureSize(room);
  parts_.screen.Resize(size.columns, size.rows);
}

// Views of plain lines aren't told.
void Terminal::KeyboardInput::EndLine() {
  parts_.mnemonics.Run(MnemonicCode("LF"));
  if (parts_.copy) parts_.copy->EndInput();
}

void Terminal::KeyboardInput::MakeRoom() {
  if (typed_) typed_->MakeRoom();
}

// If the line is typed for a program on another machine, only its cursor is known here.
bool Terminal::KeyboardInput::IsTypedAt(Point cell) const {
  return typed_ ? typed_->Holds(cell) : cell.y == parts_.screen.cursorLine();
}

Terminal::KeyboardInput::Place Terminal::KeyboardInput::Here() const {
  const TextWindow& window = parts_.screen.window();
  return {window.serial, window.column(), window.line(),
          !(parts_.mnemonics.outputSwitches & kEchoOff)};
}

LineEditor Terminal::KeyboardInput::Begin(const LineRequest& request) {
  const std::shared_ptr<const Begun> begun = std::move(begun_);
  if (begun && begun->IsFor(request, Here())) return begun->editor;
  LineEditor editor = StartLine(request);
  if (request.cursor) editor.SetCursor(static_cast<size_t>(std::max(0, *request.cursor)));
  return editor;
}

void Terminal::KeyboardInput::TakeEventAhead() {
  if (parts_.ahead.empty() || !parts_.ring.IsEmpty()) return;
  const TypedAhead& next = parts_.ahead.front();
  const bool isEditing =
      next.code == kEditOffer || next.code == kEditLine || next.code == kEditGoOn;
  if (!next.text.empty() || next.code == 0 || isEditing) return;
  PutEvent(next.code);
  parts_.ahead.pop_front();
}

LineInput Terminal::KeyboardInput::ReadTyped(const LineRequest& request) {
  const Place place = Here();
  TypedLine line(parts_, request, Begin(request), place.isShown);
  line.editor.typingOver.inserts = inserts_;
  struct Typing {
    KeyboardInput& typist;
    TypedLine& line;
    TypedLine* const before = std::exchange(typist.typed_, &line);
    ~Typing() {
      typist.typed_ = before;
      typist.inserts_ = line.editor.typingOver.inserts;
    }
  } typing{*this, line};

  if (TakeAhead(line.editor, line.input)) return line.Finish(line.input.end);
  // Keys typed ahead are meant for the window that is active now, even if it wasn't displayed yet.
  if (parts_.addition) parts_.addition->ShowChanges();
  for (;;) {
    line.Draw();
    std::string key;
    const auto whileWaiting = [&] {
      line.DrawAgain();
      TakeEventAhead();
    };
    switch (ReadSequence(request.timeLimit, key, whileWaiting)) {
      case Waited::kKey:
        break;
      case Waited::kTimeLimit:
        begun_ = std::make_shared<Begun>(Begun{request, line.editor, place});
        return line.Finish(LineInput::End::kTimeLimit);
      case Waited::kEnd:
        return line.Finish(LineInput::End::kEndOfInput);
      case Waited::kInterrupt:
        return line.Finish(LineInput::End::kInterrupted);
      case Waited::kInterruptKey:
        if (CopiesInForm()) continue;
        key = kInterruptKey;
        if (!parts_.Find(key)) return line.Finish(LineInput::End::kInterrupted);
    }
    if (const std::optional<LineInput::End> end = TakeKey(line, key)) return line.Finish(*end);
  }
}

// Handles a key. Returns nothing if the line continues.
std::optional<LineInput::End> Terminal::KeyboardInput::TakeKey(TypedLine& line,
                                                               const std::string& key) {
  LineEditor& editor = line.editor;
  const bool isPrompt = line.request.commandPrompt;
  if (isPrompt && key[0] == kEndKey && editor.Text().empty()) {
    line.input.terminator = key;
    return LineInput::End::kEndOfInput;
  }
  if (const std::optional<std::string_view> pasted = PastedTextOf(key)) {
    if (!parts_.IsForControls(key, false)) parts_.ring.PutBack(parts_.ring.FirstLineOf(*pasted));
    return std::nullopt;
  }
  const KeyDefinition* definition = parts_.Find(key);
  if (parts_.IsForControls(key, parts_.IsPrograms(key))) return std::nullopt;
  const auto endWith = [&](int value) {
    line.input.control = value;
    line.input.terminator = key;
    return LineInput::End::kKey;
  };
  if (!definition) {
    if (const std::optional<int> event = ControlEventOf(key))
      return endWith(ValueOf({.value = *event}));
    TakeUndefined(line, key);
    return std::nullopt;
  }
  const int value = ValueOf(*definition);
  const bool recalls = isPrompt && (value == kEditUp || value == kEditDown);
  if (IsEditCode(value) && !recalls) {
    if (!editor.Edit(value)) parts_.view->Bell();
    return std::nullopt;
  }
  if (editor.DropUnfinished()) parts_.view->Bell();
  if (value != 0 || editor.IsComplete()) return endWith(value);
  parts_.view->Bell();
  return std::nullopt;
}

void Terminal::KeyboardInput::TakeUndefined(TypedLine& line, const std::string& key) {
  TerminalAddition* const controls = parts_.addition.get();
  if (parts_.ring.Before([&] { return controls && controls->TakeSpareKey(key); })) return;
  const bool isCharacter =
      key.size() == 1 && static_cast<uint8_t>(key[0]) >= ' ' && key[0] != '\x7F';
  const bool isTyped = isCharacter && line.editor.TypeByHand(key[0]);
  if (!isTyped && !IsMouseEvent(key)) parts_.view->Bell();
}

}  // namespace vlt
