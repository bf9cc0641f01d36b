#include "dictionary/patternlist.h"

#include <bitset>
#include <utility>

#include "core/purse.h"

namespace {

constexpr uint32_t kFew = 64;  // patterns that need no rows
constexpr uint32_t kRows = 1 << 16;
constexpr uint32_t kLetters = 4;  // that name a row
constexpr uint32_t kShort = 16;   // bytes of a text that hardly repeats itself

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

// Calls visit(row) for all letters of a text that may name one.
template <class Visit>
void forRows(TBLOCK text, Visit visit) {
  uint32_t letters = 0;
  for (uint32_t i = 0; i < text.len; ++i) {
    letters = letters << 8 | TBLOCK::LowerConvTable[text[i]];
    if (i + 1 >= kLetters) visit(1 + (letters * 0x9E3779B1u >> 16));
  }
}

// The longest piece between stars, which a text must contain.
TBLOCK lettersOf(TBLOCK pattern) {
  TBLOCK longest;
  while (!pattern.empty())
    if (const TBLOCK piece = TBLOCK::BlockBeforeChar(pattern, '*'); piece.len > longest.len) longest = piece;
  return longest;
}

}  // namespace

void PatternList::append(TBLOCK pattern) {
  const TBLOCK letters = lettersOf(pattern);
  const uint32_t number = patterns_.count() + 1;
  pairs_.resize(number);
  before_.resize(number);
  rows_.resize(number > kFew ? 1 + kRows : 1);
  patterns_.append(pattern);  // from here on memory can't run out

  uint32_t best = 0;
  if (number > kFew)
    forRows(letters, [&](uint32_t row) {
      if (!best || rows_[row].size < rows_[best].size) best = row;
    });
  pairs_[number - 1] = pairsOf(letters);
  before_[number - 1] = std::exchange(rows_[best].last, number);
  ++rows_[best].size;
}

void PatternList::empty() {
  patterns_.empty();
  pairs_.clear();
  before_.clear();
  rows_.clear();
}

std::optional<uint32_t> PatternList::findIndex(TBLOCK text) const {
  if (rows_.empty()) return {};
  const uint64_t missing = ~pairsOf(text);
  uint32_t first = UINT32_MAX;
  uint64_t compared = 0;
  const auto search = [&](uint32_t row) {
    compared += rows_[row].size;
    for (uint32_t number = rows_[row].last; number; number = before_[number - 1])
      if (number < first && !(pairs_[number - 1] & missing) && matches_(text, patterns_[number - 1]))
        first = number;
  };
  search(0);
  if (rows_.size() > 1 && text.len <= kShort) {
    forRows(text, search);
  } else if (rows_.size() > 1) {
    std::bitset<1 + kRows> searched;  // a text may repeat itself
    forRows(text, [&](uint32_t row) {
      if (!searched[row]) search(row);
      searched[row] = true;
    });
  }
  Purse::payForPatterns(compared);
  return first == UINT32_MAX ? std::nullopt : std::optional(first - 1);
}
