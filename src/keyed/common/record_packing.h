// Compression of a record's data.
//
// File option C, short runs:
//   0-127    that many bytes follow as they are
//   128-239  the next byte, repeated (code - 128) times
//   240 n    n + 111 zero bytes
//   241      as the first code only: all that follows is as it is
//
// File option Z: a zlib stream.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

enum class Packing { kNone, kRuns, kZlib };

// Bytes that compression may add to data that don't shrink.
constexpr size_t kPackingOverhead = 32;

// Return a view of `buffer`, or of the data themselves if nothing is packed. Unpack throws kRecordTooLong if there is
// more data than `limit`, and kPackedRecord for any other fault.
std::string_view Pack(Packing packing, std::string_view data, std::string& buffer);
std::string_view Unpack(Packing packing, std::string_view packed, size_t limit,
                        std::string& buffer);

}  // namespace vlt
