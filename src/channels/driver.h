// How the kinds of channels are opened. Each enters its function at start-up; the name of a file or
// the first bytes in it decide which one is asked (open.cc).
#pragma once

#include <memory>
#include <string>

#include "channels/channel.h"

namespace vlt {

// What an OPEN has found out before the kind takes over.
struct Opening {
  const Request& request;
  std::string path;    // the file in full, or the whole name of what is no file
  File file;           // open; to be moved into the channel. Devices have none
  std::string header;  // the first 256 bytes of a native file
  int separator = 0;   // what the file itself says counts more
  bool readOnly = false;
  bool forLoad = false;
  bool exclusive = false;
};

// Raises what goes wrong; the layer fills in what is common to all channels.
using OpenChannelKind = std::unique_ptr<Channel> (*)(Interpreter& in, Opening& opening);

void SetChannelKind(Interpreter& in, ChannelType type, OpenChannelKind open);

}  // namespace vlt
