/*
 * Checks the sizes of blocks and texts just before and after the values where a new step begins.
 */
#include "core/block_sizes.h"

#include <gtest/gtest.h>

namespace vlt {
namespace {

TEST(BlockSizes, GrowInSteps) {
  EXPECT_EQ(BlockSize(0), 64);
  EXPECT_EQ(BlockSize(63), 64);
  EXPECT_EQ(BlockSize(64), 128);
  EXPECT_EQ(TextCapacity(8), 16);
  EXPECT_EQ(TextCapacity(9), 64);
  EXPECT_EQ(TextCapacity(1048576), 4194304);
  // One character more gets less room here, because the rule for large texts is a different one.
  EXPECT_EQ(TextCapacity(1048577), 3145728);
}

}  // namespace
}  // namespace vlt
