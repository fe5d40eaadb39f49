// Memory for caches. The first touch of each page of it costs a fault, on some machines as much time as
// reading what goes there; so large pieces come in large pages, where the system has them.
#pragma once

#include <cstddef>
#include <memory_resource>

namespace vlt {

class LargeMemory : public std::pmr::memory_resource {
 private:
  void* do_allocate(size_t bytes, size_t alignment) override;
  void do_deallocate(void* memory, size_t bytes, size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

// Lets the heap take so many bytes at once, for whoever is about to need them bit by bit.
void TakeMemoryAhead(size_t bytes);

}  // namespace vlt
