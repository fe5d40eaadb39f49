// Named entries and key definitions of a file: items of any content, linked in their order.
// They stand in slot blocks of a kind of their own. An item:
//
//   0-3  address of the next item, 0 at the end
//   4-7  address of the one before it, 0 at the start
//   8-9  length, with these 10 bytes
//   10-  content
#pragma once

#include <optional>
#include <string_view>

#include "keyed/common/block_store.h"

namespace vlt {

class ItemChain {
 public:
  // The file keeps the address of item 0 elsewhere and gives it here, to be changed.
  ItemChain(BlockStore& store, BlockKind kind, uint32_t& first)
      : store_(store), kind_(kind), first_(first) {}

  // Nothing when there is no item n. Negative numbers count back from item 0.
  std::optional<std::string_view> Read(int n) const;

  uint32_t AddressOf(int n) const { return Walk(n).address; }

  // Replaces item n. The one behind the last is added there, item -1 in front of all. False when
  // that would leave a gap.
  bool Write(int n, std::string_view content);

  // False when there is none, or when it is item 0 and others follow.
  bool Remove(int n);

 private:
  struct Place {
    uint32_t address = 0;
    uint32_t neighbour = 0;  // the last item passed on the way
    int left = 0;            // steps that were not taken
  };
  Place Walk(int n) const;
  std::string_view At(uint32_t address) const;
  void SetLink(uint32_t from, uint32_t offset, uint32_t to);
  void Take(uint32_t address);
  uint32_t Put(std::string_view item, uint32_t near);

  BlockStore& store_;
  BlockKind kind_;
  uint32_t& first_;
};

}  // namespace vlt
