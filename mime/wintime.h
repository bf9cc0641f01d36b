// Windows time stamps: 100-nanosecond intervals since 1601, as they stand in message identifiers.
#pragma once

#include <cstdint>

#include "mime/maildate.h"

struct _FILETIME {
  uint32_t low = 0;
  uint32_t high = 0;
  uint64_t ticks() const { return uint64_t{high} << 32 | low; }
};

// A word of a time stamp from its hexadecimal digits; of long numbers the last eight digits count.
inline uint32_t hexWord(TBLOCK digits) {
  uint32_t word = 0;
  for (const uint8_t c : digits) word = word << 4 | TBLOCK::Hexatable[c];
  return word;
}

mailtime_t win2posix_time(const _FILETIME& stamp);        // -1 when it doesn't fit
int32_t win2posix_days(const _FILETIME& stamp);           // since 1970; up to 430 seconds late
uint32_t ModHoursAsMilliSeconds(const _FILETIME& stamp);  // position within the hour
