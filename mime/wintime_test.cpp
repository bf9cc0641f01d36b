#include "mime/wintime.h"

#include <gtest/gtest.h>

namespace {

constexpr uint64_t k1970 = 116'444'736'000'000'000, kSecond = 10'000'000;
constexpr uint64_t kIn2024 = 1'704'067'200;  // 1 January 2024 in seconds since 1970

_FILETIME stamp(uint64_t value) {
  return {static_cast<uint32_t>(value), static_cast<uint32_t>(value >> 32)};
}

TEST(WinTime, BecomesPosixTime) {
  EXPECT_EQ(win2posix_time(stamp(k1970)), 0);
  EXPECT_EQ(win2posix_time(stamp(k1970 - 1)), -1);
  EXPECT_EQ(win2posix_time(stamp(k1970 + 2'147'483'647 * kSecond)), 2'147'483'647);
  EXPECT_EQ(win2posix_time(stamp(k1970 + 2'147'483'648 * kSecond)), -1);
}

TEST(WinTime, CountsDays) {
  EXPECT_EQ(win2posix_days(stamp(k1970)), -1);
  EXPECT_EQ(win2posix_days(stamp(k1970 + kIn2024 * kSecond)), 19'722);
  EXPECT_EQ(win2posix_days(stamp(k1970 + (kIn2024 + 300) * kSecond)), 19'723);
}

TEST(WinTime, TellsThePlaceInTheHour) {
  const uint64_t time = k1970 + kIn2024 * kSecond + (12 * 3600 + 34 * 60) * kSecond + 567'890'000;
  EXPECT_EQ(ModHoursAsMilliSeconds(stamp(time)), 2'096'789u);
  EXPECT_EQ(ModHoursAsMilliSeconds(stamp(time + 999 * 3600 * kSecond)), 2'096'789u);
}

}  // namespace
