// FID( describes a file in one of several ways, and FILE makes one like it from that.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

class Channel;
class Interpreter;

// The texts of FID(, by the parameter FF.
enum FidLayout { kFidBlock, kFidLong, kFidShort, kFidPath, kFidPathAndSerial };

std::string FileBlock(Interpreter& in, Channel& channel);  // FIB(
// FIN(; without an item the record of all.
std::string FileFact(Interpreter& in, Channel& channel, std::string_view item);

}  // namespace vlt
