#include "channels/state.h"
#include "channels/statements.h"
namespace vlt {
void MarkUpdated(Interpreter&, Channel&) {}
void WriteByLayout(Interpreter& in, Cursor&, Token) {
  RaiseError(in, Error::NotAvailable);
}
}  // namespace vlt
