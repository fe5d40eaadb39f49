// Finds every fault of a keyed file, without changing anything.
//
// A file is sound if every block in use belongs to exactly one owner, every key tree is in order, every record has
// exactly its own entry in every key that it is in, no entry lacks its record, and the counts in the header are true.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

struct CheckReport {
  std::vector<std::string> faults;
  uint64_t records = 0;
  uint32_t keys = 0;
};

// Throws Error::Password if the file has another one.
CheckReport CheckKeyedFile(std::string_view name, std::string_view password = {});

}  // namespace vlt
