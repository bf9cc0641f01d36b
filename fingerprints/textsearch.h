// Searches in files for texts, their case ignored. They pay for the bytes that they pass over, the first two,
// which are faster, for a quarter.
#pragma once

#include <string_view>

#include "core/compare.h"
#include "core/purse.h"
#include "core/tblock.h"

// Of ASCII letters only.
inline bool containsNoCase(std::string_view data, std::string_view text) {
  Purse::pay(data.size() / 4);
  return syntax::contains(toBlock(data), text);
}

// Accents are ignored too.
inline bool containsFolded(TBLOCK data, std::string_view text) {
  Purse::pay(data.len / 4);
  return TBLOCK::FindFolded(data, toBlock(text)) >= 0;
}

// Whether the letters stand at one distance from each other, as in UTF-16.
inline bool containsSpread(TBLOCK data, std::string_view text) {
  Purse::pay(data.len);
  return TBLOCK::IsNoCaseBufContainedInBlock(data, toBlock(text).ptr, toBlock(text).len, 1);
}

// Whether hexadecimal digits stand there with others characters between them.
inline bool containsBroken(TBLOCK data, std::string_view digits) {
  Purse::pay(data.len);
  return TBLOCK::IsNoCaseBufContainedInBlock(data, toBlock(digits).ptr, toBlock(digits).len, 2);
}
