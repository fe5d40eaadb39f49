// Statements that configure the interpreter (precision, rounding, system parameters), and WAIT.
#include "core/control.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/statements.h"

namespace vlt {
namespace {

// A value of -1 selects floating arithmetic, 0 to 18 a fixed number of places. With FOR the value
// goes to the objects alone, and the interpreter's own arithmetic keeps its setting.
void PrecisionStatement(Interpreter& in, Cursor& c) {
  int32_t places = c.Integer(-1, 18);
  if (c.Accept(Token::For)) {
    c.Take();
    c.ErrClause();
    return in.objects->SetPrecision(places);
  }
  c.ErrClause();
  SetPrecision(in, places);
}

void RoundStatement(Interpreter& in, Cursor& c) {
  // Whatever token follows is consumed, and all but ON turn rounding off.
  in.arithmetic.unrounded = c.Take() != Token::On;
}

void WaitStatement(Interpreter& in, Cursor& c) {
  constexpr int kLongest = 999900;
  int32_t hundredths = c.Hundredths();
  c.ErrClause();
  if (hundredths < 0 || hundredths > kLongest) RaiseError(in, Error::Range);
  // Output that the channels hold back must go out first, or it would appear only after the pause.
  in.channels->Flush();
  in.host->Wait(hundredths, Awaited::kTime);
}

// Each parameter is set as soon as it is read, so those before a faulty one in the list stay
// changed.
void SetParameterStatement(Interpreter& in, Cursor& c) {
  do {
    bool off = c.Accept(Token::Minus);
    char code[2];
    if (c.Accept(Token::LitMnemonic)) {
      code[0] = static_cast<char>(c.Byte());
      code[1] = static_cast<char>(c.Byte());
    } else {
      std::string_view text = c.Text();
      if (text.size() != 3) RaiseError(in, Error::Length);
      // The first of the three bytes is skipped.
      code[0] = text[1];
      code[1] = text[2];
    }
    bool wide = code[0] == 'W' && code[1] == 'Z';
    // Without = the value is 1, or 0 after a minus. WZ alone may take an integer beyond 32000.
    int32_t value = off ? 0 : 1;
    if (c.Accept(Token::Equal)) value = wide ? c.Integer() : c.Integer(-32000, 32000);
    if (!SetParameter(in, code[0], code[1], value)) RaiseError(in, Error::Range);
  } while (c.Accept(Token::Comma));
}

}  // namespace

// A negative number means floating with a precision of 18: -1 gives floating and 18, while 2 gives
// fixed and 2.
void SetPrecision(Interpreter& in, int places) {
  in.arithmetic.floating = places < 0;
  in.arithmetic.precision = static_cast<uint8_t>(places < 0 ? 18 : places);
}

void RegisterSettingStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Precision, PrecisionStatement);
  t.Set(Token::Floating, [](Interpreter& i, Cursor&) { SetPrecision(i, -1); });
  t.Set(Token::Round, RoundStatement);
  t.Set(Token::Wait, WaitStatement);
  t.Set(Token::SetParam, SetParameterStatement);
  // Stored inverted: ON gives 0, the statement without it 1.
  t.Set(Token::InputMode,
        [](Interpreter& i, Cursor& c) { i.parameters[param::kInputMode] = !c.Accept(Token::On); });
  t.Set(Token::ShortNames, [](Interpreter& i, Cursor&) { i.parameters[param::kShortNames] = 1; });
  t.Set(Token::LongNames, [](Interpreter& i, Cursor&) { i.parameters[param::kShortNames] = 0; });
}

}  // namespace vlt
