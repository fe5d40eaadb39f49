#include "platform/large_memory.h"

#include <sys/mman.h>

#include <algorithm>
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
  madvise(memory, bytes, MADV_HUGEPAGE);  // no more than a wish
  return memory;
}

void LargeMemory::do_deallocate(void* memory, size_t bytes, size_t alignment) {
  if (bytes >= kLargePage) alignment = std::max(alignment, kLargePage);
  ::operator delete(memory, std::align_val_t(alignment));
}

}  // namespace vlt
