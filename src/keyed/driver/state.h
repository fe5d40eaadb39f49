// What the room keeps for an interpreter.
#pragma once

#include "core/interpreter.h"
#include "keyed/keyed_file.h"

namespace vlt {

struct KeyedState {
  KeyedFiles files;
};

}  // namespace vlt
