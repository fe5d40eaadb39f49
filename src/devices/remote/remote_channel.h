// What programs reach of other machines: their files, their programs, their commands.
#pragma once

#include <string_view>

#include "core/interpreter.h"

namespace vlt {

class RemoteLink;

void RunThere(RemoteLink& link, std::string_view statement);

void RegisterRemote(Interpreter& in);

}  // namespace vlt
