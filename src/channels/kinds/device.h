// Channels to devices (device.cc): what their names are, and how a terminal can be made of one.
#pragma once

#include <memory>
#include <string_view>

#include "core/interpreter.h"
#include "platform/device.h"
#include "platform/ini_file.h"

namespace vlt {

class Channel;

// The settings file, read once: every OPEN looks whether its name is one of those there.
const IniFile& DeviceSettings(Interpreter& in);

// COM1 and its like, and the names that the settings file has for others. A folder in front, which a
// prefix may have put there, changes nothing.
bool IsDeviceName(Interpreter& in, std::string_view path);

// The device behind a channel, which has no use without it. Null for other channels, links included.
std::unique_ptr<Device> TakeDevice(Channel& channel);

}  // namespace vlt
