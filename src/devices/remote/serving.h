// Answers the requests that arrive over a channel.
#pragma once

#include "devices/remote/answers.h"

namespace vlt {

class Channel;

// Returns when the peer disconnects or sends malformed data. `socket` is that of the channel.
void AnswerOver(Interpreter& in, Channel& channel, int socket, Permissions& permissions);

}  // namespace vlt
