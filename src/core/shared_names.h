// Names of variables that a site keeps for all its programs, each with who may touch the variable.
//
// The file, all numbers high byte first: the count of tables (2 bytes); for each table the count of its
// entries (2), the entries (place of the name in the table's names or 65535, access mask, attribute: 2 each),
// the length of the names (2) and the names, each behind its length; then the count of the index (2) and its
// entries in the order of their names (table 1, entry from 1 on 3).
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
  explicit SharedNames(std::string_view file);  // Error::NotAllowed for one that ends early

  bool IsEmpty() const { return entries_.empty(); }
  const Entry* Find(std::string_view name) const;
  // What a program file means by a table and its entry. Without such a table it is a name of its own.
  std::string Name(uint8_t table, uint32_t entry) const;

 private:
  std::map<std::pair<uint8_t, uint32_t>, std::string> names_;
  std::map<std::string, Entry, LessIgnoringCase> entries_;
};

}  // namespace vlt
