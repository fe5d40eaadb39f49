// Memory for caches. The first access to each page costs a page fault, on some machines as much
// time as reading the data for it. So large blocks use large pages, if the system has them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>

namespace vlt {

class LargeMemory : public std::pmr::memory_resource {
 private:
  void* do_allocate(size_t bytes, size_t alignment) override;
  void do_deallocate(void* memory, size_t bytes, size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

uint64_t MachineMemory();  // in bytes

// From now on, the heap keeps up to 32 MB of freed memory. Otherwise, tables and long strings that
// come and go would get their memory from the system page by page each time. Only for a process
// that is entirely ours.
void KeepFreedMemory();

// Lets the heap take that many bytes at once, for code that will soon need them in small parts. The
// heap keeps them only after KeepFreedMemory().
void TakeMemoryAhead(size_t bytes);

}  // namespace vlt
