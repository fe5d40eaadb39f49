// Channels to devices (device.cc): their names, and how one becomes a terminal.
#pragma once

#include <memory>
#include <string_view>

#include "core/interpreter.h"
#include "platform/device.h"
#include "platform/ini_file.h"

namespace vlt {

class Channel;

// Returns the settings file. It is read once, since every OPEN checks whether its name is in there.
const IniFile& DeviceSettings(Interpreter& in);

// Returns true for COM1 and the like, and for names that the settings file gives to other devices. A folder before the
// name, which a prefix may have added, changes nothing unless it has a file of that name.
bool IsDeviceName(Interpreter& in, std::string_view path);

// Takes the device out of a channel, which is useless without it. Returns null for other channels, also for device
// links.
std::unique_ptr<Device> TakeDevice(Channel& channel);

}  // namespace vlt
