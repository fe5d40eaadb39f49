/*
 * Queues input as one string of bytes, in which a byte other than zero stands alone and a zero
 * byte begins a longer event. Put appends at the end, TakeEvent and TakeByte read at next_, and
 * left_ counts the rest of an event that TakeByte has begun. Mouse positions wait in clicks_ in
 * the order of their events, so taking or putting back a mouse event must move its position too.
 */
#include "terminal/input_ring.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr std::string_view kControl("\0\x80", 2), kPasted("\0\xFC", 2);

// Needs at least one byte.
size_t LengthOfFirst(std::string_view events) {
  if (events.starts_with(kPasted))  // input from a remote client may lack the end mark
    return std::min(events.find('\0', kPasted.size()), events.size() - 1) + 1;
  return events[0] != '\0' ? 1 : events.starts_with(kControl) ? 4 : 3;
}

std::string PastedText(std::string_view text) {
  return std::string(kPasted).append(text) + '\0';
}

}  // namespace

void InputRing::Put(std::string_view bytes) {
  // Bytes already read are dropped only once they fill more than half of the string, so that not
  // every call moves the rest.
  if (next_ > waiting_.size() / 2) waiting_.erase(0, std::exchange(next_, 0));
  waiting_.append(bytes);
  if (onInput) onInput();
}

std::optional<int> ControlEventOf(std::string_view bytes) {
  if (bytes.size() != 4 || !bytes.starts_with(kControl)) return std::nullopt;
  // The outer cast restores the sign: the bytes FF FF become -1.
  return static_cast<int16_t>(static_cast<uint8_t>(bytes[2]) << 8 | static_cast<uint8_t>(bytes[3]));
}

bool IsMouseEvent(std::string_view bytes) {
  return bytes.size() > 1 && bytes[0] == '\0' && (bytes[1] == '\xFF' || bytes[1] == '\xFE');
}

static std::string ControlEvent(int id) {
  return {'\0', '\x80', static_cast<char>(id >> 8), static_cast<char>(id)};
}

void InputRing::PutControlEvent(int id) {
  Put(ControlEvent(id));
}

std::optional<std::string_view> PastedTextOf(std::string_view bytes) {
  if (!bytes.starts_with(kPasted) || !bytes.ends_with('\0')) return std::nullopt;
  return bytes.substr(kPasted.size(), bytes.size() - kPasted.size() - 1);
}

void InputRing::PutPasted(std::string_view text) {
  if (!text.empty()) Put(PastedText(text));
}

std::string InputRing::FirstLineOf(std::string_view pasted) {
  // "ab\rcd" gives "ab\r", and "cd" goes back as a pasted event of its own. Without a return, the
  // whole text is taken.
  const size_t size = std::min(pasted.find('\r'), pasted.size() - 1) + 1;
  if (size < pasted.size()) PutBack(PastedText(pasted.substr(size)));
  return std::string(pasted.substr(0, size));
}

void InputRing::TypePasted() {
  if (!Waiting().starts_with(kPasted)) return;
  const std::string event = TakeEvent();
  const std::optional<std::string_view> pasted = PastedTextOf(event);
  PutBack(pasted ? FirstLineOf(*pasted) : event);
}

void InputRing::PutControlEventFirst(int id) {
  DropControlEvent(id);
  // Goes behind the rest of a begun event, which must stay in one piece.
  waiting_.insert(next_ + left_, ControlEvent(id));
  if (onInput) onInput();
}

bool InputRing::DropControlEvent(int id) {
  const std::string event = ControlEvent(id);
  const size_t at = waiting_.find(event, next_ + left_);
  if (at == std::string::npos) return false;
  waiting_.erase(at, event.size());
  if (IsEmpty()) Clear();
  return true;
}

bool InputRing::HasControlEvent(int id) const {
  return Waiting().find(ControlEvent(id)) != std::string_view::npos;
}

void InputRing::PutEvent(char kind, int code) {
  const char event[] = {'\0', kind, static_cast<char>(code)};
  // The position is stored first, because Put calls onInput, which may take the event at once.
  clicks_.push_back({mouse.column, mouse.line});
  Put({event, sizeof event});
}

void InputRing::TakeClick() {
  if (!IsMouseEvent(Waiting()) || clicks_.empty()) return;
  before_ = {mouse.column, mouse.line};
  mouse.column = clicks_.front().x;
  mouse.line = clicks_.front().y;
  clicks_.pop_front();
}

void InputRing::PutBack(std::string_view bytes) {
  if (bytes.size() > next_) {
    // With 2 bytes read and 5 to put back, 3 more are inserted in front.
    waiting_.insert(0, bytes.size() - next_, '\0');
    next_ = bytes.size();
  }
  next_ -= bytes.size();
  bytes.copy(waiting_.data() + next_, bytes.size());
  // Steps by whole events, so that bytes within a pasted text aren't mistaken for a mouse event.
  for (; !bytes.empty(); bytes.remove_prefix(std::min(LengthOfFirst(bytes), bytes.size())))
    if (IsMouseEvent(bytes)) {
      clicks_.push_front({mouse.column, mouse.line});
      mouse.column = before_.x;
      mouse.line = before_.y;
    }
}

void InputRing::PassOverRest() {
  next_ += std::exchange(left_, 0);
  if (IsEmpty()) Clear();
}

std::string InputRing::TakeEvent() {
  if (!left_) TakeClick();
  std::string event(Waiting().substr(0, LengthOfFirst(Waiting())));
  left_ = 0;
  next_ += event.size();
  if (IsEmpty()) Clear();
  return event;
}

char InputRing::TakeByte() {
  if (!left_) TakeClick();
  // An event of 3 bytes leaves 2, 1 and then 0, and only its first byte takes the click.
  left_ = (left_ ? left_ : LengthOfFirst(Waiting())) - 1;
  char byte = waiting_[next_++];
  if (IsEmpty()) Clear();
  return byte;
}

}  // namespace vlt
