// Decoders of the East-Asian charsets: double-byte ones and those that change sets by escape sequences
// (ISO-2022). Both hand one code point after the other to `emit`. They consume at least a byte before each,
// so that emit may write one over the source.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/ascii.h"
#include "core/charset.h"
#include "core/tblock.h"

inline constexpr uint32_t kUnmapped = 0xFFFD;
inline constexpr uint32_t kHalfWidth = 0xFEC0;  // from a byte of half-width katakana to its character

// A two-byte character set: a grid of lead bytes from 0xA1 and second bytes from firstSecond.
struct DoubleByteSet {
  const char16_t* characters;
  const char32_t* wideCharacters;  // of a set that leaves the basic plane, in place of the above
  uint32_t leads, firstSecond, seconds;

  uint32_t codePoint(uint32_t lead, uint32_t second) const {
    const uint32_t row = lead - 0xA1, column = second - firstSecond;
    if (row >= leads || column >= seconds) return kUnmapped;
    const uint32_t i = row * seconds + column;
    return wideCharacters ? wideCharacters[i] : characters[i];
  }
};

// Code point of a byte pair in the double-byte charset of that index.
uint32_t DbcsToUc(uint16_t index, uint8_t lead, uint8_t second);

// Code point of the four bytes of a character in GB18030.
uint32_t Gb18030ToUc(const uint8_t* quad);

// A character set that an ISO-2022 escape sequence selects.
struct Iso2022Set {
  std::string_view escape;
  const DoubleByteSet* pairs;  // null: one byte a character
  bool isRoman;                // the Japanese variant of ASCII

  uint32_t codePoint(uint8_t b) const {
    if (isRoman && b == '\\') return 0xA5;
    if (isRoman && b == '~') return 0x203E;
    return b && b < 0x80 && b != 0x1B ? b : kUnmapped;
  }
};

extern const Iso2022Set Iso2022Sets[13];

// HZ and ISO-2022-KR write pairs without their high bits, between marks: "~{" and "~}", or SO and SI.
template <class Emit>
void decodeShifted(TBLOCK src, bool isHz, Emit emit) {
  const auto isPairByte = [](uint8_t b) { return b > 0x20 && b < 0x7F; };
  bool isInPairs = false;
  while (!src.empty()) {
    const uint8_t b = src.front(), next = src.len > 1 ? src[1] : 0;
    src.advance(1);
    if (isHz ? b == '~' && (next == '{' || next == '}' || next == '\n') : b == 0x0E || b == 0x0F) {
      isInPairs = isHz ? next == '{' : b == 0x0E;
      src.advance(isHz);
    } else if (isHz && b == '~' && next == '~') {
      src.advance(1);
      emit(b);
    } else if (!isHz && b == 0x1B && src.view().starts_with("$)C")) {
      src.advance(3);
    } else if (isInPairs && isPairByte(b) && isPairByte(next)) {
      src.advance(1);
      emit(DbcsToUc(isHz ? kGb2312 : kEucKr, b | 0x80, next | 0x80));
    } else {
      if (b == '\n') isInPairs = false;
      emit(b);
    }
  }
}

template <class Emit>
void decodeDoubleByte(TBLOCK src, uint16_t index, Emit emit) {
  if (index >= kHz) return decodeShifted(src, index == kHz, emit);
  for (const uint8_t *p = src.begin(), *end = src.end(); p != end;) {
    const uint8_t b = *p++;
    if (b < 0x80 || p == end) {
      emit(b);
    } else if (index == kShiftJis && b >= 0xA1 && b <= 0xDF) {
      emit(b + kHalfWidth);
    } else if (index == kGb2312 && b > 0x80 && end - p > 2 && isDigit(p[0]) && p[1] > 0x80 && isDigit(p[2])) {
      emit(Gb18030ToUc(p - 1));
      p += 3;
    } else if (*p < 0x40) {
      emit(kUnmapped);  // never a second byte: a stray lead must not swallow the "<" of a tag
    } else {
      emit(DbcsToUc(index, b, *p++));
    }
  }
}

template <class Emit>
void decodeIso2022(TBLOCK src, Emit emit) {
  const Iso2022Set* set = Iso2022Sets;
  while (!src.empty()) {
    if (src.front() == 0x1B) {
      if (const int found = TCharset::getIso2022Esc(src); found >= 0) {
        set = &Iso2022Sets[found];
        continue;
      }
    }
    if (!set->pairs) {
      const uint8_t b = src.front();
      src.advance(1);
      emit(set->codePoint(b));
    } else {
      // Seven-bit codes: the same grid without the high bits. A byte that has one falls outside.
      const uint32_t cp = src.len > 1 ? set->pairs->codePoint(src[0] + 0x80u, src[1] + 0x80u) : kUnmapped;
      src.advance(src.len > 1 && src[1] == 0x1B ? 1 : 2);  // an odd byte must not hide the next escape
      emit(cp);
    }
  }
}
