// The kinds of channels that live in this folder.
#pragma once

#include <memory>

#include "channels/driver.h"

namespace vlt {

std::unique_ptr<Channel> OpenSerial(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenIndexed(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenFixedRecord(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenDirectory(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenMemory(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenProgramFile(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenVariablesFile(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenUserLibrary(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenDevice(Interpreter& in, Opening& opening);
std::unique_ptr<Channel> OpenDeviceLink(Interpreter& in, Opening& opening);

std::string EmptyProgramHeader(Interpreter& in, ChannelType type);

// A file as a stream of bytes, to take over a text file.
std::unique_ptr<Channel> MakeByteChannel(Interpreter& in);

}  // namespace vlt
