// Answers whoever is at the other end of a channel.
#pragma once

#include "devices/remote/answers.h"

namespace vlt {

class Channel;

// Until the other end leaves, or says what makes no sense.
void AnswerOver(Interpreter& in, Channel& channel, Permissions& permissions);

}  // namespace vlt
