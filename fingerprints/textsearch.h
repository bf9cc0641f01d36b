// Searches in files for texts, their case ignored.
#pragma once

#include <string_view>

#include "core/ascii.h"
#include "core/tblock.h"

// Of ASCII letters only.
inline bool containsNoCase(std::string_view data, std::string_view text) {
  for (TBLOCK rest = toBlock(data);; rest.advance(1)) {
    const int64_t place = TBLOCK::FindFolded(rest, toBlock(text));  // finds accents too
    if (place < 0) return false;
    rest.advance(static_cast<uint32_t>(place));
    if (startsWithNoCase(rest.view(), text)) return true;
  }
}

// Accents are ignored too.
inline bool containsFolded(TBLOCK data, std::string_view text) {
  return TBLOCK::FindFolded(data, toBlock(text)) >= 0;
}

// Whether the letters stand at one distance from each other, as in UTF-16.
inline bool containsSpread(TBLOCK data, std::string_view text) {
  return TBLOCK::IsNoCaseBufContainedInBlock(data, toBlock(text).ptr, toBlock(text).len, 1);
}

// Whether hexadecimal digits stand there with others characters between them.
inline bool containsBroken(TBLOCK data, std::string_view digits) {
  return TBLOCK::IsNoCaseBufContainedInBlock(data, toBlock(digits).ptr, toBlock(digits).len, 2);
}
