// Keeps an update of a "key]" file whole. The blocks of that format change in place, so a process
// that is killed between two of its writes would leave half an update behind.
//
// Before the first of them it writes here, beside the data file, what they will overwrite. The new
// header is written last, and differs from the old one in its update counter at least. So the file
// is in the middle of an update exactly when its header is still the one recorded here; whoever
// locks it next puts the old bytes back.
//
//   0-7    "[Vltund]"; zeros once the bytes are back in their places
//   8-15   check value of all that follows
//   16-23  length of all that follows
//   24-    first 512 bytes of the data file
//   536-   for each place that will be overwritten: address (4), length (4), bytes, zeros up to a
//          multiple of 8
//
// Integers are big-endian. What lies behind that length is left from earlier updates.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "keyed/key1/header.h"
#include "platform/file.h"

namespace vlt {

class Key1Undo {
 public:
  bool IsOpen() const { return static_cast<bool>(file_); }
  void Open(const File& data);
  void Erase(const File& data);

  void Begin(const Key1Header& committed);
  void Add(uint32_t address, std::string_view before);
  void Write();  // the places may be overwritten from now on

  // Takes in what an interrupted update has overwritten, if the header is still that of before.
  void Load(const Key1Header& now);
  bool HasImages() const { return !images_.empty(); }
  template <typename Visit>
  void ForEachImage(Visit visit) const {
    for (std::string_view rest = images_; !rest.empty();) {
      uint32_t length = ReadBig<uint32_t>(rest.data() + 4);
      visit(ReadBig<uint32_t>(rest.data()), rest.substr(8, length));
      rest.remove_prefix(std::min(RoundUp(8 + size_t{length}), rest.size()));
    }
  }
  void Void();  // they are back in their places

 private:
  // Two sums over words of 8 bytes. They tell a record from one of which a part is missing or old.
  struct CheckValue {
    uint64_t sum = 0, sumOfSums = 0;
    void Add(std::string_view bytes);
    uint64_t Value() const { return sum ^ (sumOfSums << 32 | sumOfSums >> 32); }
  };

  static size_t RoundUp(size_t length) { return (length + 7) & ~size_t{7}; }
  void Flush();

  File file_;
  std::string record_;  // being built, from its byte written_ on
  std::string head_;    // of a long one
  uint64_t written_ = 0;
  CheckValue check_;  // of the images that are written
  std::string images_;
};

}  // namespace vlt
