#include "platform/file_memory.h"

#include <sys/mman.h>

#include <utility>

#include "platform/whole_file.h"

namespace vlt {

FileMemory::FileMemory(const File& file, uint64_t offset, size_t size) : size_(size) {
  int rights = file.ReadOnly() ? PROT_READ : PROT_READ | PROT_WRITE;
  void* memory = mmap(nullptr, size, rights, MAP_SHARED, file.Descriptor(), offset);
  if (memory == MAP_FAILED) FailOs();
  bytes_ = static_cast<char*>(memory);
}

FileMemory::FileMemory(FileMemory&& other) noexcept
    : bytes_(std::exchange(other.bytes_, nullptr)), size_(other.size_) {}

FileMemory::~FileMemory() {
  if (bytes_) munmap(bytes_, size_);
}

std::string SystemRun() {
  return ReadWholeFile("/proc/sys/kernel/random/boot_id");
}

}  // namespace vlt
