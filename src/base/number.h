// Exact decimal numbers: a 64-bit mantissa and a count of decimal places.
//
// The digits and the scale of every result are part of the language: programs see where an operator
// rounds, truncates or gives up a decimal place.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// mantissa / 10^scale. One value has several forms (1.5 and 1.50).
struct Number {
  int64_t mantissa = 0;
  // -128 to 127. It fills a register all the same: a narrow field that is read back with its
  // padding right after it was written makes the processor wait.
  int64_t scale = 0;

  constexpr Number() = default;
  constexpr Number(int64_t m, int64_t s = 0) : mantissa(m), scale(s) {}
  bool IsZero() const { return mantissa == 0; }
};

enum RoundingPoint : uint16_t {
  kRoundStore = 1,
  kRoundAfterAdd = 2,
  kRoundAfterMultiply = 4,
  kRoundAfterFunction = 8,
  kRoundOperators = 64,
  kRoundParentheses = 256,
  kRoundComparisons = 512,
};

enum class ScaleMode { kTruncate, kRound, kExact };

// What a program sets for itself and for those that it calls, and the marks that the store of a result
// looks at.
struct ProgramArithmetic {
  uint8_t precision = 2;            // decimal places of quotients and of every rounding point
  bool floating = false;            // 18-digit form, set by FLOATING
  bool unrounded = false;           // ROUND OFF
  bool noRounding = false;          // parameter NR
  uint16_t rounding = kRoundStore;  // parameter RN, RoundingPoint bits
  uint8_t marks = 0;                // kRoundAfterAdd, kRoundAfterMultiply, kRoundAfterFunction
};

// With what holds for the whole process.
struct Arithmetic : ProgramArithmetic {
  bool zeroDivisorGivesZero = false;                  // D0
  bool divideInDoubles = false;                       // FP
  bool remainderTakesDivisorSign = false;             // MP
  char currency = '$', point = '.', thousands = ',';  // CU, DP, TH
  bool localText = false;        // !D: text conversion uses point and thousands
  bool blanksInNumbers = false;  // NI

  bool EighteenDigits() const { return floating || unrounded || noRounding; }
};

constexpr int kMostPlaces = 18;  // the highest power of ten that a mantissa can be raised by
constexpr uint64_t kPowerOfTen[] = {
    1,
    10,
    100,
    1000,
    10000,
    100000,
    1000000,
    10000000,
    100000000,
    1000000000,
    10000000000,
    100000000000,
    1000000000000,
    10000000000000,
    100000000000000,
    1000000000000000,
    10000000000000000,
    100000000000000000,
    1000000000000000000,
    10000000000000000000u,
};

// With any scale: a value too large for it is Error::Arithmetic, one too small is zero.
Number MakeNumber(int64_t mantissa, int64_t scale);

// x with the target scale. A raise stops where the mantissa is full, without an error; a loss of
// digits is Error::Range in exact mode.
[[nodiscard]] Number ScaleNumber(Number x, int64_t target, ScaleMode mode);

[[nodiscard]] inline Number RoundToPrecision(const Arithmetic& a, Number x) {
  return x.scale > a.precision ? ScaleNumber(x, a.precision, ScaleMode::kRound) : x;
}

// As a store into a decimal variable does.
[[nodiscard]] inline Number RoundForStore(const Arithmetic& a, Number x) {
  if (x.scale <= a.precision) [[likely]]
    return x;
  bool rounds = !a.unrounded && (a.rounding & (a.marks | kRoundStore));
  return rounds ? ScaleNumber(x, a.precision, ScaleMode::kRound) : x;
}

// As a store into an integer variable does.
[[nodiscard]] inline Number TruncateForStore(Number x) {
  return x.scale > 0 ? ScaleNumber(x, 0, ScaleMode::kTruncate) : x;
}

Number AddSlow(Arithmetic& a, Number left, Number right);
Number SubtractSlow(Arithmetic& a, Number left, Number right);
Number MultiplySlow(Arithmetic& a, Number x, Number y);
int CompareSlow(const Arithmetic& a, Number left, Number right);

// Differences and products are kept below 2^62.
inline bool FitsSixtyTwoBits(int64_t m) {
  return m > -(1LL << 62) && m < (1LL << 62);
}

inline Number Add(Arithmetic& a, Number x, Number y) {
  int64_t sum;
  if (x.scale != y.scale || __builtin_add_overflow(x.mantissa, y.mantissa, &sum))
    return AddSlow(a, x, y);
  a.marks |= kRoundAfterAdd;
  return {sum, x.scale};
}

inline Number Subtract(Arithmetic& a, Number x, Number y) {
  int64_t difference;
  if (x.scale != y.scale || __builtin_sub_overflow(x.mantissa, y.mantissa, &difference) ||
      !FitsSixtyTwoBits(difference))
    return SubtractSlow(a, x, y);
  a.marks |= kRoundAfterAdd;
  return {difference, x.scale};
}

inline Number Multiply(Arithmetic& a, Number x, Number y) {
  int64_t product;
  int64_t scale = x.scale + y.scale;
  if (__builtin_mul_overflow(x.mantissa, y.mantissa, &product) || !FitsSixtyTwoBits(product) ||
      scale != static_cast<int8_t>(scale))
    return MultiplySlow(a, x, y);
  a.marks |= kRoundAfterMultiply;
  return {product, scale};
}

Number Divide(Arithmetic& a, Number x, Number y);
Number Power(Arithmetic& a, Number x, Number y);
Number Remainder(Arithmetic& a, Number left, Number right);

// 1, 0 or -1 for x greater, equal or less than y.
inline int Compare(const Arithmetic& a, Number x, Number y) {
  if (x.scale != y.scale || (a.rounding & kRoundComparisons)) return CompareSlow(a, x, y);
  return x.mantissa > y.mantissa ? 1 : x.mantissa < y.mantissa ? -1 : 0;
}

Number Negate(Number x);
double ToDouble(Number x);
Number FromDouble(const Arithmetic& a, double value);  // Error::Arithmetic beyond 1e127
int64_t ToInt64(Number x);  // Error::Range when a fraction or high digits would be lost

int32_t ToInt32Slow(Number x);
// Rounds half up; Error::Range beyond 32 bits.
inline int32_t ToInt32(Number x) {
  bool isShort = x.scale == 0 && x.mantissa == static_cast<int32_t>(x.mantissa);
  return isShort ? static_cast<int32_t>(x.mantissa) : ToInt32Slow(x);
}

// Reads a number as a person or a file may write it. False when the text is none; x is then
// unchanged.
bool ParseNumber(const Arithmetic& a, std::string_view text, Number& x);

// Between the characters of the settings and the plain ones: comma, point and dollar sign.
void UnlocalizeNumberText(const Arithmetic& a, std::string& text);
void LocalizeNumberText(const Arithmetic& a, std::string& text);

struct Digits {
  char text[20];  // the digits of the magnitude, without leading zeros
  int length = 0;
  int point = 0;  // how many of them stand before the decimal point; 0 or less for values below 1
  bool negative = false;
  std::string_view View() const { return {text, static_cast<size_t>(length)}; }
};
Digits ToDigits(Number x);

Number FromBinary(Arithmetic& a, std::string_view bytes);  // big-endian two's complement
std::string ToBinary(Arithmetic& a, Number x, int length);

}  // namespace vlt
