// A server for remote interpreters. They can use the programs and files of one folder.
//
//     vltwin -A:"[tcp];9000;SECURE=own.pem;CA=partners.pem" FOLDER
//
// Each client has a process of its own. Without certificates on both sides, only programs of the
// same user on this machine are accepted.
#pragma once

#include "host/start.h"

namespace vlt {

// Returns the exit code when the process has to end.
int ServePartners(const StartOptions& options);

}  // namespace vlt
