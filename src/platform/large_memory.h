// Memory for caches. The first touch of each page of it costs a fault, on some machines as much time as
// reading what goes there; so large pieces come in large pages, where the system has them.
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

// From now on the heap keeps up to 32 MB of what is freed. Else tables and long texts that come and go would each
// time come from the system page by page. For a process that is ours alone.
void KeepFreedMemory();

// Lets the heap take so many bytes at once, for whoever is about to need them bit by bit. It keeps them only
// behind KeepFreedMemory.
void TakeMemoryAhead(size_t bytes);

}  // namespace vlt
