// Dates of mails. Times are seconds since 1970 in 32 bits whatever the build; -1 stands for none.
#pragma once

#include <cstdint>

#include "core/tblock.h"

using mailtime_t = int32_t;

struct BLOCKDATE {
  TBLOCK dateText;
  mailtime_t utc = 0;
  mailtime_t local = 0;  // the sender's clock read as if it were UTC
  int32_t zone = 0;      // +0130 is 130
  int32_t zoneSeconds = 0;
  int32_t weekday = 0;  // 1 Sunday to 7; 0 none
  bool invalid = false;

  void clear() { *this = BLOCKDATE{}; }
  void parseFrom(TBLOCK text);  // folds the text's bytes
};

// Reads a date by a pattern ("%Y%m%d" like; see maildate.cpp) at the start of text.
bool DecodeDateBlock(const char* pattern, TBLOCK text, mailtime_t& out);
bool ReadDateNumber(TBLOCK& pattern, TBLOCK& text, uint32_t n, int32_t& value);
// Local year and month as "YYYYMM"; buffer of 7 bytes.
char* tt2YYYYMM(const mailtime_t* time, char* buffer);
// Seconds since 1970 of a UTC date; false when they don't fit.
bool utcTime(int year, int month, int day, int hour, int minute, int second, mailtime_t& out);
