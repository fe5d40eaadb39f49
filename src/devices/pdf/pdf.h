#pragma once

namespace vlt {

class Interpreter;

void RegisterPdf(Interpreter& in);

}  // namespace vlt
