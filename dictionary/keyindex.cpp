#include "dictionary/keyindex.h"

namespace {

constexpr uint32_t kAllLetters = (1u << 26) - 1;
// Longer words are taken to have every letter, and longer keywords and terms to need none.
constexpr uint32_t kLongWord = 64;
constexpr uint32_t kMaxAlternatives = 64;

constexpr uint32_t letterBit(uint8_t c) {
  return BitChars[c] & bitAlpha ? 1u << ((c | 0x20) - 'a') : 0;
}

constexpr auto kStandsFor = [] {
  CharTable<uint32_t> letters{};
  for (int c = 0; c < 256; ++c) {
    letters[c] = letterBit(TBLOCK::LowerConvTable[c]) | letterBit(TBLOCK::UpperToLower[c]);
    for (int i = 0; i < 26; ++i)
      if (TBLOCK::IsNear(static_cast<uint8_t>('a' + i), static_cast<uint8_t>(c))) letters[c] |= 1u << i;
  }
  return letters;
}();

uint32_t lettersOfFirstWord(const TQKFILE& image, const TQKALT& alternative) {
  if (!alternative.count) return 0;
  const TBLOCK word = image.word(image.words()[alternative.first]);
  // One that ends in "?" may be left out.
  if (word.empty() || word.back() == '?' || word.len > kLongWord) return 0;
  uint32_t letters = 0;
  for (const uint8_t c : word) letters |= letterBit(c);
  return letters;
}

}  // namespace

NeededLetters::NeededLetters(const TQKFILE& image, const TQKTERM& term) {
  if (term.count > kMaxAlternatives) return;
  letters_ = kAllLetters;
  for (uint32_t i = 0; i < term.count; ++i)
    letters_ &= lettersOfFirstWord(image, image.alternatives()[term.first + i]);
}

uint32_t lettersOf(TBLOCK word) {
  if (word.len > kLongWord) return kAllLetters;
  uint32_t letters = 0;
  for (const uint8_t c : word) letters |= kStandsFor[c];
  return letters;
}

KeyIndex::KeyIndex(const TQKFILE& image, const TQKSECTION& section, std::span<const NeededLetters> terms)
    : lines_(section.lineCount) {
  const std::span<const TQKLINE> lines(image.lines() + section.firstLine, section.lineCount);
  for (const TQKLINE& line : lines) ++starts_[line.key + 1];
  for (uint32_t k = 0; k < 256; ++k) {
    if (starts_[k + 1]) keys_.push_back(static_cast<uint8_t>(k));
    starts_[k + 1] += starts_[k];
  }
  auto next = starts_;
  needed_.fill(NeededLetters::impossible());
  for (const TQKLINE& line : lines) {
    KeyedLine& keyed = lines_[next[line.key]++];
    keyed.line = line.id;
    const bool anchored =
        !(line.flags & KWLINEFLAGSTRING) && line.count && image.terms()[line.first].op != ',';
    if (anchored) keyed.letters = terms[line.first].with(line.flags);
    needed_[line.key] = needed_[line.key].common(keyed.letters);
  }
}
