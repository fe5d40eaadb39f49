/*
 * Reading, storing and defining a record each raise Error::NotAvailable at once, whatever their
 * arguments are.
 */
#include "core/statements.h"

namespace vlt {

// Not built yet.
std::string RecordText(Interpreter& in, Variable&) {
  RaiseError(in, Error::NotAvailable);
}
void StoreRecord(Interpreter& in, Variable&, std::string_view) {
  RaiseError(in, Error::NotAvailable);
}
void DefineRecord(Interpreter& in, Cursor&, Variable&) {
  RaiseError(in, Error::NotAvailable);
}

}  // namespace vlt
