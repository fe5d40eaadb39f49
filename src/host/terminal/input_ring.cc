#include "host/terminal/input_ring.h"

namespace vlt {

void InputRing::Put(std::string_view bytes) {
  waiting_.append(bytes);
  if (onInput) onInput();
}

void InputRing::PutControlEvent(int id) {
  const char event[] = {'\0', '\x80', static_cast<char>(id >> 8), static_cast<char>(id)};
  Put({event, sizeof event});
}

void InputRing::PutEvent(char kind, int code) {
  const char event[] = {'\0', kind, static_cast<char>(code)};
  Put({event, sizeof event});
}

char InputRing::Take() {
  char byte = waiting_[next_++];
  if (IsEmpty()) Clear();
  return byte;
}

}  // namespace vlt
