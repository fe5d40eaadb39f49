// Named items: entries beside the records, which programs number and fill as they like. Item 0 is a heading and always
// exists if others do. Two kinds have a meaning of their own: the password (file_password.h), and in older files the
// names of keys:
//
//   0-3  6, "KEY"
//   4-6  number of the key, in digits
//   7-   length of the name (1) and the name
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "keyed/common/item_chain.h"
#include "keyed/common/keyed_store.h"

namespace vlt {

class NamedItems {
 public:
  explicit NamedItems(KeyedStore& store)
      : store_(store),
        first_(store.FirstItem(BlockKind::kItems)),
        chain_(store, BlockKind::kItems, first_) {}

  std::optional<std::string_view> Read(int n) const { return chain_.Read(n); }

  // Return the same as in LinkedItemList.
  // Require: a running update.
  bool Write(int n, std::string_view content);
  bool Remove(int n);

  // Returns the number, from 1 on, of the first item that begins with `beginning`, or the number after the last item if
  // there is none.
  int Find(std::string_view beginning) const;

  std::string KeyName(size_t key) const;
  void SetKeyName(size_t key, std::string_view name);  // an empty name removes it

  // Returns a key's number and its name if the item names a key.
  static std::optional<std::pair<size_t, std::string>> NamedKey(std::string_view item);

 private:
  KeyedStore& store_;
  uint32_t first_;
  LinkedItemList chain_;
};

}  // namespace vlt
