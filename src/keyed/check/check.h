// Finds every fault of a keyed file, without changing anything.
//
// A file is sound when every block in use belongs somewhere and only there, every key tree is in
// order, every record has exactly its own entry in every key that it is in, no entry is without its
// record, and the counts in the header are true.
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

// Error::Password when the file has another one.
CheckReport CheckKeyedFile(std::string_view name, std::string_view password = {});

}  // namespace vlt
