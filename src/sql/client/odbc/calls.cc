#include "sql/client/odbc/calls.h"

#include <clocale>

namespace vlt::sql::odbc {

Calls::Calls()
    : ClientLibrary("libodbc.so.2",
                    "Unable to load/locate Odbc library: the package libodbc2 has it") {
  // For drivers without wide calls the driver manager makes narrow ones by this setting, and of itself a program
  // has none.
  std::setlocale(LC_CTYPE, "C.UTF-8");
}

const Calls& TheCalls() {
  static const Calls& calls = *new Calls;  // a connection may be left alone at the end
  return calls;
}

}  // namespace vlt::sql::odbc
