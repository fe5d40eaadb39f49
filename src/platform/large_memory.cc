#include "platform/large_memory.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>

namespace vlt {
namespace {

constexpr size_t kLargePage = size_t{2} << 20;

size_t RoundUp(size_t bytes) {
  return (bytes + kLargePage - 1) / kLargePage * kLargePage;
}

}  // namespace

void* LargeMemory::do_allocate(size_t bytes, size_t alignment) {
  if (bytes < kLargePage) return ::operator new(bytes, std::align_val_t(alignment));
  bytes = RoundUp(bytes);
  void* memory = ::operator new(bytes, std::align_val_t(std::max(alignment, kLargePage)));
  madvise(memory, bytes, MADV_HUGEPAGE);  // only a hint
  return memory;
}

void LargeMemory::do_deallocate(void* memory, size_t bytes, size_t alignment) {
  if (bytes >= kLargePage) alignment = std::max(alignment, kLargePage);
  ::operator delete(memory, std::align_val_t(alignment));
}

uint64_t MachineMemory() {
  return static_cast<uint64_t>(sysconf(_SC_PHYS_PAGES)) *
         static_cast<uint64_t>(sysconf(_SC_PAGESIZE));
}

void KeepFreedMemory() {
  constexpr int kLargestKept = 16 << 20;
  mallopt(M_MMAP_THRESHOLD, kLargestKept);
  mallopt(M_TRIM_THRESHOLD, 2 * kLargestKept);
}

void TakeMemoryAhead(size_t bytes) {
  constexpr size_t kPage = 4096;
  void* const memory = std::malloc(bytes);
  void* pages = memory;
  if (std::align(kPage, kPage, pages, bytes)) {
    bytes -= bytes % kPage;
    madvise(pages, bytes, MADV_HUGEPAGE);
    madvise(pages, bytes, MADV_POPULATE_WRITE);
  }
  std::free(memory);
}

}  // namespace vlt
