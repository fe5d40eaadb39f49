// Answers whoever is at the other end of a channel.
#pragma once

#include "devices/remote/answers.h"

namespace vlt {

class Channel;

// Until the other end leaves, or says what makes no sense. The channel is that of this socket.
void AnswerOver(Interpreter& in, Channel& channel, int socket, Permissions& permissions);

}  // namespace vlt
