#include "terminal/script.h"

#include <algorithm>
#include <utility>

#include "base/encoding.h"
#include "base/text.h"
#include "platform/signals.h"
#include "terminal/line_editor.h"

namespace vlt {

void Terminal::Script::ReadInput() {
  const std::string more = parts_.streams.Read();
  hasEnded_ = more.empty();
  text_.erase(0, std::exchange(at_, 0));
  text_ += more;
}

void Terminal::Script::Attend(bool on) {
  isAttended_ = on;
  Watch();
}

void Terminal::Script::Watch() {
  if (isAttended_ && !hasEnded_ && !HasMore()) TakeNext();
}

void Terminal::Script::TakeNext() {
  if (watch_) return;
  watch_ = parts_.wait.OnReadable(StandardStreams::kInput, [this] {
    parts_.wait.Forget(std::exchange(watch_, 0));
    ReadInput();
    if (isAttended_ && !hasEnded_ && parts_.ring.onInput) parts_.ring.onInput();
  });
}

// Sends the next line of the script to a program on another machine, as if typed.
void Terminal::Script::TypeThere() {
  InputRing& ring = parts_.ring;
  if (!ring.IsEmpty()) return;
  const size_t end = text_.find('\n', at_);
  if (end == text_.npos && !hasEnded_) return TakeNext();
  const std::string_view line = std::string_view(text_).substr(at_, end - at_);
  ring.ended = !HasMore();
  at_ = std::min(text_.size(), end) + (end != text_.npos);
  if (!ring.ended) ring.Put(FromUtf8(TrimRight(line, '\r')) + '\r');
}

// Reads more of standard input. Returns false at its end or on a timeout.
bool Terminal::Script::Fill(int timeLimit, Waited& waited) {
  waited = Waited::kEnd;
  if (hasEnded_) return false;
  WaitPoint& wait = parts_.wait;
  if (watch_) wait.Forget(std::exchange(watch_, 0));  // the watch would take the same input
  bool ready = false;
  const int number = wait.OnReadable(StandardStreams::kInput, [&ready] { ready = true; });
  const auto done = [&] {
    parts_.Show();  // output of event handlers
    return ready || SignalPending();
  };
  const bool inTime = wait.Until(done, Milliseconds(timeLimit));
  wait.Forget(number);
  if (!inTime) waited = Waited::kTimeLimit;
  if (InterruptPending()) waited = Waited::kInterrupt;
  if (!ready) return false;
  ReadInput();
  return !hasEnded_;
}

LineInput Terminal::Script::ReadLine(const LineRequest& request) {
  LineInput input = Read(request);
  Watch();
  return input;
}

// The line that was read isn't echoed, so the next output follows the prompt. Columns count from there.
void Terminal::Script::EndLine() {
  TextWindow& window = parts_.screen.window();
  window.MoveTo(0, window.line());
}

LineInput Terminal::Script::Read(const LineRequest& request) {
  LineInput input;
  input.column = parts_.screen.window().column();
  input.line = parts_.screen.window().line();
  LineEditor editor = StartLine(request);
  if (!TakeAhead(editor, input)) {
    parts_.Show();
    const std::optional<size_t> end = FindLineEnd(request.timeLimit, input);
    if (!end) return input;
    std::string text = FromUtf8(CutLine(*end, input));
    // Fast path without an editor, because scripts are long.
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

// Returns the end of the next line, or nothing if there is none. `input` then contains the reason.
std::optional<size_t> Terminal::Script::FindLineEnd(int timeLimit, LineInput& input) {
  size_t end;
  while ((end = text_.find('\n', at_)) == text_.npos) {
    Waited waited;
    if (Fill(timeLimit, waited)) continue;
    if (waited == Waited::kTimeLimit) input.end = LineInput::End::kTimeLimit;
    if (waited == Waited::kInterrupt) input.end = LineInput::End::kInterrupted;
    if (waited == Waited::kEnd && !HasMore()) input.end = LineInput::End::kEndOfInput;
    if (input.end != LineInput::End::kKey) return std::nullopt;
    return text_.size();
  }
  return end;
}

// Returns the next line. It also ends at the first key for which the program has defined a value.
std::string_view Terminal::Script::CutLine(size_t end, LineInput& input) {
  std::string_view line = std::string_view(text_).substr(at_, end - at_);
  size_t next = std::min(text_.size(), end + 1);
  if (const auto [place, key] = FindDefinedKey(line); key) {
    input.control = key->value;
    input.terminator = key->key;
    next = at_ + place + key->key.size();
    line = line.substr(0, place);
  }
  at_ = next;
  return line.ends_with('\r') ? line.substr(0, line.size() - 1) : line;
}

std::pair<size_t, const KeyDefinition*> Terminal::Script::FindDefinedKey(
    std::string_view line) const {
  if (parts_.keys.all().empty() && parts_.screen.window().keys.all().empty()) return {};
  for (size_t at = 0; at < line.size(); ++at)
    for (size_t length = KeyDefinitions::kLongestKey; length > 0; --length)
      if (const KeyDefinition* key = parts_.Find(line.substr(at, length))) return {at, key};
  return {};
}

std::optional<uint8_t> Terminal::Script::ReadKey(int timeLimit) {
  parts_.Show();
  Waited waited;
  while (!HasMore())
    if (!Fill(timeLimit, waited)) return std::nullopt;
  std::string_view rest = std::string_view(text_).substr(at_);
  const std::string_view all = rest;
  NextUtf8(rest);
  const size_t length = all.size() - rest.size();
  at_ += length;
  const char c = FromUtf8(all.substr(0, length))[0];
  return static_cast<uint8_t>(c == '\n' ? '\r' : c);
}

}  // namespace vlt
