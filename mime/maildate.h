// Dates of mails. Times are seconds since 1970 in 32 bits whatever the build; -1 stands for none.
#pragma once

#include <cstdint>

#include "core/str.h"
#include "core/tblock.h"

using mailtime_t = int32_t;
constexpr int64_t kHour = 3600, kDay = 86400;  // in seconds

struct BLOCKDATE {
  TBLOCK dateText;
  mailtime_t utc = 0;
  mailtime_t local = 0;     // the sender's clock read as if it were UTC
  int32_t zone = 0;         // +0130 is 130
  int32_t zoneSeconds = 0;  // 0 without a time of day
  int32_t weekday = 0;      // 1 Sunday to 7; 0 none
  bool invalid = false;     // something in the text is not understood or out of place

  void clear() { *this = BLOCKDATE{}; }
  // Reads an English or French date, with or without accents.
  void parseFrom(TBLOCK text);
};

// A date with ASCII letters in place of others, in `buffer`; itself when it has none.
TBLOCK PlainDate(TBLOCK date, STR& buffer);
// Reads a date or time that text must begin with. The pattern has yyyy, yy, mm, mon (a name), dd, d, hh, h,
// nn (minutes) and ss; every other byte stands for itself.
bool DecodeDateBlock(const char* pattern, TBLOCK text, mailtime_t& out);
// Reads a number of exactly n digits, and moves both behind it.
bool ReadDateNumber(TBLOCK& pattern, TBLOCK& text, uint32_t n, int32_t& value);
// Local year and month as "YYYYMM"; buffer of 7 bytes.
char* tt2YYYYMM(const mailtime_t* time, char* buffer);
