// Makes a damaged keyed file anew from what can still be read of it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// The old file's name ends so afterwards.
inline constexpr std::string_view kDamagedSuffix = ".damaged";

struct RepairReport {
  std::string damaged;      // the name that the old file has now
  uint64_t records = 0;     // that the new file has
  uint64_t expected = 0;    // that the damaged file had by its header
  uint64_t unreadable = 0;  // blocks and records
  uint64_t refused = 0;     // another record has their key already, or they have none
};

// kOsBusy while somebody has it open, kOsExists when a damaged one lies beside it already. A ValueError when the
// header is damaged, too: then everything is as it was. Records get other numbers for IND=.
RepairReport RepairKeyedFile(std::string_view name, std::string_view password = {});

}  // namespace vlt
