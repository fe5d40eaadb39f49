// What a file is, as a text that programs can make it from again.
#pragma once

#include <string>

#include "channels/channel.h"

namespace vlt {

// The texts of FID(, by the parameter FF.
enum FidLayout { kFidBlock, kFidLong, kFidShort, kFidPath, kFidPathAndSerial };

// The statement that makes such a file. Error::FileType for what no statement makes.
std::string CreationText(Channel& channel, const FileFacts& facts);

}  // namespace vlt
