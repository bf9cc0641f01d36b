// Decoders of the Unicode transformation formats of two bytes or seven bits. They hand one code point after
// the other to `emit`, which may write a byte over the source for each.
#pragma once

#include <cstdint>

#include "core/tblock.h"

// Whether a text begins with the byte-order mark of UTF-16, as none in another charset does.
bool HasUtf16Mark(TBLOCK text);

// Whether a text in UTF-16, of one of its charsets, has the high bytes first: as its mark of order says, else
// its charset, else where the zeros of ASCII characters stand.
bool IsBigEndian(TBLOCK utf16, uint16_t charset);

// Joins pairs of surrogates. One that stands alone is U+FFFD.
template <class Emit>
class Utf16Units {
 public:
  explicit Utf16Units(Emit& emit) : emit_(emit) {}

  void operator()(uint32_t unit) {
    const bool isLow = unit >> 10 == 0xDC00 >> 10;
    if (high_ && isLow) {
      emit_(0x10000 + ((high_ - 0xD800) << 10) + (unit - 0xDC00));
      high_ = 0;
      return;
    }
    end();
    if (unit >> 10 == 0xD800 >> 10)
      high_ = unit;
    else
      emit_(isLow ? 0xFFFD : unit);
  }
  void end() {
    if (high_) emit_(0xFFFD);
    high_ = 0;
  }

 private:
  Emit& emit_;
  uint32_t high_ = 0;
};

template <class Emit>
void decodeUtf16(TBLOCK src, bool isBigEndian, Emit emit) {
  Utf16Units units(emit);
  for (uint32_t i = 1; i < src.len; i += 2)
    units(isBigEndian ? src[i - 1] << 8 | src[i] : src[i] << 8 | src[i - 1]);
  units.end();
}

template <class Emit>
void decodeUtf7(TBLOCK src, Emit emit) {
  Utf16Units units(emit);
  bool base64 = false;
  uint32_t bits = 0, count = 0;
  for (const uint8_t *p = src.begin(), *end = src.end(); p != end; ++p) {
    const uint8_t b = *p;
    if (!base64) {
      if (b != '+' || p + 1 == end) {
        units(b);
      } else if (p[1] == '-') {
        units(b);
        ++p;
      } else {
        base64 = true;
        bits = count = 0;
      }
    } else if (b == '-') {
      base64 = false;
    } else if (const uint8_t value = TBLOCK::Base64DecodeTable[b]; value == 0xFF || b == '_') {
      base64 = false;  // the "-" may be left out before such a byte
      units(b);
    } else {
      bits = bits << 6 | value;
      count += 6;
      if (count >= 16) {
        count -= 16;
        units(bits >> count & 0xFFFF);
      }
    }
  }
  units.end();
}
