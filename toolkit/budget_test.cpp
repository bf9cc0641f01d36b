/*
 * One share may empty the common 1000 bytes, yet its neighbour still has the 160 of its own.
 */
#include "toolkit/budget.h"

#include <gtest/gtest.h>

namespace {

TEST(Unpacking, BombsHideNothingBesideThem) {
  Unpacking all{Budget(1000), Budget(0)};
  Unpacking bomb = all.share(10), other = all.share(10);
  EXPECT_FALSE(bomb.data.take(1161));
  EXPECT_TRUE(bomb.data.take(1160));
  EXPECT_FALSE(bomb.data.take(1));
  EXPECT_TRUE(other.data.take(160));
  EXPECT_FALSE(other.data.take(1));
}

}  // namespace
