#include "base/number.h"

#include <gtest/gtest.h>

namespace vlt {
namespace {

TEST(Number, AddsSmallNumbersOfOneScale) {
  Arithmetic a;
  Number sum = Add(a, {150, 2}, {50, 2});
  EXPECT_EQ(sum.mantissa, 200);
  EXPECT_EQ(sum.scale, 2);
  EXPECT_EQ(a.marks, kRoundAfterAdd);
}

}  // namespace
}  // namespace vlt
