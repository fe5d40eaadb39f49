// Kinds that are known by their names and can't be opened yet: Error::NotAvailable. Remove a kind here when you
// implement it.
#pragma once

#include <span>

#include "channels/channel_kind.h"

namespace vlt {

extern const std::span<const ChannelKind> kUnavailableKinds;

}  // namespace vlt
