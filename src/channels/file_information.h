// Descriptions of open files and devices for FIB(, FID( and FIN(. FILE creates a file from that of FID(.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

class Channel;
class Interpreter;

// Layouts of FID(, selected by the parameter FF
enum FidLayout { kFidBlock, kFidLong, kFidShort, kFidPath, kFidPathAndSerial };

std::string FileBlock(Interpreter& in, Channel& channel);  // FIB(
// FIN(. Without an item, returns the record of all.
std::string FileFact(Interpreter& in, Channel& channel, std::string_view item);

}  // namespace vlt
