/*
 * Runs one table of texts through both signed conversions, with values at and beyond the limits.
 */
#include "core/numbers.h"

#include <gtest/gtest.h>

namespace {

TEST(NumbersTest, StopAtTheLimitsOfTheirTypes) {
  // 4294967301 is 2^32 + 5: a conversion that only cut off the high bits would give 5 instead of
  // INT32_MAX.
  const struct {
    std::string_view text;
    int32_t narrow;
    int64_t wide;
  } cases[] = {
      {"", 0, 0},
      {" \t\v-12 3", -12, -12},
      {"+7x", 7, 7},
      {"+-7", 0, 0},
      {"4294967301", INT32_MAX, 4294967301},
      {"-2147483648", INT32_MIN, INT32_MIN},
      {"-2147483649", INT32_MIN, -2147483649},
      {"9223372036854775807", INT32_MAX, INT64_MAX},
      {"-9223372036854775808", INT32_MIN, INT64_MIN},
      {"18446744073709551616", INT32_MAX, INT64_MAX},
      {"-99999999999999999999999", INT32_MIN, INT64_MIN},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(toInt32(c.text), c.narrow) << c.text;
    EXPECT_EQ(toInt64(c.text), c.wide) << c.text;
  }
}

}  // namespace
