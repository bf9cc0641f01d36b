// Text whose charset is still unknown.
#pragma once

#include "core/tblock.h"

// Without white space at the end. There a byte 0xA0 behind another one above 0x7F is no blank, but the second
// half of a letter in UTF-8.
inline TBLOCK rightTrimmedRaw(TBLOCK text) {
  const auto endsLetter = [&] { return text.back() == 0xA0 && text.len > 1 && text[text.len - 2] > 0x7F; };
  while (!text.empty() && BitChars[text.back()] & bitWhiteSpace && !endsLetter()) --text.len;
  return text;
}
