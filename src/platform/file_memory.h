// Part of a file as shared memory: a change by one process is visible at once to all others that
// map the same part. The memory outlives the processes.
//
// If a program truncates the file, memory beyond the new end reads as zeros from then on. A full
// disk may refuse a change: the page then stays as it was for all others, what is written there is
// lost, and IsLost() returns true.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "platform/file.h"

namespace vlt {

class FileMemory {
 public:
  enum Kind {
    kShared,  // the file must be at least as long; read-only without the right to write
    kOwn,     // zeros at first; never written to the file
  };

  FileMemory(const File& file, uint64_t offset, size_t size, Kind kind = kShared);
  ~FileMemory();
  FileMemory(const FileMemory&) = delete;
  FileMemory& operator=(const FileMemory&) = delete;

  char* Bytes() const { return bytes_; }
  size_t Size() const { return size_; }
  bool IsLost() const { return isLost_; }
  static uint64_t Losses();  // number of lost pages of all objects, so far

  // Returns a number that differs after each start of the machine. What was written before may not
  // have reached the disk.
  static uint64_t Run();

  // Lets processes wait for each other: until `number` is no longer `known`, another process calls
  // Wake(), or the timeout has passed. Wake() wakes those that share a bit with `whom`.
  static constexpr uint32_t kEverybody = ~uint32_t{0};
  static void Await(const std::atomic<uint32_t>& number, uint32_t known, int milliseconds,
                    uint32_t who);
  static bool Wake(const std::atomic<uint32_t>& number, uint32_t whom);  // false: nobody waited

  // Change such memory page by page. While a full Btrfs allows the change of a page, it writes all
  // others back, and these must be requested again: an instruction that changes two pages at once
  // would never end.
  static void Copy(char* to, const char* from, size_t size);
  static void Clear(char* from, size_t size);

 private:
  friend struct LostMemory;

  char* bytes_;
  size_t size_;
  std::atomic<bool> isLost_ = false;
  FileMemory* next_ = nullptr;  // in the list of all mapped memory
  FileMemory* previous_ = nullptr;
};

}  // namespace vlt
