// Exact decimal numbers: a 64-bit mantissa and a number of decimal places.
//
// The digits and the scale of every result are part of the language: programs can see where an
// operator rounds, truncates or gives up a decimal place.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// The value is mantissa / 10^scale. One value has several forms (1.5 and 1.50).
struct Number {
  int64_t mantissa = 0;
  // From -128 to 127. The field is 64 bits wide all the same: if a narrow field is read back with
  // its padding right after it was written, the processor stalls.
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

// Settings of a program and of the programs that it calls, and the marks that RoundForStore() checks.
struct ProgramArithmetic {
  uint8_t precision = 2;            // decimal places of quotients and of every rounding point
  bool floating = false;            // 18-digit form, set by FLOATING
  bool unrounded = false;           // ROUND OFF
  bool noRounding = false;          // parameter NR
  uint16_t rounding = kRoundStore;  // parameter RN, RoundingPoint bits
  uint8_t marks = 0;                // kRoundAfterAdd, kRoundAfterMultiply, kRoundAfterFunction
};

// Adds the settings that hold for the whole process.
struct Arithmetic : ProgramArithmetic {
  bool zeroDivisorGivesZero = false;                  // D0
  bool divideInDoubles = false;                       // FP
  bool remainderTakesDivisorSign = false;             // MP
  char currency = '$', point = '.', thousands = ',';  // CU, DP, TH
  bool localText = false;        // !D: text conversion uses point and thousands
  bool blanksInNumbers = false;  // NI

  bool EighteenDigits() const { return floating || unrounded || noRounding; }
};

constexpr int kMostPlaces = 18;  // the highest power of ten by which a mantissa can be multiplied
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

// Accepts any scale. Throws Error::Arithmetic if the value is too large for a Number; a value that
// is too small becomes 0.
Number MakeNumber(int64_t mantissa, int64_t scale);

// Returns x with the target scale. If the mantissa has no room for more digits, the scale stays
// lower, without an error. In exact mode, throws Error::Range if digits would be lost.
[[nodiscard]] Number ScaleNumber(Number x, int64_t target, ScaleMode mode);

[[nodiscard]] inline Number RoundToPrecision(const Arithmetic& a, Number x) {
  return x.scale > a.precision ? ScaleNumber(x, a.precision, ScaleMode::kRound) : x;
}

// Rounds as an assignment to a decimal variable does.
[[nodiscard]] inline Number RoundForStore(const Arithmetic& a, Number x) {
  if (x.scale <= a.precision) [[likely]]
    return x;
  bool rounds = !a.unrounded && (a.rounding & (a.marks | kRoundStore));
  return rounds ? ScaleNumber(x, a.precision, ScaleMode::kRound) : x;
}

// Truncates as an assignment to an integer variable does.
[[nodiscard]] inline Number TruncateForStore(Number x) {
  return x.scale > 0 ? ScaleNumber(x, 0, ScaleMode::kTruncate) : x;
}

Number AddSlow(Arithmetic& a, Number left, Number right);
Number SubtractSlow(Arithmetic& a, Number left, Number right);
Number MultiplySlow(Arithmetic& a, Number x, Number y);
int CompareSlow(const Arithmetic& a, Number left, Number right);

// Add allows all 64 bits, but differences and products stay below 2^62.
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

// Returns 1, 0 or -1 if x is greater than, equal to or less than y.
inline int Compare(const Arithmetic& a, Number x, Number y) {
  if (x.scale != y.scale || (a.rounding & kRoundComparisons)) return CompareSlow(a, x, y);
  return x.mantissa > y.mantissa ? 1 : x.mantissa < y.mantissa ? -1 : 0;
}

Number Negate(Number x);
double ToDouble(Number x);
Number FromDouble(const Arithmetic& a, double value);  // throws Error::Arithmetic beyond 1e127
int64_t ToInt64(Number x);  // throws Error::Range if digits would be lost

int32_t ToInt32Slow(Number x);
// Rounds halves away from zero. Throws Error::Range beyond 32 bits.
inline int32_t ToInt32(Number x) {
  bool isShort = x.scale == 0 && x.mantissa == static_cast<int32_t>(x.mantissa);
  return isShort ? static_cast<int32_t>(x.mantissa) : ToInt32Slow(x);
}

// Reads a number as people or files write it. Returns false, and leaves x unchanged, if the text isn't a number.
bool ParseNumber(const Arithmetic& a, std::string_view text, Number& x);

// Convert between the characters of the settings and comma, point and dollar sign.
void UnlocalizeNumberText(const Arithmetic& a, std::string& text);
void LocalizeNumberText(const Arithmetic& a, std::string& text);

struct Digits {
  char text[20];  // digits of the absolute value, without leading zeros
  int length = 0;
  int point = 0;  // digits before the decimal point; 0 or less for values below 1
  bool negative = false;
  std::string_view View() const { return {text, static_cast<size_t>(length)}; }
};
Digits ToDigits(Number x);

Number FromBinary(Arithmetic& a, std::string_view bytes);  // big-endian two's complement
std::string ToBinary(Arithmetic& a, Number x, int length);

}  // namespace vlt
