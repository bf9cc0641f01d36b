#include "mime/maildate.h"

#include <gtest/gtest.h>

#include <ctime>
#include <string>

namespace {

constexpr mailtime_t k2024 = 1'704'067'200;  // 1 January

BLOCKDATE dated(std::string text) {
  BLOCKDATE date;
  date.parseFrom(toBlock(text));
  date.dateText = {};
  return date;
}

TEST(MailDate, ReadsTheDatesOfHeaders) {
  const struct {
    const char* text;
    mailtime_t utc, local;
    int32_t zone = 0, weekday = 0;
    bool invalid = false;
  } cases[] = {
      {"Mon, 1 Jan 2024 10:00:00 +0000", k2024 + 10 * kHour, k2024 + 10 * kHour, 0, 2},
      {" Tue, 2 Jan 2024 10:00:00 +0100 (CET)", k2024 + kDay + 9 * kHour, k2024 + kDay + 10 * kHour, 100, 3},
      {"Wed, 03 Jan 2024 08:15:00 EST", k2024 + 2 * kDay + 13 * kHour + 900,
       k2024 + 2 * kDay + 8 * kHour + 900, -500, 4},
      {"1 Jan 2024 10:00:00 -01:30", k2024 + 11 * kHour + 1800, k2024 + 10 * kHour, -130},
      {"3 f\xE9vrier 2024 14:00", k2024 + 33 * kDay + 14 * kHour, k2024 + 33 * kDay + 14 * kHour},
      {"mar 2 mar 2024 0:00 (a) <b> [c]", k2024 + 61 * kDay, k2024 + 61 * kDay, 0, 3},
      {"2-Mar-24", k2024 + 61 * kDay, k2024 + 61 * kDay},
      {"12/01/24 9:30", k2024 + 11 * kDay + 9 * kHour + 1800, k2024 + 11 * kDay + 9 * kHour + 1800},
      {"1 Jan 2024 9:30 pm", k2024 + 21 * kHour + 1800, k2024 + 21 * kHour + 1800},
      {"1 Jan 2024 12:24 AM", k2024 + 1440, k2024 + 1440},
      {"2024-01-31 10:00:00 +0000", k2024 + 30 * kDay + 10 * kHour, k2024 + 30 * kDay + 10 * kHour},
      {"2024-01-05", k2024 + 4 * kDay, k2024 + 4 * kDay},
      {"1 Jan 2024 23:59:60", k2024 + kDay, k2024 + kDay},
      {"1 Jan 2024 - 12:30 pm", k2024 + 12 * kHour + 1800, k2024 + 12 * kHour + 1800},
      {"Mon Jan 1 10:00:00 2024", k2024 + 10 * kHour, k2024 + 10 * kHour, 0, 2},
      {"1 Jan 2024 EST", k2024, k2024},
      {"1 Jan 1970", 0, 0},
      {"pm 1 Jan 1999", 915'148'800, 915'148'800},
      {"1 Jan 99", 915'148'800, 915'148'800},
      {"1999 99 1 Jan", 915'148'800, 915'148'800},
      {"29 Feb 2023", 1'677'628'800, 1'677'628'800},
      // Placed, but something is odd.
      {"10:00:00 1 Jan 2024", k2024 + 10 * kHour, k2024 + 10 * kHour, 0, 0, true},
      {"1 Jan 2024 +0100", k2024, k2024, 100, 0, true},
      {"1 Jan 2024 +01:00", k2024, k2024, 0, 0, true},
      {"1 Jan 2024 10:00 +2400", k2024 + 10 * kHour, k2024 + 10 * kHour, 0, 0, true},
      {"1 Jan 2024 10:00 11:00", k2024 + 10 * kHour, k2024 + 10 * kHour, 0, 0, true},
      {"Jan 1 10:00:00 +0100 EST +0200 2024", k2024 + 9 * kHour, k2024 + 10 * kHour, 100, 0, true},
      {"1 Jan 2024 5 x9", k2024, k2024, 0, 0, true},
      {"1 Jan 2024  ", k2024, k2024, 0, 0, true},
      {"1 Jan 2024 10:00:00 +0000  ", k2024 + 10 * kHour, k2024 + 10 * kHour},
      {"1 Jan 2024 10:60:00", k2024, k2024, 0, 0, true},
      // Not placed.
      {"3 janv. 2024", -1, -1, 0, 0, true},
      {"1 Jan 2038", -1, -1, 0, 0, true},
      {"1 Jan 1969", -1, -1, 0, 0, true},
      {"1 Jan 69", -1, -1, 0, 0, true},
      {"31 Apr 2024", -1, -1, 0, 0, true},
      {"30 Feb 2024", -1, -1, 0, 0, true},
      {"00/13/2024", -1, -1, 0, 0, true},
      {"5 12/01/2024", -1, -1, 0, 0, true},
      {"(", -1, -1, 0, 0, true},
      {"  ", -1, -1, 0, 0, true},
      {"", 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const BLOCKDATE date = dated(c.text);
    EXPECT_EQ(date.utc, c.utc);
    EXPECT_EQ(date.local, c.local);
    EXPECT_EQ(date.zone, c.zone);
    EXPECT_EQ(date.weekday, c.weekday);
    EXPECT_EQ(date.invalid, c.invalid);
  }
  EXPECT_EQ(dated("3 Jan 2024 8:15 EST").zoneSeconds, -5 * kHour);
  EXPECT_EQ(dated("1 Jan 2024 0:00 -0130").zoneSeconds, -5400);
}

TEST(MailDate, TwoDigitYearsReachToTheNextYear) {
  const time_t now = std::time(nullptr);
  std::tm local{};
  localtime_r(&now, &local);
  const int next = (local.tm_year + 1) % 100;
  if (next > 37) GTEST_SKIP() << "beyond 32-bit times";
  EXPECT_NE(dated("1 Jan " + std::to_string(next)).utc, -1);
  EXPECT_EQ(dated("1 Jan " + std::to_string(next + 1)).utc, -1);
}

TEST(MailDate, DecodesByPattern) {
  const struct {
    const char *pattern, *text;
    bool ok;
    mailtime_t time;
  } cases[] = {
      {"yyyy-mm-dd", "2024-01-31T10", true, k2024 + 30 * kDay},
      {"yyyy-mm-dd", "2024-13-01", false, 0},
      {"YYYYMMDDHHNNSS", "20240102030405", true, k2024 + kDay + 3 * kHour + 245},
      {"yymmddhhnn", "6912312359", false, -1},
      {"yymmddhhnn", "7001010001", true, 60},
      {"d/mon/yyyy", "5/September/2024", true, k2024 + 248 * kDay},
      {"d/mon/yyyy", "5/Sept/2024", false, 0},
      {"dd/mm/yyyy", "31/02/2024", true, k2024 + 61 * kDay},
      {"hh:nn:ss", "23:59:59", true, kDay - 1},
      {"h:nn", "9:60", false, 0},
      {"hh:nn", "1:00x", false, 0},
      {"d/mon/yyyy", "1/january", false, 0},
      {"mon-dd", "january", false, 0},
      {"yyyy", "202", false, 0},
      {"yyyy", "0000", false, -1},
      {"yyyy", "1902", true, -2'145'916'800},
      {nullptr, "2024", false, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    mailtime_t time = 1;
    EXPECT_EQ(DecodeDateBlock(c.pattern, toBlock(c.text), time), c.ok);
    EXPECT_EQ(time, c.time);
  }
}

TEST(MailDate, WritesYearAndMonth) {
  char buffer[7];
  const mailtime_t time = k2024 + 70 * kDay;
  EXPECT_STREQ(tt2YYYYMM(&time, buffer), "202403");
  EXPECT_EQ(tt2YYYYMM(nullptr, buffer), nullptr);
}

}  // namespace
