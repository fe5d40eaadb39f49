// The kinds of channels that this folder implements
#pragma once

#include <memory>
#include <string>

#include "channels/channel.h"

namespace vlt {

extern const ChannelKind kTerminalKind;  // and ports
extern const ChannelKind kDeviceLinkKind;
extern const ChannelKind kSerialKind;
extern const ChannelKind kIndexedKind;
extern const ChannelKind kFixedRecordKind;
extern const ChannelKind kMemoryKind;
extern const ChannelKind kDirectoryKind;
extern const ChannelKind kProgramKind;
extern const ChannelKind kVariablesKind;
extern const ChannelKind kProgramLibraryKind;
extern const ChannelKind kUserLibraryKind;

std::string EmptyProgramHeader(Interpreter& in, const ChannelKind& kind);

// Creates a channel that treats a file as a stream of bytes, to replace that of a text file.
std::unique_ptr<Channel> MakeByteChannel(Interpreter& in);

}  // namespace vlt
