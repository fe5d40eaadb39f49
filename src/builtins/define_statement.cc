// DEF: gives a function, a table or a system variable a new meaning. The next word decides.
#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/state.h"
#include "builtins/user_functions.h"

namespace vlt {
namespace {

// DEF UPPER(table): 256 bytes, or none for the table as it was.
void DefineTable(Interpreter& in, Cursor& c, ByteTable& table, const ByteTable& original) {
  std::string_view bytes = c.Text();
  c.Expect(Token::CloseParen);
  if (bytes.empty()) {
    table = original;
    return;
  }
  if (bytes.size() != table.size()) RaiseError(in, Error::Length);
  std::copy(bytes.begin(), bytes.end(), table.begin());
}

void DefStatement(Interpreter& in, Cursor& c) {
  if (c.At(Token::NumberName) || c.At(Token::StringName)) return DefineFunction(in, c);
  BuiltinsState& state = *in.builtins;
  switch (c.Take()) {
    case Token::FnUpper:
      return DefineTable(in, c, state.upper, kUpperCase);
    case Token::FnLower:
      return DefineTable(in, c, state.lower, kLowerCase);
    case Token::FnTransform:
      return DefineTable(in, c, state.plain, kWithoutAccents);
    default:
      RaiseError(in, Error::NotAvailable);
  }
}

// Reached when the lines of a function run on to their end.
void EndDefStatement(Interpreter& in, Cursor&) {
  RaiseError(in, in.level->functionDepth > 0 ? Error::InFunction : Error::Usage);
}

}  // namespace

void RegisterDefineStatement(HandlerTables& t) {
  t.Set(Token::Def, DefStatement);
  t.Set(Token::EndDef, EndDefStatement);
}

}  // namespace vlt
