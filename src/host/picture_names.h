// Pictures by the names that programs give them.
#pragma once

#include <string_view>

#include "drawing/canvas.h"

namespace vlt {

class Interpreter;

// Error::NoFile when there is none, Error::FileType when it is no picture.
Picture LoadPicture(Interpreter& in, std::string_view name);

}  // namespace vlt
