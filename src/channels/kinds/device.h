// Channels to devices (device.cc), for the terminal that can be made of one.
#pragma once

#include <memory>

#include "platform/device.h"

namespace vlt {

class Channel;

// The device behind a channel, which has no use without it. Null for other channels, links included.
std::unique_ptr<Device> TakeDevice(Channel& channel);

}  // namespace vlt
