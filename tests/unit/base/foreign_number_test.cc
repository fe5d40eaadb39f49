/*
 * Checks the conversion of decimal numbers to doubles and back. Prices and whole numbers must
 * match exactly what a division or cast in C++ gives, and values at the edges must round, become
 * zero or be refused.
 */
#include "base/foreign_number.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "base/error.h"

namespace vlt {
namespace {

// Compares with the ways in which other programs convert the same text to a double.
TEST(ForeignNumberTest, PricesAndWholeNumbersAreTheSameOnBothSides) {
  Arithmetic usual, exact;
  exact.floating = true;
  for (int64_t cents = 1; cents < 100'000; ++cents) {
    const double there = static_cast<double>(cents) / 100;
    ASSERT_EQ(ToForeign(Number(cents, 2)), there);
    // The same amount with three more decimal places: the form of a number must not change the
    // double.
    ASSERT_EQ(ToForeign(Number(-cents * 1000, 5)), -there);
    for (const Arithmetic& a : {usual, exact})
      ASSERT_EQ(Compare(a, FromForeign(a, there), Number(cents, 2)), 0) << there;
  }
  std::mt19937_64 random(7);
  for (int i = 0; i < 100'000; ++i) {
    // The shift leaves 53 bits, as many as a double holds exactly.
    const auto whole = static_cast<int64_t>(random() >> 11) * (i % 2 ? 1 : -1);
    ASSERT_EQ(ToForeign(whole), static_cast<double>(whole));
    const Number back = FromForeign(usual, static_cast<double>(whole));
    ASSERT_EQ(back.mantissa, whole);
    ASSERT_EQ(back.scale, 0);
  }
}

TEST(ForeignNumberTest, FarOnes) {
  EXPECT_EQ(ToForeign(Number(1234567890123456789, 18)), 1.234567890123456789);
  EXPECT_EQ(ToForeign(Number(7, -20)), 7e20);
  EXPECT_EQ(ToForeign(Number(7, 100)), 7e-100);
  Arithmetic a;
  EXPECT_EQ(ToForeign(FromForeign(a, -7e100)), -7e100);
  // The usual arithmetic rounds to two places, with halves going up.
  EXPECT_EQ(ToForeign(FromForeign(a, 0.125)), 0.13);
  EXPECT_TRUE(FromForeign(a, 5e-324).IsZero());
  for (double none : {1e200, std::nan(""), HUGE_VAL})
    EXPECT_THROW(FromForeign(a, none), ValueError) << none;
}

}  // namespace
}  // namespace vlt
