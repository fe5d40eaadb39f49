// Printed pages, on whatever they land.
#pragma once

namespace vlt {

class Interpreter;

void RegisterDevices(Interpreter& in);

}  // namespace vlt
