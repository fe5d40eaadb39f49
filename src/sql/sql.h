// Tables of databases as channels that work like keyed files.
#pragma once

namespace vlt {

class Interpreter;

void RegisterSql(Interpreter& in);

}  // namespace vlt
