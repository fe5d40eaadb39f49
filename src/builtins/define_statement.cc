// DEF: redefines a function, a table or a system variable, depending on the next word.
#include <algorithm>

#include "base/text.h"
#include "builtins/functions.h"
#include "builtins/state.h"
#include "builtins/user_functions.h"

namespace vlt {
namespace {

// DEF UPPER(table): 256 bytes, or an empty string to restore the original table.
void DefineTable(Interpreter& in, Cursor& c, ByteTable& table, const ByteTable& original) {
  std::string_view bytes = c.Text();
  c.Expect(Token::CloseParen);
  if (bytes.empty()) {
    // The table is replaced only after the closing parenthesis was read, so a syntax error leaves
    // it unchanged.
    table = original;
    return;
  }
  // The copy below writes as many bytes as the string has, so any other length has to be refused
  // first.
  if (bytes.size() != table.size()) RaiseError(in, Error::Length);
  std::copy(bytes.begin(), bytes.end(), table.begin());
}

// DEF DTE(names): in the form that FormatDateTime takes, or an empty string for those of the
// system's language.
void DefineDateNames(Interpreter& in, Cursor& c) {
  Value names = c.Any();
  c.Expect(Token::CloseParen);
  // 46 commas separate 47 names. A number in place of a string raises the same error as a wrong
  // count.
  if (!names.IsText() ||
      (!names.text.empty() && std::count(names.text.begin(), names.text.end(), ',') != 46))
    RaiseError(in, Error::Date);
  in.builtins->dateNames = names.text;
}

void DefineUserId(Interpreter& in, std::string_view name, bool lock) {
  BuiltinsState& state = *in.builtins;
  if (name.size() > kMostUserId) RaiseError(in, Error::Length, "User id too long");
  // A locked user id stays locked, as nothing in this function releases it. The call that locks it
  // can still set it.
  if (state.userIdLocked) RaiseError(in, Error::SystemCall, "Setting user id failed");
  // A star clears the user id.
  state.userId = name == "*" ? "" : name;
  state.userIdLocked = lock;
}

// The cases read the value and the ERR clause before they assign, so a statement that fails on the
// way leaves the variable as it was.
void DefineVariable(Interpreter& in, Cursor& c, Token variable) {
  c.Expect(Token::Equal);
  switch (variable) {
    case Token::VarCtl: {
      int value = c.Integer(-32000, 32000);
      c.ErrClause();
      in.control = value;
      return;
    }
    case Token::VarErr: {
      int value = c.Integer(0, 32767);
      c.ErrClause();
      in.errors.number = value;
      return;
    }
    case Token::VarRet: {
      // Programs see this value raised by 256: 300 is stored as 44, and the allowed range becomes
      // 0 to 32767.
      int value = c.Integer(256, 33023) - 256;
      c.ErrClause();
      in.errors.systemError = value;
      return;
    }
    case Token::VarInputTerminator: {
      std::string_view value = c.Text();
      c.ErrClause();
      if (value.size() > 10) RaiseError(in, Error::Length);
      in.terminator = value;
      return;
    }
    case Token::VarUserId: {
      std::string_view value = c.Text();
      // LOCK stands between the value and the ERR clause and has to be read in that order.
      bool lock = c.Accept(Token::Lock);
      c.ErrClause();
      return DefineUserId(in, value, lock);
    }
    default:
      RaiseError(in, Error::NotAvailable);
  }
}

void DefStatement(Interpreter& in, Cursor& c) {
  // The name is only looked at, not taken, because DefineFunction still has to read it.
  if (c.At(Token::NumberName) || c.At(Token::StringName)) return DefineFunction(in, c);
  BuiltinsState& state = *in.builtins;
  switch (Token target = c.Take()) {
    case Token::FnUpper:
      return DefineTable(in, c, state.upper, kUpperCase);
    case Token::FnLower:
      return DefineTable(in, c, state.lower, kLowerCase);
    case Token::FnTransform:
      return DefineTable(in, c, state.plain, kWithoutAccents);
    case Token::FnDte:
      return DefineDateNames(in, c);
    case Token::FnMsg:
      return DefineMessage(in, c);
    default:
      // The remaining words are taken for system variables. DefineVariable expects an equal sign
      // first and then raises an error for those it does not know.
      DefineVariable(in, c, target);
  }
}

// Reached when a function's lines run to their end without RETURN.
void EndDefStatement(Interpreter& in, Cursor&) {
  // With no function active, the statement was reached outside of any call, which is a different
  // error.
  RaiseError(in, in.level->functionDepth > 0 ? Error::InFunction : Error::Usage);
}

}  // namespace

void RegisterDefineStatement(HandlerTables& t) {
  t.Set(Token::Def, DefStatement);
  t.Set(Token::EndDef, EndDefStatement);
}

}  // namespace vlt
