/*
 * Decodes in one pass: a run up to the next '=' is copied whole, then the bytes behind the '='
 * decide between an escaped byte, a line break to drop and a plain '='. No step writes more than
 * it reads, which is why src and out may share memory.
 */
#include "core/quotedprintable.h"

namespace {

uint8_t* copyBytes(const uint8_t* from, const uint8_t* to, uint8_t* out) {
  const size_t n = static_cast<size_t>(to - from);
  // In place the ranges may overlap, hence memmove; until something was shortened they are the
  // same and nothing moves.
  if (out != from) std::memmove(out, from, n);
  return out + n;
}

uint8_t* copyWithoutNul(const uint8_t* from, const uint8_t* to, uint8_t* out) {
  while (const void* nul = std::memchr(from, 0, static_cast<size_t>(to - from))) {
    out = copyBytes(from, static_cast<const uint8_t*>(nul), out);
    from = static_cast<const uint8_t*>(nul) + 1;
  }
  return copyBytes(from, to, out);
}

// Behind the blanks and the line end at p; null when there is anything else.
const uint8_t* behindBlankEnd(const uint8_t* p, const uint8_t* end) {
  while (p < end && (*p == ' ' || *p == '\t')) ++p;
  if (end - p > 1 && p[0] == '\r' && p[1] == '\n') return p + 2;
  return p < end && *p == '\n' ? p + 1 : nullptr;
}

}  // namespace

uint8_t* decodeQuotedPrintable(TBLOCK src, uint8_t* out, bool dropNul) {
  const CharTable<uint8_t>& digits = TBLOCK::AsciiDigits;
  const uint8_t* p = src.begin();
  const uint8_t* const end = src.end();
  dropNul = dropNul && src.find(0) >= 0;
  while (p < end) {
    if (*p != '=') {
      const void* found = std::memchr(p, '=', static_cast<size_t>(end - p));
      const uint8_t* const stop = found ? static_cast<const uint8_t*>(found) : end;
      out = dropNul ? copyWithoutNul(p, stop, out) : copyBytes(p, stop, out);
      p = stop;
      continue;
    }
    const uint8_t a = end - p > 2 ? p[1] : 0;
    const uint8_t b = end - p > 2 ? p[2] : 0;
    // The or is below 16 only if both values are: 3 and 13 for "=3D" give 0x3D, which is written
    // and not read as a new '='.
    if ((digits[a] | digits[b]) < 16) {
      *out++ = static_cast<uint8_t>(digits[a] << 4 | digits[b]);
      p += 3;
    } else if ((a == '\r' && b == '\n') || (a == '\n' && b == '\r')) {
      p += 3;
    } else if (a == '\n' || a == '\r') {
      p += 2;
    } else if (const uint8_t* next = a == ' ' || a == '\t' ? behindBlankEnd(p + 1, end) : nullptr) {
      p = next;  // a soft break, to whose line a relay has added blanks
    } else {
      *out++ = '=';
      // Only the '=' is passed, so "==41" still yields "=A".
      ++p;
    }
  }
  return out;
}
