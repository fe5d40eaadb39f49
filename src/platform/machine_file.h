// Empty files that all users of this machine share, to lock regions of them.
#pragma once

#include <string>

#include "platform/file.h"

namespace vlt {

File OpenMachineFile(const std::string& name);

}  // namespace vlt
