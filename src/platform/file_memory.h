// Part of a file as memory: what one process changes there, all others that map the same part see at
// once. It outlives the processes, and ends with this run of the system.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "platform/file.h"

namespace vlt {

class FileMemory {
 public:
  // The file must be as long at least, and stay so. Without the right to write it is for reading.
  FileMemory(const File& file, uint64_t offset, size_t size);
  FileMemory(FileMemory&& other) noexcept;
  FileMemory& operator=(FileMemory&&) = delete;
  ~FileMemory();

  char* Bytes() const { return bytes_; }

 private:
  char* bytes_;
  size_t size_;
};

// A text that no other run of the system has.
std::string SystemRun();

}  // namespace vlt
