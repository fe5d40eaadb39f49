#include "terminal/input_ring.h"

namespace vlt {

void InputRing::Put(std::string_view bytes) {
  if (next_ > waiting_.size() / 2) waiting_.erase(0, std::exchange(next_, 0));
  waiting_.append(bytes);
  if (!onInput) return;
  isUntold = true;
  onInput();
}

std::optional<int> ControlEventOf(std::string_view bytes) {
  if (bytes.size() != 4 || bytes[0] != '\0' || bytes[1] != '\x80') return std::nullopt;
  return static_cast<int16_t>(static_cast<uint8_t>(bytes[2]) << 8 | static_cast<uint8_t>(bytes[3]));
}

static std::string ControlEvent(int id) {
  return {'\0', '\x80', static_cast<char>(id >> 8), static_cast<char>(id)};
}

void InputRing::PutControlEvent(int id) {
  Put(ControlEvent(id));
}

bool InputRing::HasControlEvent(int id) const {
  return Waiting().find(ControlEvent(id)) != std::string_view::npos;
}

void InputRing::PutEvent(char kind, int code) {
  const char event[] = {'\0', kind, static_cast<char>(code)};
  Put({event, sizeof event});
}

void InputRing::PutBack(std::string_view bytes) {
  if (bytes.size() > next_) {
    waiting_.insert(0, bytes.size() - next_, '\0');
    next_ = bytes.size();
  }
  next_ -= bytes.size();
  bytes.copy(waiting_.data() + next_, bytes.size());
}

char InputRing::Take() {
  char byte = waiting_[next_++];
  if (IsEmpty()) Clear();
  return byte;
}

}  // namespace vlt
