// Part of a file as memory: what one process changes there, all others that map the same part see at
// once. It outlives the processes.
//
// A program that cuts the file off takes such memory away: it reads as zeros from then on. A disk without room may
// refuse a change: the page stays as it was for all others. What is written there is lost, and IsLost tells.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>

#include "platform/file.h"

namespace vlt {

class FileMemory {
 public:
  enum Kind {
    kShared,  // the file must be as long at least; without the right to write it is for reading
    kOwn,     // zeros to begin with, which the file never gets to see
  };

  FileMemory(const File& file, uint64_t offset, size_t size, Kind kind = kShared);
  ~FileMemory();
  FileMemory(const FileMemory&) = delete;
  FileMemory& operator=(const FileMemory&) = delete;

  char* Bytes() const { return bytes_; }
  size_t Size() const { return size_; }
  bool IsLost() const { return isLost_; }
  static uint64_t Losses();  // of all memory, so far

  // Another number behind each start of the machine: what was written before has reached the disk, or not.
  static uint64_t Run();

  // Processes wait there for each other: until the number is no longer the known one, somebody calls them, or the time is
  // over. Each bit calls those who came with it.
  static constexpr uint32_t kEverybody = ~uint32_t{0};
  static void Await(const std::atomic<uint32_t>& number, uint32_t known, int milliseconds,
                    uint32_t who);
  static bool Wake(const std::atomic<uint32_t>& number, uint32_t whom);  // false: nobody was there

  // Changes of such memory, one page after the other. While a full Btrfs lets one change it writes down all others, and
  // wants to be asked for them again: an instruction that changes two at once would never end.
  static void Copy(char* to, const char* from, size_t size);
  static void Clear(char* from, size_t size);

 private:
  friend struct LostMemory;

  char* bytes_;
  size_t size_;
  std::atomic<bool> isLost_ = false;
  FileMemory* next_ = nullptr;  // of all that are mapped
  FileMemory* previous_ = nullptr;
};

}  // namespace vlt
