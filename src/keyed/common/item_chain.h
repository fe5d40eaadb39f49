// A doubly linked list of items with any content, for the named entries and the key definitions of a file. They stand
// in slot blocks of a kind of their own. An item:
//
//   0-3  address of the next item, 0 at the end
//   4-7  address of the previous item, 0 at the start
//   8-9  length, including these 10 bytes
//   10-  content
#pragma once

#include <optional>
#include <string_view>

#include "keyed/common/block_store.h"

namespace vlt {

class LinkedItemList {
 public:
  // The caller stores the address of item 0 in the file, and passes it here to be changed.
  LinkedItemList(BlockStore& store, BlockKind kind, uint32_t& first)
      : store_(store), kind_(kind), first_(first) {}

  // Returns nothing if there is no item n. Negative numbers count back from item 0.
  std::optional<std::string_view> Read(int n) const;

  uint32_t AddressOf(int n) const { return Walk(n).address; }

  // Replaces item n. The number after the last item appends one, -1 inserts one before all others. Returns false if
  // that would leave a gap.
  bool Write(int n, std::string_view content);

  // Returns false if there is no such item, or if it is item 0 and others follow.
  bool Remove(int n);

 private:
  struct Place {
    uint32_t address = 0;
    uint32_t neighbour = 0;  // the last item that was passed
    int left = 0;            // steps that were not taken
  };
  Place Walk(int n) const;
  std::string_view At(uint32_t address) const;
  void SetLink(uint32_t from, uint32_t offset, uint32_t to);
  void Erase(uint32_t address);
  uint32_t Put(std::string_view item, uint32_t near);

  BlockStore& store_;
  BlockKind kind_;
  uint32_t& first_;
};

}  // namespace vlt
