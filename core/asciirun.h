// Runs of ASCII bytes, passed eight at a time.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

#include "core/tblock.h"

// The first byte above 0x7F, or end.
inline const uint8_t* skipAscii(const uint8_t* p, const uint8_t* end) {
  if (p != end && *p > 0x7F) return p;
  for (; end - p >= 8; p += 8) {
    uint64_t word;
    std::memcpy(&word, p, 8);
    if (const uint64_t high = word & 0x8080808080808080) return p + std::countr_zero(high) / 8;
  }
  while (p != end && *p < 0x80) ++p;
  return p;
}

// The first byte below a blank, or end.
inline const uint8_t* skipPrinted(const uint8_t* p, const uint8_t* end) {
  constexpr uint64_t blanks = 0x2020202020202020, highs = 0x8080808080808080;
  for (; end - p >= 8; p += 8) {
    uint64_t word;
    std::memcpy(&word, p, 8);
    // Bytes behind the first one found may be taken for others.
    if (const uint64_t controls = (word - blanks) & ~word & highs) return p + std::countr_zero(controls) / 8;
  }
  while (p != end && *p >= ' ') ++p;
  return p;
}

inline bool isAscii(TBLOCK text) {
  return text.empty() || skipAscii(text.begin(), text.end()) == text.end();
}

// Copies the ASCII bytes at `in` to `to` and moves both behind them. The two may overlap when `to` lies
// first.
inline void copyAscii(const uint8_t*& in, const uint8_t* end, uint8_t*& to) {
  for (; end - in >= 8; in += 8, to += 8) {
    uint64_t word;
    std::memcpy(&word, in, 8);
    if (word & 0x8080808080808080) break;
    std::memcpy(to, &word, 8);
  }
  while (in != end && *in < 0x80) *to++ = *in++;
}
