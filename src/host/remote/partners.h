// Answers partners over the network: what they may reach are the programs and files of one folder.
//
//     vltwin -A:"[tcp];9000;SECURE=own.pem;CA=partners.pem" FOLDER
//
// Each partner has a process of his own. Without certificates on both sides only programs of the same user, on
// this machine, are let in.
#pragma once

#include "host/start.h"

namespace vlt {

// Until the process is to end.
int ServePartners(const StartOptions& options);

}  // namespace vlt
