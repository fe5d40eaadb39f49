#include "sql/client/odbc/calls.h"

#include <clocale>

#include "sql/client/client.h"

namespace vlt::sql::odbc {

Calls::Calls() {
  // For drivers without wide calls the driver manager makes narrow ones by this setting, and of itself a program
  // has none.
  std::setlocale(LC_CTYPE, "C.UTF-8");
  const int64_t library = libraries_.Load("libodbc.so.2");
  if (!library)
    throw Failure{Trouble::kOther,
                  "Unable to load/locate Odbc library: the package libodbc2 has it"};
#define VLT_FIND(name)                                                      \
  name = reinterpret_cast<decltype(name)>(libraries_.Find(library, #name)); \
  if (!name) throw Failure{Trouble::kOther, "Unable to get addresses: " #name};
  VLT_ODBC_CALLS(VLT_FIND)
#undef VLT_FIND
}

const Calls& TheCalls() {
  static const Calls& calls = *new Calls;  // a connection may be left alone at the end
  return calls;
}

}  // namespace vlt::sql::odbc
