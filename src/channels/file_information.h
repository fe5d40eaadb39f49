// FID( describes a file in one of several ways, and FILE makes one like it from that.
#pragma once

namespace vlt {

// The texts of FID(, by the parameter FF.
enum FidLayout { kFidBlock, kFidLong, kFidShort, kFidPath, kFidPathAndSerial };

}  // namespace vlt
