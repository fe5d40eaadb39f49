// Who waits for a record that somebody holds. Whoever has waited longest comes first.
//
// Each holds a lock byte of his own, apart from those of records: its place says for which record and since when. So
// nobody keeps a list, and a program that is killed is out of it. One who does not come while the record is free, since
// he is busy with something else, is passed after a moment.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/file.h"

namespace vlt {

class RecordQueue {
 public:
  void Join(File& file, uint32_t address);
  std::optional<uint32_t> Leave(File& file) noexcept;  // whose record he has waited for
  bool IsIn() const { return place_.has_value(); }
  bool IsInFor(uint32_t address) const { return place_ && address == address_; }
  // Whether it is worth to look at the record again.
  bool IsTurn(const File& file);
  // For so many milliseconds it is not, unless he is called.
  int Patience() const;

  // Who waits sleeps until he is called by his sign. Others may have the same.
  uint32_t Sign() const { return SignOf(*place_); }
  // The one of him who has waited longest for this record. Everybody's when nobody waits for any.
  static uint32_t Next(const File& file, uint32_t address);
  static bool IsLongAwaited(const File& file, uint32_t address);

 private:
  static uint32_t SignOf(uint64_t place);

  std::optional<uint64_t> place_;
  uint32_t address_ = 0;
  std::optional<uint64_t> first_;  // who is to have the record before him, and doesn't come for it
  int64_t freeSince_ = 0;
};

}  // namespace vlt
