// The queue for a locked record: the channel that has waited longest gets it first.
//
// Each waiting channel holds a lock byte of its own, apart from the locks of records. The place of the byte says which
// record it waits for, and since when. So there is no list to maintain, and a killed program leaves the queue by
// itself. A channel that doesn't come while the record is free, because its program is busy, is passed over after a
// moment.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/file.h"

namespace vlt {

class RecordQueue {
 public:
  void Join(File& file, uint32_t address);
  std::optional<uint32_t> Leave(File& file) noexcept;  // returns the record that it waited for
  bool IsIn() const { return place_.has_value(); }
  bool IsInFor(uint32_t address) const { return place_ && address == address_; }
  // Returns true if it is worth trying to lock the record now.
  bool IsTurn(const File& file);
  // Returns for how many milliseconds it is not worth trying, unless the channel is woken.
  int RetryDelay() const;

  // A waiting channel sleeps until its bit is woken. Several channels may share a bit.
  uint32_t WakeBit() const { return WakeBitOf(*place_); }
  // Returns the bit of the channel that has waited longest for this record. If nobody waits for it: 0, or all bits if
  // nobody waits for any record of the file.
  static uint32_t Next(const File& file, uint32_t address);
  static bool IsLongAwaited(const File& file, uint32_t address);

 private:
  static uint32_t WakeBitOf(uint64_t place);

  std::optional<uint64_t> place_;
  uint32_t address_ = 0;
  // The first channel in the queue, while the record is free and that channel doesn't come for it.
  std::optional<uint64_t> first_;
  int64_t freeSince_ = 0;
};

}  // namespace vlt
