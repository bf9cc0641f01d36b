// Marks of Unicode that turn letters round: behind U+202E they run from right to left, behind U+202D from
// left to right, up to U+202C or the end of the line. In converted text a control byte stands for each.
#pragma once

#include <cstdint>

#include "core/tblock.h"
#include "core/wblock.h"

inline constexpr uint8_t kEndOfTurn = 0x1C, kLeftToRight = 0x1D, kRightToLeft = 0x1E;

inline bool isDirectionMark(uint8_t b) {
  return b >= kEndOfTurn && b <= kRightToLeft;
}
// The byte of a code point, 0 when it is no such mark.
inline uint8_t directionMark(uint32_t codePoint) {
  return codePoint >= 0x202C && codePoint <= 0x202E ? static_cast<uint8_t>(codePoint - 0x202C + kEndOfTurn)
                                                    : 0;
}

// Brings a text, in place, in the order in which it is read, without the marks.
WBLOCK InReadingOrder(WBLOCK text);
