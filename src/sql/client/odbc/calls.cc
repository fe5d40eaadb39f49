#include "sql/client/odbc/calls.h"

#include <clocale>

namespace vlt::sql::odbc {

Calls::Calls()
    : ClientLibrary("libodbc.so.2",
                    "Unable to load/locate Odbc library: install the package libodbc2") {
  // For drivers without wide calls, the driver manager makes narrow ones in the encoding of this setting, and by
  // default a program has none.
  std::setlocale(LC_CTYPE, "C.UTF-8");
}

const Calls& TheCalls() {
  // A connection that nobody waits for may still use them at the end.
  static const Calls& calls = *new Calls;
  return calls;
}

}  // namespace vlt::sql::odbc
