// Statements and functions that create, release and define objects and classes.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void RegisterObjectStatements(HandlerTables& t);

}  // namespace vlt
