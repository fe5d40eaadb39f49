// Repairs a damaged keyed file: makes a new one from all records that can still be read.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// Added to the name of the damaged file.
inline constexpr std::string_view kDamagedSuffix = ".damaged";

struct RepairReport {
  std::string damaged;      // the name that the old file has now
  uint64_t records = 0;     // that the new file has
  uint64_t expected = 0;    // number of records by the damaged file's header
  uint64_t unreadable = 0;  // blocks and records
  uint64_t refused = 0;     // records whose key is taken by another one, or that have none
};

// Throws kOsBusy while somebody has the file open, kOsExists if an earlier damaged one lies beside it. Throws a
// ValueError if the header is damaged, too: then everything is as it was. IND= of the records changes.
RepairReport RepairKeyedFile(std::string_view name, std::string_view password = {});

}  // namespace vlt
