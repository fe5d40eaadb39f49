// Functions on numbers: rounding, comparison, roots, trigonometry, random numbers, a stopwatch.
#include <cmath>

#include "builtins/functions.h"
#include "builtins/state.h"

namespace vlt {
namespace {

Value Abs(Interpreter&, Cursor& c) {
  Number x = c.Number();
  return x.mantissa < 0 ? Negate(x) : x;
}

Value Sgn(Interpreter&, Cursor& c) {
  int64_t mantissa = c.Number().mantissa;
  return mantissa > 0 ? 1 : mantissa < 0 ? -1 : 0;
}

Value Int(Interpreter&, Cursor& c) {
  return TruncateForStore(c.Number());
}

Value Frac(Interpreter& in, Cursor& c) {
  Number x = c.Number();
  Number fraction = Subtract(in.arithmetic, x, ScaleNumber(x, 0, ScaleMode::kTruncate));
  in.arithmetic.marks |= kRoundAfterFunction;
  return RoundToPrecision(in.arithmetic, fraction);
}

Value Round(Interpreter& in, Cursor& c) {
  Number x = c.Number();
  int places = c.Accept(Token::Comma) ? c.Integer(0, kMostPlaces) : in.arithmetic.precision;
  return ScaleNumber(x, places, ScaleMode::kRound);
}

Value Mod(Interpreter& in, Cursor& c) {
  Number dividend = c.Number();
  c.Expect(Token::Comma);
  Number divisor = c.Number();
  // Parameter D0 suppresses this error, except if the program has an ERR= for it.
  if (divisor.IsZero() && c.At(Token::OptErr)) RaiseError(in, Error::Arithmetic);
  return Remainder(in.arithmetic, dividend, divisor);
}

// Returns the first of equal values.
template <int better>
Value Best(Interpreter& in, Cursor& c) {
  Number best = c.Number();
  while (c.Accept(Token::Comma)) {
    Number next = c.Number();
    if (Compare(in.arithmetic, next, best) == better) best = next;
  }
  return best;
}

using DoubleFunction = double (*)(double);

template <DoubleFunction function>
Number Apply(Interpreter& in, Number x) {
  in.arithmetic.marks |= kRoundAfterFunction;
  return FromDouble(in.arithmetic, function(ToDouble(x)));
}

template <DoubleFunction function>
Value Computed(Interpreter& in, Cursor& c) {
  return Apply<function>(in, c.Number());
}

template <DoubleFunction function>
Value OfPositive(Interpreter& in, Cursor& c) {
  Number x = c.Number();
  if (x.mantissa < 0) RaiseError(in, Error::Arithmetic);
  return Apply<function>(in, x);
}

template <DoubleFunction function>
Value OfSine(Interpreter& in, Cursor& c) {
  Number x = c.Number();
  if (std::fabs(ToDouble(x)) > 1) RaiseError(in, Error::Arithmetic);
  return Apply<function>(in, x);
}

double PowerOfTen(double x) {
  return std::pow(10.0, x);
}

Value CountDigits(Interpreter&, Cursor& c) {
  return ToDigits(c.Number()).point;
}

Value RandomBelow(Interpreter& in, Cursor& c) {
  Random& random = in.builtins->random;
  int64_t limit = c.Integer();
  if (limit < 0) random.Seed(static_cast<uint32_t>(-limit));
  if (limit > 0) return random.Next() % limit;
  return RandomFraction(random);
}

void RandomizeStatement(Interpreter& in, Cursor& c) {
  in.builtins->random.Seed(c.Number());
}

Value Timer(Interpreter& in, Cursor& c) {
  BuiltinsState& state = *in.builtins;
  int mode = c.Integer(0, 2);
  // Setting the clock, or summer time, doesn't affect a time that is being measured.
  const int elapsed = state.timerStart ? static_cast<int>((Ticks() - *state.timerStart) % kDayMs)
                                       : TimeOfDayMs(state);
  if (mode == 0) state.timerStart = Ticks();
  return mode == 2 ? HoursOfDay(elapsed) : Number(elapsed, 3);
}

Value Zero(Interpreter&, Cursor& c) {
  c.Number();
  return 0;
}

template <int constant>
Value Always(Interpreter&, Cursor& c) {
  c.Any();
  return constant;
}

}  // namespace

void RegisterNumericFunctions(HandlerTables& t) {
  t.Set(Token::FnAbs, Abs, Kind::Number);
  t.Set(Token::FnSgn, Sgn, Kind::Number);
  t.Set(Token::FnInt, Int, Kind::Number);
  t.Set(Token::FnFrac, Frac, Kind::Number);
  t.Set(Token::FnRound, Round, Kind::Number);
  t.Set(Token::FnMod, Mod, Kind::Number);
  t.Set(Token::FnMax, Best<1>, Kind::Number);
  t.Set(Token::FnMin, Best<-1>, Kind::Number);
  t.Set(Token::FnExp, Computed<PowerOfTen>, Kind::Number);
  t.Set(Token::FnLog, OfPositive<::log10>, Kind::Number);
  t.Set(Token::FnSqr, OfPositive<::sqrt>, Kind::Number);
  t.Set(Token::FnSin, Computed<::sin>, Kind::Number);
  t.Set(Token::FnCos, Computed<::cos>, Kind::Number);
  t.Set(Token::FnTan, Computed<::tan>, Kind::Number);
  t.Set(Token::FnAsin, OfSine<::asin>, Kind::Number);
  t.Set(Token::FnAcos, OfSine<::acos>, Kind::Number);
  t.Set(Token::FnAtan, Computed<::atan>, Kind::Number);
  t.Set(Token::FnDigits, CountDigits, Kind::Number);
  t.Set(Token::FnRnd, RandomBelow, Kind::Number);
  t.Set(Token::Randomize, RandomizeStatement);
  t.Set(Token::FnTimer, Timer, Kind::Number);
  t.Set(Token::FnMegabyte, Always<1048576>, Kind::Number);
  t.Set(Token::FnZero, Zero, Kind::Number);
  t.Set(Token::FnPageUnit, Always<256>, Kind::Number);
}

}  // namespace vlt
