// Channels that print pages (*pdf*, *winprt*, *windev*, *bitmap*), and the PRINTER statement.
#pragma once

namespace vlt {

class Interpreter;

void RegisterDevices(Interpreter& in);

}  // namespace vlt
