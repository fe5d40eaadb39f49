// A compact set of many short strings, such as keys. Each string costs only a few additional bytes.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace vlt {

class TextSet {
 public:
  bool IsEmpty() const { return count_ == 0; }
  bool Contains(std::string_view text) const {
    const uint64_t at = slots_.empty() ? 0 : slots_[SlotOf(text)];
    return at != 0 && entries_[at] == kIn;
  }

  // Insert and Remove return true if they have changed the set.
  bool Insert(std::string_view text) {
    if (used_ * 4 >= slots_.size() * 3) Grow();
    uint64_t& at = slots_[SlotOf(text)];
    if (at != 0) return Switch(at, kIn);
    at = entries_.size();
    entries_ += kIn;
    AppendBig<uint32_t>(entries_, static_cast<uint32_t>(text.size()));
    entries_ += text;
    ++used_;
    ++count_;
    return true;
  }
  bool Remove(std::string_view text) {
    const uint64_t at = slots_.empty() ? 0 : slots_[SlotOf(text)];
    return at != 0 && Switch(at, kOut);
  }

 private:
  // Format of an entry: kIn or kOut, the length of the string in 4 bytes, and the string. A removed
  // string keeps its entry (kOut), in case it is inserted again.
  static constexpr char kIn = '+', kOut = '-';
  static constexpr size_t kHead = 5;

  std::string_view TextAt(uint64_t at) const {
    return std::string_view(entries_).substr(at + kHead, ReadBig<uint32_t>(&entries_[at + 1]));
  }
  bool Switch(uint64_t at, char state) {
    if (entries_[at] == state) return false;
    entries_[at] = state;
    count_ += state == kIn ? 1 : -1;
    return true;
  }

  // Returns the slot of the string, or the free slot where it belongs.
  size_t SlotOf(std::string_view text) const {
    const size_t mask = slots_.size() - 1;
    size_t slot = std::hash<std::string_view>()(text) & mask;
    while (slots_[slot] != 0 && TextAt(slots_[slot]) != text) slot = (slot + 1) & mask;
    return slot;
  }
  void Grow() {
    constexpr size_t kFirst = 16;
    slots_.assign(slots_.empty() ? kFirst : slots_.size() * 2, 0);
    for (uint64_t at = 1; at < entries_.size(); at += kHead + TextAt(at).size())
      slots_[SlotOf(TextAt(at))] = at;
  }

  std::string entries_ = " ";    // the first entry begins at 1
  std::vector<uint64_t> slots_;  // offsets of the entries; 0: free
  size_t used_ = 0;              // occupied slots
  size_t count_ = 0;
};

}  // namespace vlt
