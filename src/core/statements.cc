/*
 * Enters the handlers of the loop and SWITCH statements in the interpreter's tables, where they
 * are looked up by token when a step is made. The two record functions raise NotAvailable whatever
 * variable they get.
 */
#include "core/statements.h"

#include "core/control.h"

namespace vlt {

void RegisterCoreStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::For, ForStatement);
  t.Set(Token::Repeat, RepeatStatement);
  t.Set(Token::Until, UntilStatement);
  t.Set(Token::Switch, SwitchStatement);
  t.Set(Token::EndSwitch, EndSwitchStatement);
  t.Set(Token::Case, CaseStatement);
  // Reaching this word does nothing by itself.
  t.Set(Token::Default, [](Interpreter&, Cursor&) {});
  t.Set(Token::Break, [](Interpreter& i, Cursor&) { LeaveBlock(i); });
  t.Set(Token::Continue, [](Interpreter& i, Cursor&) { NextIteration(i); });
}

// Not built yet.
std::string RecordText(Interpreter& in, Variable&) {
  RaiseError(in, Error::NotAvailable);
}
void StoreRecord(Interpreter& in, Variable&, std::string_view) {
  RaiseError(in, Error::NotAvailable);
}

}  // namespace vlt
