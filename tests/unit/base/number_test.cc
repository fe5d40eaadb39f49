/*
 * Exercises decimal arithmetic on Number, a 64-bit mantissa with a scale that counts decimal
 * places, so {15, 1} is 1.5 and {15, -1} is 150. Tables of cases run through a loop, and the
 * stream operator shows the numbers of a case that fails. An Arithmetic object carries the
 * settings; tests change its fields between checks, so the order of statements within a test
 * matters. Results are compared by form and not by value, which pins the exact scale that an
 * operation chooses.
 */
#include "base/number.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "base/error.h"

namespace vlt {

// Tells {15, 1} from {150, 2}, though both are 1.5; Compare() is what treats them as equal. This
// operator and the next stand outside the unnamed namespace because gtest's templates find them by
// argument-dependent lookup in the namespace of Number.
bool operator==(const Number& x, const Number& y) {
  return x.mantissa == y.mantissa && x.scale == y.scale;
}

std::ostream& operator<<(std::ostream& out, const Number& x) {
  return out << x.mantissa << " scale " << x.scale;
}

namespace {

template <typename Action>
Error ErrorOf(Action action) {
  try {
    action();
  } catch (const ValueError& e) {
    return e.error;
  }
  // None of the cases expects this value, so an action that wrongly succeeds fails the comparison.
  // Exceptions other than ValueError pass through to gtest.
  return Error{-1};
}

using Operation = Number (*)(Arithmetic&, Number, Number);

struct OperatorCase {
  Operation operation;
  Number left, right, result;
};

// Operations need a non-const Arithmetic&, hence the copy: the cases share it in order, while the
// caller's object stays as it was.
void Check(Arithmetic a, const std::vector<OperatorCase>& cases) {
  for (const OperatorCase& c : cases)
    EXPECT_EQ(c.operation(a, c.left, c.right), c.result) << c.left << " and " << c.right;
}

TEST(Number, OperatorsGiveUpPlacesInsteadOfOverflowing) {
  // INT64_MAX + 1 is 9223372036854775808, too much for the mantissa, so the last digit is rounded
  // away: 922337203685477581 with scale -1. INT64_MIN gives up a digit even when it is multiplied
  // by 1. The limit isn't the same for all operators: 2^62 + 0 keeps every digit, but 2^62 - 0
  // becomes 461168601842738790 with scale -1.
  Check({}, {
                {Add, {150, 2}, {50, 2}, {200, 2}},
                {Add, {1, 1}, {2, 0}, {21, 1}},
                {Add, {INT64_MAX}, {1}, {922337203685477581, -1}},
                {Add, {-9223372036854775805}, {-10}, {-922337203685477581, -1}},
                {Add, {INT64_MAX}, {5, 1}, {922337203685477581, -1}},
                {Add, {INT64_MIN}, {0, 3}, {-922337203685477581, -1}},
                {Add, {4611686018427387904}, {0}, {4611686018427387904}},
                {Subtract, {4611686018427387904}, {0}, {461168601842738790, -1}},
                {Subtract, {15, 1}, {25, 2}, {125, 2}},
                {Subtract, {INT64_MAX}, {INT64_MIN}, {1844674407370955162, -1}},
                {Multiply, {15, 1}, {-25, 2}, {-375, 3}},
                {Multiply, {3037000500}, {3037000500}, {922337203700025000, -1}},
                {Multiply, {5}, {922337203685477581}, {461168601842738790, -1}},
                {Multiply, {INT64_MIN}, {1}, {-922337203685477581, -1}},
            });
}

TEST(Number, DivisionPowerAndRemainderFixTheirScale) {
  // 1 / 3 gets two places by default, and a dividend with more places keeps them: 1.23456 / 2 is
  // 0.61728. 6 / 3 drops its places, but -(2^30) / 2^10 keeps them although it is whole, too. The
  // last case is 2^53 + 1, which a double can't hold; rounding it to 2^53 would leave the
  // remainder 2 instead of 3.
  Check({}, {
                {Divide, {6}, {3}, {2}},
                {Divide, {7}, {2}, {350, 2}},
                {Divide, {1}, {3}, {33, 2}},
                {Divide, {-2}, {3}, {-67, 2}},
                {Divide, {123456, 5}, {2}, {61728, 5}},
                {Divide, {0, 5}, {7}, {0}},
                {Divide, {1, 0}, {3, 2}, {3333, 2}},
                {Divide, {-(1 << 30)}, {1 << 10}, {-104857600, 2}},
                {Divide, {INT64_MAX}, {INT64_MAX - 1}, {100, 2}},
                {Power, {2}, {10}, {1024}},
                {Power, {-2}, {3}, {-8}},
                {Power, {0}, {0}, {1}},
                {Power, {2}, {20, 1}, {400, 2}},
                {Power, {2}, {-1}, {50, 2}},
                {Remainder, {-7}, {2}, {-1}},
                {Remainder, {75, 1}, {2}, {15, 1}},
                {Remainder, {INT64_MIN}, {-1}, {0}},
                // Above 32 bits, the result has the scale of the precision, and every digit counts.
                {Remainder, {9007199254740993}, {10}, {300, 2}},
            });

  // The scale now follows from the size of the result: 1 / 3 fills the mantissa with 19 threes,
  // and the remainder 1 gets 17 places.
  Arithmetic eighteen;
  eighteen.floating = true;
  eighteen.precision = 18;
  Check(eighteen, {
                      {Divide, {1}, {3}, {3333333333333333333, 19}},
                      {Divide, {6}, {3}, {2}},
                      {Remainder, {10000000001}, {10}, {100000000000000000, 17}},
                  });

  // By default the remainder has the sign of the dividend, as in C++, so -7 and 2 give -1. With
  // this setting they give 1, one divisor more, and 7 and -2 give -1.
  Arithmetic divisorSign;
  divisorSign.remainderTakesDivisorSign = true;
  Check(divisorSign, {{Remainder, {-7}, {2}, {1}}, {Remainder, {7}, {-2}, {-1}}});

  Arithmetic doubles;
  doubles.divideInDoubles = true;
  Check(doubles, {{Divide, {-1}, {3}, {-33, 2}}});
}

TEST(Number, ErrorsOfOperatorsAndConversions) {
  Arithmetic a;
  // The lambdas capture the settings by reference, so the cases see the values that hold when the
  // loop runs. INT64_MAX leaves no room for five more places, which is why the divisor 0.00001
  // ends up as zero there. The Range cases are numbers with a fraction, such as 1.5, or too large,
  // such as ten times INT64_MAX.
  const struct {
    std::function<void()> action;
    Error error;
  } cases[] = {
      {[&] { Divide(a, {1}, {0}); }, Error::Arithmetic},
      {[&] {
         Remainder(a, {1}, {0, 2});
       },
       Error::Arithmetic},
      {[&] {
         Remainder(a, {INT64_MAX}, {1, 5});
       },
       Error::Arithmetic},  // aligns to zero
      {[&] {
         Power(a, {-2}, {5, 1});
       },
       Error::Arithmetic},
      {[&] { Power(a, {0}, {-1}); }, Error::Arithmetic},
      {[&] {
         Multiply(a, {INT64_MAX, -100}, {INT64_MAX, -100});
       },
       Error::Arithmetic},
      {[&] { FromDouble(a, 1.1e127); }, Error::Arithmetic},
      {[&] { FromDouble(a, std::nan("")); }, Error::Arithmetic},
      {[&] {
         ToInt64({15, 1});
       },
       Error::Range},
      {[&] {
         ToInt64({INT64_MAX, -1});
       },
       Error::Range},
      {[&] {
         ToInt32({2147483647500, 3});
       },
       Error::Range},
  };
  // The pointer difference is the index of the case, as a lambda can't be printed.
  for (const auto& c : cases) EXPECT_EQ(ErrorOf(c.action), c.error) << &c - cases;

  // Must come after the loop, whose zero divisors have to raise errors.
  a.zeroDivisorGivesZero = true;
  EXPECT_EQ(Divide(a, {5, 1}, {0}), Number{});
  EXPECT_EQ(Remainder(a, {5, 1}, {0}), Number{});
  // The product 1e-200 is too small for a Number and becomes a plain zero, whereas the product
  // that is too large raises an error above.
  EXPECT_EQ(Multiply(a, {1, 100}, {1, 100}), Number{});
}

TEST(Number, ScalesAndRounds) {
  // Halves round away from zero, so -0.5 becomes -1. A target that is out of reach gives as many
  // places as fit: 5 gets 18 of 20, since 5 * 10^19 exceeds INT64_MAX, while zero reaches any of
  // these scales. With scale 19 or 20 the power of ten itself no longer fits into 64 bits;
  // INT64_MAX is then about 0.92 or 0.092, and rounds to 1 or 0.
  const struct {
    Number x;
    int target;
    ScaleMode mode;
    Number result;
  } cases[] = {
      {{5, 1}, 0, ScaleMode::kRound, {1}},
      {{-5, 1}, 0, ScaleMode::kRound, {-1}},
      {{49, 2}, 0, ScaleMode::kRound, {0}},
      {{-79, 1}, 0, ScaleMode::kTruncate, {-7}},
      {{500, 2}, 0, ScaleMode::kExact, {5}},
      {{5}, 20, ScaleMode::kRound, {5000000000000000000, 18}},
      {{0}, 100, ScaleMode::kRound, {0, 100}},
      {{INT64_MAX, 19}, 0, ScaleMode::kRound, {1}},
      {{INT64_MIN, 19}, 0, ScaleMode::kRound, {-1}},
      {{INT64_MAX, 20}, 0, ScaleMode::kRound, {0}},
      {{INT64_MIN, 1}, 0, ScaleMode::kRound, {-922337203685477581}},
  };
  for (const auto& c : cases) {
    Number x = c.x;
    x = ScaleNumber(x, c.target, c.mode);
    EXPECT_EQ(x, c.result) << c.x << " to " << c.target;
  }
}

TEST(Number, StoresRoundAsTheSettingsSay) {
  Arithmetic a;
  auto stored = [&a](Number x) {
    x = RoundForStore(a, x);
    return x;
  };
  EXPECT_EQ(stored({1239, 3}), (Number{124, 2}));
  a.rounding = kRoundAfterMultiply;
  EXPECT_EQ(stored({1239, 3}), (Number{1239, 3}));
  // The same 1.239 that was kept a line before is rounded when it comes straight from Multiply().
  EXPECT_EQ(stored(Multiply(a, {1239, 3}, {1})), (Number{124, 2}));
  a.unrounded = true;
  EXPECT_EQ(stored({1239, 3}), (Number{1239, 3}));
}

// The result is the sign of the difference. INT64_MAX and 1e-50 can't be brought to a common scale
// in 64 bits, yet must compare correctly.
TEST(Number, ComparesValuesNotForms) {
  Arithmetic a;
  EXPECT_EQ(Compare(a, {15, 1}, {150, 2}), 0);
  EXPECT_EQ(Compare(a, {1004, 3}, {100, 2}), 1);
  EXPECT_EQ(Compare(a, {-1}, {5, 1}), -1);
  EXPECT_EQ(Compare(a, {INT64_MAX}, {1, 50}), 1);
  // Adds to the default flags instead of replacing them. Both sides are then rounded to two
  // places, so 1.004 and 1.001 are equal as 1.00.
  a.rounding |= kRoundComparisons;
  EXPECT_EQ(Compare(a, {1004, 3}, {100, 2}), 0);
  EXPECT_EQ(Compare(a, {1004, 3}, {1001, 3}), 0);
}

TEST(Number, ReadsText) {
  Arithmetic plain, local, blanks;
  local.localText = true;
  local.point = ',';
  local.thousands = '.';
  blanks.blanksInNumbers = true;
  // An exponent lowers the scale: 1E+3 is {1, -3}, and 1.5e-2 is {15, 3}. Digits beyond the
  // mantissa are cut off, not rounded: of the 22 nines 18 remain, as 19 would exceed INT64_MAX,
  // and the scale -4 stands for the others.
  const struct {
    const Arithmetic& a;
    const char* text;
    Number x;
  } numbers[] = {
      {plain, "  -$1,234.50", {-123450, 2}},
      {plain, "$-1", {-1}},
      {plain, "12- ", {-12}},
      {plain, "1E+3", {1, -3}},
      {plain, "1.5e-2", {15, 3}},
      {plain, "", {0}},
      {plain, "   ", {0}},
      {plain, ".5", {5, 1}},
      {plain, "9999999999999999999999", {999999999999999999, -4}},
      {plain, "0.1234567890123456789012", {1234567890123456789, 19}},
      {plain, "1E-999", {0}},
      {local, "1.234,5", {12345, 1}},
      {blanks, "1 234", {1234}},
  };
  for (const auto& c : numbers) {
    Number x{-77};
    EXPECT_TRUE(ParseNumber(c.a, c.text, x)) << c.text;
    EXPECT_EQ(x, c.x) << c.text;
  }
  // A refused text must leave the number as it was. The sign of an exponent is required, so 1E3
  // fails where 1E+3 is read.
  for (const char* text : {"1.2.3", "$", "-", "1E3", "--1", "-1-", "$$1", "1 2", "12A", "."}) {
    Number x{-77};
    EXPECT_FALSE(ParseNumber(plain, text, x)) << text;
    EXPECT_EQ(x, Number{-77}) << text;
  }
}

TEST(Number, ConvertsToDigitsAndDoubles) {
  // The point is the number of digits minus the scale: 5 - 2 = 3 for 123.45, and 1 - 3 = -2 for
  // 0.005. Zero has the point 0 whatever its scale. INT64_MIN needs care because its absolute
  // value doesn't fit into int64_t.
  Digits digits = ToDigits({-12345, 2});
  EXPECT_EQ(digits.View(), "12345");
  EXPECT_EQ(digits.point, 3);
  EXPECT_TRUE(digits.negative);
  EXPECT_EQ(ToDigits({5, 3}).point, -2);
  EXPECT_EQ(ToDigits({0, 2}).View(), "0");
  EXPECT_EQ(ToDigits({0, 2}).point, 0);
  EXPECT_EQ(ToDigits({INT64_MIN}).point, 19);

  Arithmetic a;
  // 0.125 is rounded to two places, half upwards, and -1e20 keeps 18 digits.
  EXPECT_EQ(FromDouble(a, 0.125), (Number{13, 2}));
  EXPECT_EQ(FromDouble(a, -1e20), (Number{-100000000000000000, -3}));
  EXPECT_EQ(ToDouble({-15, 1}), -1.5);
  a.floating = true;
  EXPECT_EQ(FromDouble(a, 0.5), (Number{500000000000000000, 18}));
}

// The strings are two's complement with the highest byte first. Longer ones are filled with the
// sign, and bytes that don't fit are cut off without an error: 65536 in two bytes is zero.
// Literals with zero bytes need the suffix s, or they would end at the first zero.
TEST(Number, ConvertsToBinaryStrings) {
  Arithmetic a;
  using namespace std::string_literals;
  EXPECT_EQ(ToBinary(a, {-1}, 2), "\xFF\xFF");
  EXPECT_EQ(ToBinary(a, {256}, 2), "\1\0"s);
  EXPECT_EQ(ToBinary(a, {65536}, 2), "\0\0"s);
  EXPECT_EQ(ToBinary(a, {-2}, 10), "\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFF\xFE");
  EXPECT_EQ(ErrorOf([&] { ToBinary(a, {15, 1}, 2); }), Error::Range);
  EXPECT_EQ(FromBinary(a, "\xFF\xFF"), Number{-1});
  EXPECT_EQ(FromBinary(a, "\0\xFF"s), Number{255});
  EXPECT_EQ(FromBinary(a, "\0\0\0\0\0\0\0\1\2"s), Number{258});
  EXPECT_EQ(FromBinary(a, ""), Number{});
}

}  // namespace
}  // namespace vlt
