// Stack memory for the strings of an expression: allocated in sequence and freed all at once.
//
// The statement loop saves a mark when it begins and returns to it before every statement. So a
// result is valid until the end of its statement, even if nested runs begin and end meanwhile.
#pragma once

#include <cassert>
#include <cstring>
#include <memory>
#include <new>
#include <string_view>
#include <vector>

#include "base/error.h"

#ifdef VLT_SANITIZE
#include <sanitizer/asan_interface.h>
#endif

namespace vlt {

// A string that is used after its statement has been overwritten by others. In the sanitizer build,
// freed memory is poisoned, so that such an access is reported.
inline void Close([[maybe_unused]] char* from, [[maybe_unused]] char* to) {
#ifdef VLT_SANITIZE
  __asan_poison_memory_region(from, static_cast<size_t>(to - from));
#endif
}
inline void Open([[maybe_unused]] char* from, [[maybe_unused]] size_t size) {
#ifdef VLT_SANITIZE
  __asan_unpoison_memory_region(from, size);
#endif
}

class Scratch {
 public:
  struct Mark {
    char* top;
    size_t blocks;
  };

  Scratch() : first_(new char[kFirst]), top_(first_.get()), end_(top_ + kFirst) { Close(top_, end_); }
  ~Scratch() { Open(first_.get(), kFirst); }

  char* Allocate(size_t size) {
    if (size <= static_cast<size_t>(end_ - top_)) [[likely]] {
      char* at = top_;
      top_ += size;
      Open(at, size);
      return at;
    }
    return AllocateBlock(size);
  }

  std::string_view Copy(std::string_view text) {
    char* at = Allocate(text.size());
    if (!text.empty()) std::memcpy(at, text.data(), text.size());
    return {at, text.size()};
  }

  Mark Top() const { return {top_, blocks_.size()}; }
  void GoBack(Mark mark) {
    if (blocks_.size() != mark.blocks) [[unlikely]]
      blocks_.resize(mark.blocks);
    assert(mark.top <= top_);
    Close(mark.top, top_);
    top_ = mark.top;
  }

 private:
  static constexpr size_t kFirst = 1 << 20;

  // Data that doesn't fit gets a block of its own, which is freed with the mark below it.
  char* AllocateBlock(size_t size) {
    char* block = new (std::nothrow) char[size];
    if (!block) Fail(Error::Memory);
    blocks_.emplace_back(block);
    return blocks_.back().get();
  }

  std::unique_ptr<char[]> first_;
  char* top_;
  char* end_;
  std::vector<std::unique_ptr<char[]>> blocks_;
};

}  // namespace vlt
