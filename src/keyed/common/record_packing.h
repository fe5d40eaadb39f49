// The packed forms of a record's data.
//
// Short runs, file option C:
//   0-127    that many bytes follow as they are
//   128-239  the next byte, repeated (code - 128) times
//   240 n    n + 111 zero bytes
//   241      as the first code only: all that follows is as it is
//
// Option Z: a zlib stream.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

enum class Packing { kNone, kRuns, kZlib };

// What packing may add to data that doesn't shrink.
constexpr size_t kPackingOverhead = 32;

// Both fill the buffer and answer a view of it, or of the data itself where nothing is packed.
// Unpacking more than the limit is kRecordTooLong, anything else kPackedRecord.
std::string_view Pack(Packing packing, std::string_view data, std::string& buffer);
std::string_view Unpack(Packing packing, std::string_view packed, size_t limit,
                        std::string& buffer);

}  // namespace vlt
