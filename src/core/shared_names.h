// Names of variables that a site defines for all its programs, each with an access mask.
//
// Format of the file, all numbers big-endian: the number of tables (2 bytes); for each table the
// number of its entries (2), the entries (offset of the name in the table's names or 65535, access
// mask, attribute: 2 each), the length of the names (2) and the names, each after its length; then
// the number of index entries (2) and the entries, sorted by name (table 1, entry from 1 on 3).
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "core/variable.h"

namespace vlt {

class SharedNames {
 public:
  struct Entry {
    uint16_t accessMask = 0;
    uint16_t attribute = 0;
  };

  SharedNames() = default;
  explicit SharedNames(std::string_view file);  // raises Error::NotAllowed if it is truncated

  bool IsEmpty() const { return entries_.empty(); }
  const Entry* Find(std::string_view name) const;
  // Returns the name for a table and entry in a program file. If there is no such table or entry,
  // the name is made from their numbers.
  std::string Name(uint8_t table, uint32_t entry) const;

 private:
  std::map<std::pair<uint8_t, uint32_t>, std::string> names_;
  std::map<std::string, Entry, LessIgnoringCase> entries_;
};

}  // namespace vlt
