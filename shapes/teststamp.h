// For tests: the time stamps of ids and boundaries.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

// The high and the low word of a Windows time, given in seconds since 1970 and ticks of 100 ns.
inline std::string stampText(int64_t seconds, const char* between, uint64_t ticks = 0) {
  const uint64_t value = static_cast<uint64_t>(seconds + INT64_C(11644473600)) * 10000000 + ticks;
  char text[32];
  std::snprintf(text, sizeof(text), "%08x%s%08x", static_cast<uint32_t>(value >> 32), between,
                static_cast<uint32_t>(value));
  return text;
}
