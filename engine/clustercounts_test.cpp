/*
 * Checks when counts become visible and when they start again, with times passed in by hand, and
 * that another thread can ask meanwhile.
 */
#include "engine/clustercounts.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

TEST(ClusterCounts, AreShownEveryFewSecondsAndBeginAnewAfterMinutes) {
  const TBLOCK a = toBlock("0A1B"), b = toBlock("FF");
  ClusterCounts counts(1000);
  const auto sizes = [&] { return std::pair(counts.size(a), counts.size(b)); };
  using Sizes = std::pair<uint32_t, uint32_t>;
  counts.add(a);
  counts.add(a);
  counts.add(b);
  // Exactly 5 seconds have passed, and more than 5 are needed.
  counts.publish(1005);
  EXPECT_EQ(sizes(), Sizes(0, 0));
  counts.publish(1006);
  counts.add(a);
  EXPECT_EQ(sizes(), Sizes(2, 1));
  counts.publish(1300);
  EXPECT_EQ(sizes(), Sizes(3, 1));
  // 301 seconds after the start the counts are cleared, but the last ones shown stay until the
  // next copy, at 1307.
  counts.publish(1301);  // begins anew
  counts.add(b);
  EXPECT_EQ(sizes(), Sizes(3, 1));
  counts.publish(1307);
  EXPECT_EQ(sizes(), Sizes(0, 1));
}

TEST(ClusterCounts, MayBeAskedWhileTheyAreShown) {
  const TBLOCK pattern = toBlock("0A1B");
  ClusterCounts counts(0);
  constexpr uint32_t kRounds = 40;
  std::thread reader([&] {
    for (uint32_t last = 0, size; last < kRounds; last = size) {
      size = counts.size(pattern);
      ASSERT_GE(size, last);
    }
  });
  // Steps of 6 seconds show every count, and 40 x 6 = 240 stays below the restart at 300. So the
  // reader sees no size fall, and its loop ends at 40.
  for (uint32_t i = 1; i <= kRounds; ++i) {
    counts.add(pattern);
    counts.publish(i * 6);
  }
  reader.join();
}

}  // namespace
