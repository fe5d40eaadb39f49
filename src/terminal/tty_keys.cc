/*
 * Reads bytes from the tty as they arrive and feeds them to the key decoder. It either listens
 * through watch_ or pauses on restTimer_, and escapeTimer_ limits the wait for the rest of an
 * unfinished key sequence. An id of 0 means that nothing is registered.
 */
#include "terminal/tty_keys.h"

#include <utility>

namespace vlt {
namespace {

constexpr size_t kMuchTypedAhead = size_t{1} << 20;
constexpr int kRest = 50;  // milliseconds

}  // namespace

void TtyKeys::Listen() {
  if (watch_ == 0) watch_ = wait_.OnReadable(line_.Input(), [this] { ReadInput(); });
}

void TtyKeys::StopListening() {
  for (int* number : {&watch_, &escapeTimer_, &restTimer_})
    if (*number != 0) wait_.Forget(std::exchange(*number, 0));
}

// Pauses reading if much more is sent than the program reads, or if another program uses the tty.
void TtyKeys::Rest() {
  StopListening();
  restTimer_ = wait_.After(kRest, [this] {
    // This timer has fired, so StopListening must not forget its id again.
    restTimer_ = 0;
    ring_.Waiting().size() > kMuchTypedAhead || line_.IsOthers() ? Rest() : Listen();
  });
}

void TtyKeys::ReadInput() {
  if (line_.IsOthers()) return Rest();
  if (escapeTimer_ != 0) wait_.Forget(std::exchange(escapeTimer_, 0));
  const std::string bytes = line_.Read();
  if (!bytes.empty() && onTyped) onTyped();
  decoder.Decode(bytes);
  // Checked after decoding, so that the last bytes still count.
  if (line_.IsGone()) return StopListening();
  if (ring_.Waiting().size() > kMuchTypedAhead) return Rest();
  if (decoder.IsWaiting()) {
    escapeTimer_ = wait_.After(KeyDecoder::kEscapeMilliseconds, [this] {
      escapeTimer_ = 0;
      decoder.GiveUp();
    });
  }
}

void TtyKeys::Forget() {
  ReadInput();
  decoder.GiveUp();
}

void TtyKeys::AskForMouseAgain() {
  // Clears the flag first, as AskForMouse writes nothing if the state seems unchanged.
  if (std::exchange(isMouseAsked_, false)) AskForMouse(true);
}

void TtyKeys::AskForMouse(bool isWanted) {
  if (isWanted == isMouseAsked_) return;
  line_.Write(isWanted ? "\x1b[?1000h\x1b[?1006h" : "\x1b[?1006l\x1b[?1000l");
  isMouseAsked_ = isWanted;
}

}  // namespace vlt
