#include "dictionary/patternlist.h"

namespace {

// A bit for each pair of neighbours, many pairs to a bit. What a text contains has no bit that the text
// lacks.
uint64_t pairsOf(TBLOCK text) {
  uint64_t pairs = 0;
  for (uint32_t i = 1; i < text.len; ++i) {
    const uint32_t pair = TBLOCK::LowerConvTable[text[i - 1]] << 8 | TBLOCK::LowerConvTable[text[i]];
    pairs |= uint64_t{1} << (pair * 0x9E3779B1u >> 26);
  }
  return pairs;
}

}  // namespace

void PatternList::append(TBLOCK pattern) {
  TBLOCK letters = pattern;
  if (!letters.empty() && letters.front() == '*') letters.advance(1);
  if (!letters.empty() && letters.back() == '*') --letters.len;
  patterns_.append(pattern);
  pairs_.push_back(pairsOf(letters));
}

void PatternList::empty() {
  patterns_.empty();
  pairs_.clear();
}

TBLOCK PatternList::find(TBLOCK text) const {
  if (pairs_.empty()) return {};
  const uint64_t missing = ~pairsOf(text);
  for (uint32_t i = 0; i < pairs_.size(); ++i)
    if (!(pairs_[i] & missing) && TBLOCK::BlockMatchBuf(text, patterns_[i])) return patterns_[i];
  return {};
}
