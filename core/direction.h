// Marks of Unicode that turn letters round: behind U+202E they run from right to left, behind U+202D from
// left to right, up to U+202C or the end of the line. So they do behind other marks (U+202A and U+202B,
// U+2066 to U+2068 up to U+2069), where each letter runs as its script does. In converted text a control byte
// stands for each.
#pragma once

#include <cstdint>
#include <vector>

#include "core/tblock.h"
#include "core/wblock.h"

inline constexpr uint8_t kEndOfIsolate = 0x1A, kEndOfTurn = 0x1C, kLeftToRight = 0x1D, kRightToLeft = 0x1E,
                         kIsolate = 0x1F;

inline bool isDirectionMark(uint8_t b) {
  return (b >= kEndOfTurn && b <= kIsolate) || b == kEndOfIsolate;
}
// The byte of a code point, 0 when it is no such mark.
inline uint8_t directionMark(uint32_t codePoint) {
  constexpr uint8_t marks[] = {kLeftToRight, kLeftToRight, kEndOfTurn, kLeftToRight, kRightToLeft};
  constexpr uint8_t isolates[] = {kIsolate, kIsolate, kIsolate, kEndOfIsolate};
  if (codePoint - 0x202A < 5) return marks[codePoint - 0x202A];
  return codePoint - 0x2066 < 4 ? isolates[codePoint - 0x2066] : 0;
}

// Marks that are open at a place, in their order.
struct OpenMark {
  bool turns;  // the letters round
  bool isIsolate;
};
using OpenMarks = std::vector<OpenMark>;
// How many of them a mark ends.
size_t CountEnded(const OpenMarks& marks, uint8_t mark);

// Brings a text, in place, in the order in which it is read, without the marks.
WBLOCK InReadingOrder(WBLOCK text);
